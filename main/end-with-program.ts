import type { ChildProcess } from 'node:child_process'

/** Takes a child process along when the program ends before it: nobody could use its work. */
export function endWithProgram(child: ChildProcess, end: () => void = () => child.kill('SIGKILL')): void {
  process.once('exit', end)
  child.once('close', () => process.off('exit', end))
}
