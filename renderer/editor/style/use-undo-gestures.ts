import { type KeyboardEvent, useEffect, useMemo } from 'react'
import { useProgramStore } from '../../program/store'
import { isHistoryRewritten } from '../../program/undo'

const history = () => useProgramStore.temporal.getState()

/** How long the wheel may rest within one movement. */
const WHEEL_REST = 400
const GESTURE_ENDS = ['pointerup', 'pointercancel'] as const

/** From now on the first change is remembered, and no other until the returned function is called. */
function beginUndoStep(): () => void {
  const { pastStates } = history()
  const stopWatching = useProgramStore.temporal.subscribe((state) => {
    if (state.pastStates === pastStates || isHistoryRewritten()) return
    stopWatching()
    history().pause()
  })
  return () => {
    stopWatching()
    history().resume()
  }
}

const isNumberField = (target: EventTarget | null) =>
  target instanceof Element && target.matches('[role="spinbutton"]')

/**
 * One movement of the hand is one step to undo, however many values a slider, a colour picker, a held key or a number
 * being typed passes on its way: the history has room for fifty steps only. For the element around the controls; the
 * lists and pickers that they open count as inside.
 */
export function useUndoGestures() {
  const gestures = useMemo(createGestures, [])
  useEffect(() => gestures.listen(), [gestures])
  return gestures.handlers
}

function createGestures() {
  let finish: (() => void) | undefined
  let wheelRest: ReturnType<typeof setTimeout> | undefined
  /** A number counts as typed when its field is left. */
  let isTyped = false

  const end = () => {
    clearTimeout(wheelRest)
    finish?.()
    finish = undefined
    isTyped = false
  }
  const begin = () => {
    finish ??= beginUndoStep()
  }

  return {
    handlers: {
      onPointerDownCapture: () => {
        end()
        begin()
      },
      onKeyDownCapture: ({ target }: KeyboardEvent) => {
        // Saving empties the history, and what is typed after it is a step again.
        if (history().pastStates.length === 0) end()
        begin()
        isTyped = isNumberField(target)
      },
      onWheelCapture: () => {
        begin()
        clearTimeout(wheelRest)
        wheelRest = setTimeout(end, WHEEL_REST)
      },
    },
    listen() {
      for (const event of GESTURE_ENDS) window.addEventListener(event, end, true)
      const endKey = () => {
        if (!isTyped) end()
      }
      // After the field itself, which may put its number right when it is left.
      const endNumber = () => {
        if (isTyped) end()
      }
      window.addEventListener('keyup', endKey, true)
      window.addEventListener('focusout', endNumber)
      // Only that of the window itself: a field that loses the focus to a slider ends nothing.
      window.addEventListener('blur', end)
      return () => {
        for (const event of GESTURE_ENDS) window.removeEventListener(event, end, true)
        window.removeEventListener('keyup', endKey, true)
        window.removeEventListener('focusout', endNumber)
        window.removeEventListener('blur', end)
        end()
      }
    },
  }
}
