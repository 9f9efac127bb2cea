import type { ChildProcess } from 'node:child_process'
import { setMaxListeners } from 'node:events'

/** Takes a child process along when the app ends before it: nobody could use its work. */
export function endWithApp(child: ChildProcess, end: () => void = () => child.kill('SIGKILL')): void {
  process.once('exit', end)
  child.once('close', () => process.off('exit', end))
}

const ending = new AbortController()
// A programme may fetch all of its pictures at a time.
setMaxListeners(0, ending.signal)

/** For writers that wait for a network: they are given up when the app ends, and can be asked for again. */
export const untilAppEnds = ending.signal

export const giveUpWaiting = () => ending.abort()
