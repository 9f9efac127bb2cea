import { useEffect, useState } from 'react'

const LOCK = 'film sound'

/**
 * Whether the film is heard here. The screens of one computer share its loudspeakers, and the same film a moment apart
 * is an echo: the first screen has the sound, and the next one takes over when it goes.
 */
export function useFilmSound(isSilent: boolean): boolean {
  const [isHeard, setHeard] = useState(true)
  useEffect(() => {
    if (isSilent) return
    const { locks } = navigator
    const end = new AbortController()
    const { signal } = end
    const sound = () =>
      new Promise<void>((done) => {
        if (signal.aborted) return done()
        setHeard(true)
        signal.addEventListener('abort', () => done())
      })
    const soundNext = () => {
      setHeard(false)
      return locks.request(LOCK, { signal }, sound)
    }
    locks
      .request(LOCK, { ifAvailable: true }, (lock) => {
        if (lock) return sound()
        if (!signal.aborted) soundNext().catch(() => {}) // It has gone before its turn.
      })
      .catch((error) => console.warn('[SlideDisplay] Every screen plays the sound:', error))
    return () => end.abort()
  }, [isSilent])
  return isHeard
}
