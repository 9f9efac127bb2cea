/*
 * Keeps at most one hint, with its text and screen position, for everything inside the area.
 * Pointer and focus events bubble up to the wrapper, which looks for the nearest marked element
 * and measures it. The tooltip then hangs on an invisible box laid over that place.
 */
import { Tooltip } from 'antd'
import { type FocusEvent, type PointerEvent, type ReactNode, useState } from 'react'

interface Hint {
  readonly text: string
  readonly place: DOMRect
}

interface HintAreaProps {
  readonly className?: string
  readonly children: ReactNode
}

/** One hint for many small things: it shows the `data-hint` of whatever is pointed at. Long lists draw sooner so. */
export function HintArea({ className, children }: HintAreaProps) {
  const [hint, setHint] = useState<Hint | null>(null)
  const follow = ({ target }: PointerEvent | FocusEvent) => {
    // Without a marked ancestor this is null, which also clears the hint left by a neighbour.
    const hinting = (target as Element).closest<HTMLElement>('[data-hint]')
    setHint(hinting && { text: hinting.dataset.hint ?? '', place: hinting.getBoundingClientRect() })
  }
  // Scrolling hides too, since the place is measured only once.
  const hide = () => setHint(null)
  return (
    <div
      className={className}
      onPointerOver={follow}
      onPointerLeave={hide}
      onFocus={follow}
      onBlur={hide}
      onScrollCapture={hide}
    >
      {children}
      {hint && (
        <Tooltip open key={hint.place.x + hint.place.y} title={hint.text}>
          <span
            style={{
              position: 'fixed',
              top: hint.place.top,
              left: hint.place.left,
              width: hint.place.width,
              height: hint.place.height,
              pointerEvents: 'none',
            }}
          />
        </Tooltip>
      )}
    </div>
  )
}
