import { useEffect, useRef } from 'react'

/** For listeners and timers that outlive a drawing: what they call is always what the last one gave. */
export function useNewest<T>(value: T): { readonly current: T } {
  const newest = useRef(value)
  useEffect(() => {
    newest.current = value
  })
  return newest
}
