import { memo, useEffect, useRef } from 'react'
import { useNewest } from '../../ui/use-newest'
import type { OutlineEntry } from '../blocks/outline'
import styles from './ManuscriptOutline.module.css'

interface ManuscriptOutlineProps {
  readonly outline: readonly OutlineEntry[]
  readonly activeIndex: number | null
  onJumpToLine(position: number): void
}

/** The headings, with the one marked in whose part the cursor stands. */
export function ManuscriptOutline({ outline, activeIndex, onJumpToLine }: ManuscriptOutlineProps) {
  // A heading's place changes with every letter before it; its row doesn't.
  const newest = useNewest({ outline, onJumpToLine })
  const jump = useRef((index: number) => {
    const { outline, onJumpToLine } = newest.current
    onJumpToLine(outline[index].line)
  }).current
  return (
    <nav className={styles.outline} aria-label="大纲">
      <h2>大纲</h2>
      {outline.length === 0 && <p>暂无大纲，使用 # 标题创建结构</p>}
      <ol>
        {outline.map(({ level, text }, index) => (
          <Row
            key={index}
            index={index}
            level={level}
            text={text}
            isActive={index === activeIndex}
            onJump={jump}
          />
        ))}
      </ol>
    </nav>
  )
}

interface RowProps {
  readonly index: number
  readonly level: number
  readonly text: string
  readonly isActive: boolean
  onJump(index: number): void
}

const Row = memo(function Row({ index, level, text, isActive, onJump }: RowProps) {
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  }, [isActive])
  return (
    <li>
      <button
        ref={row}
        type="button"
        title={text}
        data-level={level}
        aria-current={isActive || undefined}
        onClick={() => onJump(index)}
      >
        {text}
      </button>
    </li>
  )
})
