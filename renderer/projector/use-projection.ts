/*
 * Feeds the slides, video states and widget states that `projectorAPI` delivers into one display
 * state. Each message becomes a function from the display before to the one after, so messages in
 * quick succession build on each other. The display goes to the caller together with the callbacks
 * for pages that have entered or left.
 */
import { useEffect } from 'react'
import { flushSync } from 'react-dom'
import {
  type ChangeDisplay,
  clearDisplay,
  showPayload,
  startDisplay,
  takeVideoState,
  takeWidgetState,
  useDisplay,
} from '../slides/live'
import { projectorAPI } from '../system/projector'

/** Follows what the main process pushes. */
export function useProjection() {
  const { display, changeDisplay, onEntered, onExited } = useDisplay(() =>
    startDisplay(environment.countdowns),
  )
  // Runs again whenever `changeDisplay` is another function, so that has to stay the same between
  // renders.
  useEffect(() => subscribe(changeDisplay), [changeDisplay])
  return { display, onEntered, onExited }
}

function subscribe(changeDisplay: ChangeDisplay): () => void {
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
  const stopWidgets = projectorAPI.onWidgetStateUpdate((widgetId, state, startedAt) =>
    changeDisplay((display) => takeWidgetState(display, widgetId, state, startedAt)),
  )
  return () => {
    stopVideo()
    stopWidgets()
  }
}
