import type { ChildProcess } from 'node:child_process'
import { setMaxListeners } from 'node:events'

/** Takes a child process along when the program ends before it: nobody could use its work. */
export function endWithProgram(child: ChildProcess, end: () => void = () => child.kill('SIGKILL')): void {
  process.once('exit', end)
  child.once('close', () => process.off('exit', end))
}

const ending = new AbortController()
// A programme may fetch all of its pictures at a time.
setMaxListeners(0, ending.signal)

/** For writers that wait for a network: they are given up when the program ends, and can be asked for again. */
export const untilProgramEnds = ending.signal

export const giveUpWaiting = () => ending.abort()
