import type { ReactNode } from 'react'
import { QuietImage } from '../../slides/QuietImage'
import { pathToUrl } from '../../system/path-to-url'
import { useSmallPicture } from '../../system/small-picture'
import styles from './ThumbStrip.module.css'

export interface ThumbPage {
  readonly index: number
  /** what the thumbnail shows */
  readonly imageUrl: string
}

export interface ThumbStripProps<Page extends ThumbPage = ThumbPage> {
  readonly pages: readonly Page[]
  readonly activeIndex: number
  onSelect(position: number, modifiers: { readonly shiftKey: boolean; readonly toggleKey: boolean }): void
  getThumbAlt?(position: number): string
  /** turns what a page names into an address that this window can show */
  resolveSrc?(path: string): string
  /** Makes the thumbnails sortable. The caller moves the page; the others close up. */
  onReorder?(fromPosition: number, toPosition: number): void
  readonly selectedIndices?: readonly number[]
  /** Gives each thumbnail a tick. */
  onToggleSelect?(position: number, modifiers: { readonly shiftKey: boolean }): void
  /** small marks above the picture */
  renderMeta?(page: Page, position: number): ReactNode
}

const defaultAlt = (position: number) => `Thumbnail ${position + 1}`

/** One page: its picture, which chooses it, and whatever the caller has put on it. */
export function Thumb<Page extends ThumbPage>(
  props: ThumbStripProps<Page> & { readonly page: Page; readonly position: number },
) {
  const { page, position, activeIndex, selectedIndices, onSelect, onToggleSelect, renderMeta } = props
  const { getThumbAlt = defaultAlt, resolveSrc = pathToUrl } = props
  const isCurrent = position === activeIndex
  const isSelected = selectedIndices?.includes(position) ?? false
  const alt = getThumbAlt(position)
  const small = useSmallPicture(resolveSrc(page.imageUrl))
  return (
    <>
      <button
        type="button"
        className={styles.picture}
        aria-label={alt}
        data-look={isCurrent ? 'current' : isSelected ? 'selected' : undefined}
        aria-current={isCurrent ? 'page' : undefined}
        // One stop for the Tab key: a deck of a hundred pages would hide the buttons after it.
        tabIndex={isCurrent ? 0 : -1}
        onKeyDown={(event) => {
          const step = event.key === 'ArrowLeft' ? -1 : event.key === 'ArrowRight' ? 1 : 0
          if (step === 0) return
          // At the ends too: the key must not go on to the service.
          event.preventDefault()
          const neighbour = event.currentTarget.parentElement?.parentElement?.children[position + step]
          if (!neighbour) return
          onSelect(position + step, { shiftKey: event.shiftKey, toggleKey: false })
          neighbour.querySelector('button')?.focus()
        }}
        onClick={(event) =>
          onSelect(position, { shiftKey: event.shiftKey, toggleKey: event.ctrlKey || event.metaKey })
        }
      >
        <QuietImage {...small} alt={alt} draggable={false} decoding="async" />
      </button>
      {renderMeta && <div className={styles.meta}>{renderMeta(page, position)}</div>}
      {onToggleSelect && (
        <button
          type="button"
          className={styles.tick}
          aria-label={alt}
          aria-pressed={isSelected}
          tabIndex={isCurrent ? 0 : -1}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={(event) => onToggleSelect(position, { shiftKey: event.shiftKey })}
        >
          {isSelected && '✓'}
        </button>
      )}
    </>
  )
}
