import { useEffect, useState } from 'react'

/** As many as fit between two pictures of the screen without holding up a scroll. */
const TURNS_IN_A_FRAME = 3

const waiting = new Set<() => void>()
let frame = 0

function giveTurns(): void {
  frame = 0
  for (const take of [...waiting].slice(0, TURNS_IN_A_FRAME)) {
    waiting.delete(take)
    take()
  }
  askForFrame()
}

function askForFrame(): void {
  if (frame === 0 && waiting.size > 0) frame = requestAnimationFrame(giveTurns)
}

/**
 * Tells a component when it may do its costly part: a few get their turn with each frame, in the order they came.
 * Whoever has gone by then, as in a fast scroll, costs nothing.
 */
export function useTurn(): boolean {
  const [hasTurn, setHasTurn] = useState(false)
  useEffect(() => {
    if (hasTurn) return
    const take = () => setHasTurn(true)
    waiting.add(take)
    askForFrame()
    return () => {
      waiting.delete(take)
    }
  }, [hasTurn])
  return hasTurn
}
