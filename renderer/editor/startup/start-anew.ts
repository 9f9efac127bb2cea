const STORAGE_KEY = 'selvane-restarts'
const IN_A_ROW_MS = 30_000
const MAX_IN_A_ROW = 3

interface Restarts {
  readonly count: number
  /** ms since 1970 */
  readonly latest: number
}

/** Restarts of this window that followed closely on one another; 0 after a normal start. */
function recentRestarts(): number {
  const { count, latest }: Restarts = JSON.parse(
    sessionStorage.getItem(STORAGE_KEY) ?? '{"count":0,"latest":0}',
  )
  return Date.now() - latest < IN_A_ROW_MS ? count : 0
}

/**
 * An error while the window is drawn takes everything off it, in the middle of a service perhaps. A fresh page goes on
 * where this one was; should the programme itself be the cause, the next one starts without it.
 */
export function startAnew(error: unknown): void {
  console.error('[editor] the window could not be drawn and starts anew:', error)
  const restarts: Restarts = { count: recentRestarts() + 1, latest: Date.now() }
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify(restarts))
  if (restarts.count <= MAX_IN_A_ROW) location.reload()
}

export const mayGoOnWithProgramme = () => recentRestarts() < 2
