import { useProgramStore } from '../../program/store'
import { useFileState } from '../files/file-state'

const STORAGE_KEY = 'selvane-restarts'
const IN_A_ROW_MS = 30_000
/** From here on the window can't even show a question. */
const MAX_IN_A_ROW = 5

interface Restart {
  /** how many pages in a row could not draw the programme that they had got back */
  readonly inARow: number
  /** what was opened when the page failed; null when the fault lay elsewhere */
  readonly opened: string | null
  /** ms since 1970 */
  readonly at: number
}

/** Why this page had to take another one's place; nothing after a normal start. */
export function readRestart(): Restart | undefined {
  try {
    const restart: Restart = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '')
    return Date.now() - restart.at < IN_A_ROW_MS ? restart : undefined
  } catch {
    return undefined
  }
}

/**
 * An error while the window is drawn takes everything off it, in the middle of a service perhaps. A fresh page goes on
 * where this one was: with the programme that was there before, when a newly opened one is to blame.
 */
export function startAnew(error: unknown): void {
  console.error('[editor] the window could not be drawn and starts anew:', error)
  const { hasOpened } = useFileState.getState()
  const restart: Restart = {
    inARow: hasOpened ? 0 : (readRestart()?.inARow ?? 0) + 1,
    opened: hasOpened ? useProgramStore.getState().currentFilePath : null,
    at: Date.now(),
  }
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify(restart))
  if (restart.inARow <= MAX_IN_A_ROW) location.reload()
  else offerLastTry()
}

/** Drawn without anything that may have failed. */
function offerLastTry(): void {
  const button = document.createElement('button')
  button.textContent = '窗口无法显示，点击重试 / The window could not be drawn. Try again'
  button.style.cssText = 'margin: 20vh auto; display: block; padding: 12px 24px; font-size: 16px'
  button.onclick = () => {
    sessionStorage.removeItem(STORAGE_KEY)
    location.reload()
  }
  document.body.replaceChildren(button)
  button.focus()
}
