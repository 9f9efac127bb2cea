import { push } from '../../bridge/push'
import type { WebContents } from '../../shell'

/** For a save to end. A page that hangs doesn't keep its window open for longer. */
const PATIENCE_MS = 2000

type Page = Pick<WebContents, 'id' | 'send' | 'isDestroyed' | 'isCrashed'>

/** The pages that work on a programme, each with whoever waits for its last edit. */
const pages = new Map<number, () => void>()

export function expectEdits({ id }: Pick<Page, 'id'>): void {
  pages.set(id, () => {})
}

export function confirmLastEdit({ id }: Pick<Page, 'id'>): void {
  pages.get(id)?.()
}

/**
 * Lets the page hand over what the operator has changed in the last moment before `next` happens, which hears whether it
 * did. False when it has nothing any more, and nobody needs to wait.
 */
export function collectLastEdit(page: Page, next: (isHandedOver: boolean) => void): boolean {
  if (!pages.has(page.id) || page.isCrashed()) return false
  const goOn = (isHandedOver: boolean) => {
    clearTimeout(limit)
    pages.delete(page.id)
    next(isHandedOver)
  }
  const limit = setTimeout(goOn, PATIENCE_MS, false)
  pages.set(page.id, () => goOn(true))
  push(page, 'onLastEditWanted')
  return true
}
