const BEAT_MS = 6000

const looks = new Set<() => void>()
let timer: NodeJS.Timeout | undefined

/**
 * Small regular looks happen together: a computer that has nothing else to do is woken once for all of them, which is
 * most of what they cost. Answers how to stop.
 */
export function onEachBeat(look: () => void): () => void {
  looks.add(look)
  timer ??= setInterval(() => {
    for (const each of looks) each()
  }, BEAT_MS).unref()
  return () => {
    looks.delete(look)
    if (looks.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}
