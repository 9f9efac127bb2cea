/*
 * Draws one status line from figures that the caller has already measured. The kind of block is
 * left out when it is null or empty, and the compact form keeps the word count but drops the
 * minutes and the number of projection pages.
 */
import type { ManuscriptStats as Stats } from '../../manuscript/parse-manuscript'
import styles from './ManuscriptStats.module.css'

interface ManuscriptStatsProps {
  readonly stats: Stats
  readonly compact: boolean
  readonly blockType: string | null
}

/** What the cursor stands in, and how long the sermon is. */
export function ManuscriptStats({ stats, compact, blockType }: ManuscriptStatsProps) {
  const { wordCount, estimatedMinutes, projectionCount } = stats
  return (
    <p className={styles.stats} role="status" aria-label="统计">
      {blockType && <span className={styles.kind}>{blockType}</span>}
      <span>{`${wordCount.toLocaleString()} 字`}</span>
      {!compact && (
        <>
          <span>{`~${estimatedMinutes} 分钟`}</span>
          <span>{`${projectionCount} 张投影`}</span>
        </>
      )}
    </p>
  )
}
