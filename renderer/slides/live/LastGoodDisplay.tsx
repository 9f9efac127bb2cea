import { type ReactNode, useEffect, useRef } from 'react'
import type { Display } from './display-state'
import { PictureBoundary } from './PictureBoundary'

interface LastGoodDisplayProps {
  readonly display: Display
  readonly draw: (display: Display) => ReactNode
}

/** A page that can't be drawn leaves the last one on the screen. */
export function LastGoodDisplay({ display, draw }: LastGoodDisplayProps) {
  const lastGood = useRef(display)
  const page = display.current?.id
  return (
    <PictureBoundary page={page} fallback={() => null}>
      <PictureBoundary page={page} fallback={() => draw(lastGood.current)}>
        {draw(display)}
        <Drawn display={display} lastGood={lastGood} />
      </PictureBoundary>
    </PictureBoundary>
  )
}

interface DrawnProps {
  readonly display: Display
  readonly lastGood: { current: Display }
}

/** Its effect only runs when everything beside it could be drawn. */
function Drawn({ display, lastGood }: DrawnProps): null {
  useEffect(() => {
    lastGood.current = display
  }, [display, lastGood])
  return null
}
