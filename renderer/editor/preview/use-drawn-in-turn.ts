import { startTransition, useEffect, useState } from 'react'

/** ms after which the operator has hardly another click under way */
const QUIET_MOMENT = 120

/**
 * How many entries of a list to draw now: of a long one those that are in sight at once, and the others when the click
 * is answered.
 */
export function useDrawnInTurn(count: number, first: number): number {
  const [hasTime, setTime] = useState(false)
  const isLong = count > first
  useEffect(() => {
    if (!isLong) return
    const draw = () => startTransition(() => setTime(true))
    const timer = setTimeout(draw, QUIET_MOMENT)
    return () => clearTimeout(timer)
  }, [isLong])
  return hasTime ? count : Math.min(count, first)
}
