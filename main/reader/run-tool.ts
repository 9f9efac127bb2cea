import { spawn } from 'node:child_process'
import { asGroup, endGroup, endWithApp, watchMemory } from './limits'

interface ToolRun {
  readonly timeoutMs: number
  readonly signal?: AbortSignal
  readonly env?: NodeJS.ProcessEnv
  /** letters of what it prints, from the end; all that anybody reads of it */
  readonly keptOutput?: number
}

/** As whoever waits for the file is told. */
type Limit = 'file-too-slow' | 'file-too-heavy'

interface ToolEnd {
  readonly isWell: boolean
  readonly code: number | null
  readonly stdout: string
  readonly stderr: string
  /** what it has passed, so that it was ended before it had done its work */
  readonly limit?: Limit
}

/** What was ended lets go of its files in a moment. */
const LONGEST_ENDING_MS = 5000

/** Runs a program that works on somebody's file, within limits. Fails only when it can't be started. */
export function runTool(
  program: string,
  args: readonly string[],
  { timeoutMs, signal, env, keptOutput = 8000 }: ToolRun,
): Promise<ToolEnd> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { ...asGroup, stdio: ['ignore', 'pipe', 'pipe'], env })
    endWithApp(child)
    const printed = { stdout: '', stderr: '' }
    for (const name of ['stdout', 'stderr'] as const) {
      child[name].setEncoding('utf8').on('data', (text) => {
        printed[name] = (printed[name] + text).slice(-keptOutput)
      })
    }

    let limit: Limit | undefined
    const end = (passed?: Limit) => {
      limit ??= passed
      endGroup(child)
      setTimeout(finish, LONGEST_ENDING_MS, null).unref()
    }
    const timer = setTimeout(() => end('file-too-slow'), timeoutMs)
    const forget = watchMemory(child, () => end('file-too-heavy'))
    const onAbort = () => end()
    signal?.addEventListener('abort', onAbort)
    const letGo = () => {
      clearTimeout(timer)
      forget()
      signal?.removeEventListener('abort', onAbort)
    }
    const finish = (code: number | null) => {
      letGo()
      resolve({ isWell: code === 0 && !limit, code, ...printed, ...(limit && { limit }) })
    }
    child.once('error', (error) => {
      letGo()
      reject(error)
    })
    child.once('close', finish)
    if (signal?.aborted) end()
  })
}

/** Whether a command can be started at all; how it ends doesn't matter. */
export function commandExists(command: string): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(command, ['-v'], {
      stdio: 'ignore',
      windowsHide: true,
      timeout: 10_000,
      killSignal: 'SIGKILL',
    })
    child.once('error', () => resolve(false))
    child.once('close', () => resolve(true))
  })
}
