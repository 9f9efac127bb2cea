/** So many at once after a pause, and from then on one in so many milliseconds. */
interface Pace {
  readonly burst: number
  readonly everyMs: number
}

/** Tells whether one more keeps the pace. */
export function keepPace({ burst, everyMs }: Pace): () => boolean {
  let free = burst
  let countedAt = performance.now()
  return () => {
    const now = performance.now()
    free = Math.min(burst, free + (now - countedAt) / everyMs)
    countedAt = now
    if (free < 1) return false
    free--
    return true
  }
}

/**
 * Passes wishes on at the pace of people. Of a flood only the newest waits for its turn: what came before it is
 * overtaken by then.
 */
export function thinOut<Wish>(pass: (wish: Wish) => void, pace: Pace): (wish: Wish) => void {
  const hasTurn = keepPace(pace)
  let newest: { readonly wish: Wish } | undefined
  const wait = () =>
    void setTimeout(() => {
      if (!newest) return
      if (!hasTurn()) return wait()
      const { wish } = newest
      newest = undefined
      pass(wish)
    }, pace.everyMs).unref()

  return (wish) => {
    if (newest) newest = { wish }
    else if (hasTurn()) pass(wish)
    else {
      newest = { wish }
      wait()
    }
  }
}
