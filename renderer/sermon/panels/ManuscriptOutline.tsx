/*
 * Draws the outline entries as an ordered list of buttons and reports the index of the one
 * pressed. The headings and the active index come from the caller. Rows are memoised, so moving
 * the mark redraws just the row that loses it and the row that gains it, as long as the caller
 * keeps passing the same onJumpTo.
 */
import { memo, useEffect, useRef } from 'react'
import type { OutlineEntry } from '../blocks/outline'
import styles from './ManuscriptOutline.module.css'

interface ManuscriptOutlineProps {
  readonly outline: readonly OutlineEntry[]
  readonly activeIndex: number | null
  /** Gets the number of the heading: its place may have changed since this was drawn. */
  onJumpTo(index: number): void
}

/** The headings, with the one marked in whose part the cursor stands. */
export function ManuscriptOutline({ outline, activeIndex, onJumpTo }: ManuscriptOutlineProps) {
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
            onJump={onJumpTo}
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
    // Runs on mount and when the mark changes, so editing a heading's text doesn't scroll the
    // list. 'nearest' doesn't move a row that is already in sight.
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
