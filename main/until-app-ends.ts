import { setMaxListeners } from 'node:events'

const ending = new AbortController()
// A programme may fetch all of its pictures at a time.
setMaxListeners(0, ending.signal)

/** For writers that wait for a network: they are given up when the app ends, and can be asked for again. */
export const untilAppEnds = ending.signal

export const giveUpWaiting = () => ending.abort()
