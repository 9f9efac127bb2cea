import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { freemem, totalmem } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { endWithUs } from '../../shell/system/end-with-us'

const GB = 1024 ** 3
/** Windows and screens need their share, whatever is read meanwhile. */
const MOST_BYTES_TOGETHER = totalmem() / 2
/** For one file: the pages of the largest decks are drawn side by side. */
export const MOST_BYTES = Math.min(6 * GB, MOST_BYTES_TOGETHER)
/** What takes more gives way when the computer runs out of memory. Most files need a tenth of it. */
const MUCH = GB
const LITTLE_ROOM = totalmem() / 20

const isWindows = process.platform === 'win32'
/** There the list of processes takes the system a second. */
const PAUSE_MS = isWindows ? 2000 : 500

/** For `spawn`: whatever the process starts can be ended together with it. On Windows that is so anyway. */
export const asGroup = { detached: !isWindows, windowsHide: true } as const

/** Ends a process that was started `asGroup`, with all that it has started itself. */
export function endGroup({ pid }: ChildProcess): void {
  if (pid === undefined) return
  if (isWindows) {
    const ending = spawn('taskkill', ['/pid', String(pid), '/T', '/F'], {
      windowsHide: true,
      stdio: 'ignore',
    })
    ending.on('error', () => {})
    return
  }
  try {
    process.kill(-pid, 'SIGKILL')
  } catch {
    // Already gone.
  }
}

/** Takes such a process along when the app ends before it, even by a crash: nobody could use its work. */
export function endWithApp(child: ChildProcess): void {
  if (child.pid === undefined) return
  const end = () => endGroup(child)
  const dismissGuard = endWithUs(child.pid, true)
  process.once('exit', end)
  child.once('exit', () => {
    process.off('exit', end)
    dismissGuard()
  })
}

interface Watched {
  readonly pid: number
  readonly end: () => void
}

const atWork = new Set<Watched>()
let isLooking = false

/**
 * Calls `end` when a process takes more memory than there is for it, together with those that it has started. What V8
 * counts doesn't help: pictures and fonts lie outside of it. Call the answer when the work is done.
 */
export function watchMemory({ pid }: ChildProcess, end: () => void): () => void {
  if (pid === undefined) return () => {}
  const watched = { pid, end }
  atWork.add(watched)
  if (!isLooking) void look()
  return () => void atWork.delete(watched)
}

async function look(): Promise<void> {
  isLooking = true
  while (atWork.size > 0) {
    await wait(PAUSE_MS, undefined, { ref: false })
    if (atWork.size > 0) await endTheLargest().catch(endAllWhenShort)
  }
  isLooking = false
}

async function endTheLargest(): Promise<void> {
  const measure = measureTrees(await listProcesses())
  // One may have been asked for several things.
  const ends = new Map([...atWork].map(({ pid, end }) => [pid, end]))
  const sizes = [...ends].map(([pid, end]) => ({ end, size: measure(pid) }))
  let together = sizes.reduce((sum, { size }) => sum + size, 0)
  for (const { end, size } of sizes.toSorted((one, other) => other.size - one.size)) {
    const isTooMuch = size > MOST_BYTES || together > MOST_BYTES_TOGETHER
    if (!isTooMuch && !(size > MUCH && hasLittleRoom())) return
    together -= size
    end()
  }
}

/** Where nobody tells how much each of them takes. */
function endAllWhenShort(): void {
  if (hasLittleRoom()) for (const { end } of atWork) end()
}

/** macOS counts as free only what nothing has ever used. */
const hasLittleRoom = () => process.platform !== 'darwin' && freemem() < LITTLE_ROOM

interface Process {
  readonly pid: number
  readonly parent: number
  readonly bytes: number
}

const run = promisify(execFile)
const WINDOWS_LIST =
  'Get-CimInstance Win32_Process | % { "$($_.ProcessId) $($_.ParentProcessId) $($_.WorkingSetSize)" }'

async function listProcesses(): Promise<Process[]> {
  const { stdout } = isWindows
    ? await run('powershell', ['-NoProfile', '-Command', WINDOWS_LIST], { windowsHide: true })
    : await run('ps', ['-A', '-o', 'pid=', '-o', 'ppid=', '-o', 'rss='])
  return stdout
    .trim()
    .split('\n')
    .map((line) => {
      const [pid, parent, size] = line.trim().split(/\s+/).map(Number)
      return { pid, parent, bytes: isWindows ? size : 1024 * size }
    })
}

function measureTrees(processes: readonly Process[]): (pid: number) => number {
  const measure = (pid: number, depth = 0): number => {
    // Numbers are given anew: a process may look like its own ancestor.
    if (depth > 9) return 0
    const own = processes.find((one) => one.pid === pid)?.bytes ?? 0
    const children = processes.filter(({ parent }) => parent === pid)
    return children.reduce((sum, child) => sum + measure(child.pid, depth + 1), own)
  }
  return measure
}
