import { Tooltip } from 'antd'
import { type ReactNode, useEffect, useRef, useState } from 'react'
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
}: BackgroundTileProps) {
  const pointer = useRestingPointer()
  return (
    <div className={styles.tile} style={tileSize(height)} data-chosen={isChosen} data-faint={isFaint}>
      <div className={styles.frame} style={{ height }}>
        <button
          type="button"
          className={styles.picture}
          aria-label={label}
          aria-pressed={isChosen}
          // The first click may have put another tile under the second of a double click.
          onClick={(event) => event.detail < 2 && onChoose()}
          onPointerEnter={pointer.enters}
          onPointerLeave={pointer.leaves}
        >
          {children}
        </button>
        {hint && pointer.hasRested && (
          <Tooltip title={hint} open={pointer.rests}>
            <span className={styles.anchor} />
          </Tooltip>
        )}
        {extras}
      </div>
      <span className={styles.name} aria-hidden="true">
        {label}
      </span>
    </div>
  )
}

const REST_MS = 600

/** A hint costs as much as the rest of the tile: it is made only where the pointer stays. */
function useRestingPointer() {
  const [rests, setRests] = useState<boolean>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return {
    rests: rests === true,
    hasRested: rests !== undefined,
    enters: () => {
      timer.current = setTimeout(setRests, REST_MS, true)
    },
    leaves: () => {
      clearTimeout(timer.current)
      setRests((before) => before && false)
    },
  }
}
