import { execFile } from 'node:child_process'
import { utf8Environment } from '../system/utf8-environment'

export interface Ended {
  readonly code: number
  readonly output: string
}

/** Undefined when the program isn't there. Its arguments go to it as they are, past any command line. */
export function run(
  program: string,
  args: string[],
  environment = {},
  started?: (processId: number) => void,
): Promise<Ended | undefined> {
  return new Promise((resolve) => {
    const options = {
      env: { ...utf8Environment(), ...environment },
      maxBuffer: 16 * 1024 * 1024,
      windowsHide: true,
    }
    const child = execFile(program, args, options, (error, output) => {
      process.off('exit', end)
      if (!error) resolve({ code: 0, output })
      else if (typeof error.code === 'number') resolve({ code: error.code, output })
      else resolve(undefined)
    })
    if (child.pid !== undefined) started?.(child.pid)
    // Nobody could use the answer of a dialog that outlives the program.
    const end = () => void child.kill()
    process.once('exit', end)
  })
}

export const lines = (output: string) => output.split(/\r?\n/).filter(Boolean)
