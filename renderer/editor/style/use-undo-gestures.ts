import { useEffect, useMemo } from 'react'
import { useProgramStore } from '../../shared/program/store'

const history = () => useProgramStore.temporal.getState()

/** How long the wheel may rest within one movement. */
const WHEEL_REST = 400
const GESTURE_ENDS = ['pointerup', 'pointercancel', 'keyup'] as const

/** From now on the first change is remembered, and no other until the returned function is called. */
function beginUndoStep(): () => void {
  const { pastStates } = history()
  const stopWatching = useProgramStore.temporal.subscribe((state) => {
    if (state.pastStates === pastStates) return
    stopWatching()
    history().pause()
  })
  return () => {
    stopWatching()
    history().resume()
  }
}

/**
 * One movement of the hand is one step to undo, however many values a slider, a colour picker or a held key passes
 * on its way: the history has room for fifty steps only. For the element around the controls; the lists and pickers
 * that they open count as inside.
 */
export function useUndoGestures() {
  const gestures = useMemo(createGestures, [])
  useEffect(() => gestures.listen(), [gestures])
  return gestures.handlers
}

function createGestures() {
  let finish: (() => void) | undefined
  let wheelRest: ReturnType<typeof setTimeout> | undefined

  const end = () => {
    clearTimeout(wheelRest)
    finish?.()
    finish = undefined
  }
  const begin = () => {
    finish ??= beginUndoStep()
  }

  return {
    handlers: {
      onPointerDownCapture: begin,
      onKeyDownCapture: begin,
      onWheelCapture: () => {
        begin()
        clearTimeout(wheelRest)
        wheelRest = setTimeout(end, WHEEL_REST)
      },
    },
    listen() {
      for (const event of GESTURE_ENDS) window.addEventListener(event, end, true)
      // Only that of the window itself: a field that loses the focus to a slider ends nothing.
      window.addEventListener('blur', end)
      return () => {
        for (const event of GESTURE_ENDS) window.removeEventListener(event, end, true)
        window.removeEventListener('blur', end)
        end()
      }
    },
  }
}
