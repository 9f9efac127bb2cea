import { useEffect, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { exitDuration } from '../slides'
import { projectorAPI } from '../system/projector'
import {
  clearDisplay,
  type Display,
  dropExitingLayer,
  enterLayer,
  showPayload,
  startDisplay,
  takeVideoState,
  takeWidgetState,
} from './display-state'

type ChangeDisplay = (change: (display: Display) => Display) => void

/** A leaving layer that had not appeared yet, or leaves in no time, ends without an event. */
const EXIT_GRACE = 100

/** Follows what the main process pushes, and takes each new page through its hand-over. */
export function useProjection() {
  const [display, changeDisplay] = useState(() => startDisplay(environment.countdowns))
  useEffect(() => subscribe(changeDisplay), [])
  useEntering(display, changeDisplay)
  useExitDeadline(display, changeDisplay)
  return { display, changeDisplay }
}

function subscribe(setDisplay: ChangeDisplay): () => void {
  const changeDisplay: ChangeDisplay = (change) => setDisplay((display) => changeOrKeep(display, change))
  projectorAPI.onShowSlide((data) => {
    if (!data) return
    const { type, title, videoUrl, content } = data
    console.log('[SlideDisplay] Received slide data:', {
      type,
      title,
      videoUrl,
      content: content?.slice(0, 100),
    })
    // At once, or the page would wait for a frame of the animation that may be running.
    flushSync(() => changeDisplay((display) => showPayload(display, data)))
  })
  projectorAPI.onClearSlide(() => changeDisplay(clearDisplay))
  const stopVideo = projectorAPI.onVideoStateUpdate((state) => {
    console.log('[SlideDisplay] Video state update received:', state)
    changeDisplay((display) => takeVideoState(display, state))
  })
  const stopWidgets = projectorAPI.onWidgetStateUpdate((widgetId, state) =>
    changeDisplay((display) => takeWidgetState(display, widgetId, state)),
  )
  return () => {
    stopVideo()
    stopWidgets()
  }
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

/** The new layer is painted once as it enters, so that the browser has something to animate from. */
function useEntering({ current, hasEntered }: Display, changeDisplay: ChangeDisplay): void {
  const layerId = current?.id
  useLayoutEffect(() => {
    if (layerId === undefined || hasEntered) return
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() =>
        flushSync(() => changeDisplay((display) => enterLayer(display, layerId))),
      )
    })
    return () => cancelAnimationFrame(frame)
  }, [layerId, hasEntered, changeDisplay])
}

function useExitDeadline({ exiting }: Display, changeDisplay: ChangeDisplay): void {
  useEffect(() => {
    if (!exiting) return
    const drop = () => changeDisplay((display) => dropExitingLayer(display, exiting.id))
    const timer = setTimeout(drop, exitDuration(exiting.data.style?.transition) + EXIT_GRACE)
    return () => clearTimeout(timer)
  }, [exiting, changeDisplay])
}
