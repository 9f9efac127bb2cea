import { useEffect, useRef, useState } from 'react'
import { ESCAPE_PRIORITY, useEscapeHandler } from '../../ui/escape-chain'
import {
  appendDigitToBuffer,
  clearGlobalNumberBuffer,
  getGlobalNumberBuffer,
  onNumberBufferChanged,
} from '../../ui/input/digit-buffer'
import { isFromScreen, isKeyTaken } from '../../ui/input/key-owner'
import { isProjecting } from '../outputs/on-air'

interface KeyboardShortcuts {
  onSpace?(): void
  onArrowUp?(): void
  onArrowDown?(): void
  onArrowLeft?(): void
  onArrowRight?(): void
  /** Without it digits and Enter are left to others. */
  onNumberEnter?(number: number, isAtScreen: boolean): void
  /** the highest number that can be entered; absent or 0: any */
  maxNumber?: number
}

const steps = {
  ' ': 'onSpace',
  ArrowUp: 'onArrowUp',
  ArrowDown: 'onArrowDown',
  ArrowLeft: 'onArrowLeft',
  ArrowRight: 'onArrowRight',
} as const

/** A keypad digit counts by its place on the keyboard, whatever Num Lock makes of it. */
function digitOf(event: KeyboardEvent): string | undefined {
  return /^\d$/.test(event.key) ? event.key : /^Numpad(\d)$/.exec(event.code)?.[1]
}

/** What a key does, if it does anything. */
function findAction(event: KeyboardEvent, shortcuts: KeyboardShortcuts): (() => void) | undefined {
  const { onNumberEnter, maxNumber } = shortcuts
  const digit = digitOf(event)
  if (digit !== undefined) return onNumberEnter && (() => appendDigitToBuffer(digit))
  if (event.key !== 'Enter') {
    return event.key in steps ? shortcuts[steps[event.key as keyof typeof steps]] : undefined
  }
  const typed = getGlobalNumberBuffer()
  if (!onNumberEnter || !typed) return undefined
  return () => {
    event.stopPropagation()
    const number = Number.parseInt(typed, 10)
    if (number > 0 && (!maxNumber || number <= maxNumber)) onNumberEnter(number, isFromScreen(event))
    clearGlobalNumberBuffer()
  }
}

/** The keys with which the operator runs the service, while nothing that has the focus works with them. */
export function useKeyboardShortcuts(options: KeyboardShortcuts) {
  const latest = useRef(options)
  latest.current = options

  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const act = findAction(event, latest.current)
      // Whose key it is takes a walk through the page: it is only asked for a key that means something here.
      if (!act || isKeyTaken(event)) return
      event.preventDefault()
      // A key that is held down mustn't run through the service before people's eyes.
      if (!(event.repeat && isProjecting())) act()
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [])

  useEscapeHandler(
    'number-buffer',
    () => {
      if (!getGlobalNumberBuffer()) return false
      clearGlobalNumberBuffer()
      return true
    },
    ESCAPE_PRIORITY.NUMBER_BUFFER,
  )

  const [numberBuffer, setNumberBuffer] = useState(getGlobalNumberBuffer)
  useEffect(() => onNumberBufferChanged(setNumberBuffer), [])
  return { numberBuffer, clearNumberBuffer: clearGlobalNumberBuffer }
}
