import { useCallback, useEffect, useState } from 'react'
import { exitDuration } from '../transition'
import { type Display, dropExitingLayer, enterLayer } from './display-state'

export type ChangeDisplay = (change: (display: Display) => Display) => void

/** A leaving layer that had not appeared yet, or leaves in no time, ends without an event. */
const EXIT_GRACE = 100

/** Holds what an output shows, and takes each new page through its hand-over. */
export function useDisplay(start: () => Display) {
  const [display, setDisplay] = useState(start)
  const changeDisplay: ChangeDisplay = useCallback(
    (change) => setDisplay((display) => changeOrKeep(display, change)),
    [],
  )
  const onEntered = useCallback(
    (layerId: number) => changeDisplay((display) => enterLayer(display, layerId)),
    [changeDisplay],
  )
  const onExited = useCallback(
    (layerId: number) => changeDisplay((display) => dropExitingLayer(display, layerId)),
    [changeDisplay],
  )
  useExitDeadline(display, onExited)
  return { display, changeDisplay, onEntered, onExited }
}

/** A push that makes no sense leaves the screen as it is. */
function changeOrKeep(display: Display, change: (display: Display) => Display): Display {
  try {
    return change(display)
  } catch (error) {
    console.error('[SlideDisplay] Push ignored:', error)
    return display
  }
}

function useExitDeadline({ exiting, hasEntered }: Display, onExited: (layerId: number) => void): void {
  useEffect(() => {
    if (!exiting || !hasEntered) return
    const timer = setTimeout(
      () => onExited(exiting.id),
      exitDuration(exiting.data.style?.transition) + EXIT_GRACE,
    )
    return () => clearTimeout(timer)
  }, [exiting, hasEntered, onExited])
}
