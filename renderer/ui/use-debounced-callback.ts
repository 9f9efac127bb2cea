import { useCallback, useEffect, useRef } from 'react'
import { useNewest } from './use-newest'

/** One frame of the display. */
const FRAME = 16

/**
 * Runs the newest callback once, `delay` ms after the last call, with that call's arguments. Nothing runs after the
 * component has gone. The function returned stays the same.
 */
export function useDebouncedCallback<Args extends unknown[]>(
  callback: (...args: Args) => void,
  delay = FRAME,
): (...args: Args) => void {
  const newest = useNewest(callback)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
      clearTimeout(timer.current)
    }
  }, [])

  return useCallback(
    (...args: Args) => {
      clearTimeout(timer.current)
      // Whoever had to wait for something may call after the component has gone.
      if (!isGone.current) timer.current = setTimeout(() => newest.current(...args), delay)
    },
    [delay, newest],
  )
}

/** Like `useDebouncedCallback`, but hands over all values of a burst, merged into one. */
export function useDebouncedMergeCallback<T>(
  callback: (merged: T) => void,
  merger: (pending: T | null, value: T) => T,
  delay = FRAME,
): (value: T) => void {
  const newestMerger = useNewest(merger)
  const pending = useRef<T | null>(null)
  const run = useDebouncedCallback(() => {
    const merged = pending.current
    pending.current = null
    if (merged !== null) callback(merged)
  }, delay)

  return useCallback(
    (value: T) => {
      pending.current = newestMerger.current(pending.current, value)
      run()
    },
    [run, newestMerger],
  )
}
