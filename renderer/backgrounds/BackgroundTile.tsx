import { Tooltip } from 'antd'
import type { CSSProperties, ReactNode, Ref } from 'react'
import styles from './BackgroundTile.module.css'

/** px; as the style sheet has it */
const NAME_HEIGHT = 22

export const tileWidth = (height: number) => Math.round((height * 16) / 9)

/** With the name below the picture. */
export const tileSize = (height: number) => ({ width: tileWidth(height), height: height + NAME_HEIGHT })

interface BackgroundTileProps {
  readonly label: string
  /** px; the tile is 16:9 */
  readonly height: number
  readonly isChosen: boolean
  onChoose(): void
  /** shown beside the pointer */
  readonly hint?: ReactNode
  readonly isFaint?: boolean
  /** what the tile shows: a thumbnail or a sign */
  readonly children: ReactNode
  /** marks and buttons on the picture; pressing them doesn't choose the tile */
  readonly extras?: ReactNode
  /** where the tile stands in its grid */
  readonly place?: CSSProperties
  readonly ref?: Ref<HTMLDivElement>
}

/** One background to choose, with its name below. */
export function BackgroundTile({
  label,
  height,
  isChosen,
  onChoose,
  hint,
  isFaint = false,
  children,
  extras,
  place,
  ref,
}: BackgroundTileProps) {
  return (
    <div
      ref={ref}
      className={styles.tile}
      style={{ ...place, ...tileSize(height) }}
      data-chosen={isChosen}
      data-faint={isFaint}
    >
      <div className={styles.frame} style={{ height }}>
        <Tooltip title={hint} mouseEnterDelay={0.6}>
          <button
            type="button"
            className={styles.picture}
            aria-label={label}
            aria-pressed={isChosen}
            // The first click may have put another tile under the second of a double click.
            onClick={(event) => event.detail < 2 && onChoose()}
          >
            {children}
          </button>
        </Tooltip>
        {extras}
      </div>
      <span className={styles.name} aria-hidden="true">
        {label}
      </span>
    </div>
  )
}
