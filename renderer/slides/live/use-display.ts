import { useCallback, useEffect, useLayoutEffect, useState } from 'react'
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
  const onExited = useCallback(
    (layerId: number) => changeDisplay((display) => dropExitingLayer(display, layerId)),
    [changeDisplay],
  )
  useEntering(display, changeDisplay)
  useExitDeadline(display, onExited)
  return { display, changeDisplay, onExited }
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

/**
 * The browser has to know how the new layer looks as it enters, or there is nothing to animate from. Asking for a size
 * makes it work that out at once; waiting until it has painted would cost two frames.
 */
function useEntering({ current, hasEntered }: Display, changeDisplay: ChangeDisplay): void {
  const layerId = current?.id
  useLayoutEffect(() => {
    if (layerId === undefined || hasEntered) return
    void document.body.offsetWidth
    changeDisplay((display) => enterLayer(display, layerId))
  }, [layerId, hasEntered, changeDisplay])
}

function useExitDeadline({ exiting }: Display, onExited: (layerId: number) => void): void {
  useEffect(() => {
    if (!exiting) return
    const timer = setTimeout(
      () => onExited(exiting.id),
      exitDuration(exiting.data.style?.transition) + EXIT_GRACE,
    )
    return () => clearTimeout(timer)
  }, [exiting, onExited])
}
