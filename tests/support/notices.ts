import type { Page } from 'playwright-core'

declare global {
  var notices: string[] | undefined
}

/**
 * Runs in the page. Notices stay for three seconds, which a busy machine may spend on something else: so the page
 * remembers what it has said.
 */
export function rememberNotices(): void {
  if (globalThis.notices) return
  const said: string[] = []
  const last = new WeakMap<Element, string>()
  globalThis.notices = said
  new MutationObserver((changes) => {
    const isAdded = (part: Node) => changes.some(({ addedNodes }) => [...addedNodes].includes(part))
    // Few elements to look through: this runs at every change of the page.
    const places = [...(document.body?.children ?? [])].filter((element) => element.matches('.ant-message'))
    for (const notice of places.flatMap((place) => [...place.querySelectorAll('.ant-message-notice')])) {
      const text = notice.textContent
      // The same words are said once more when they are put there anew.
      const isSaidAnew = [...notice.querySelectorAll('*')].some(
        (part) => part.textContent === text && isAdded(part),
      )
      if (text && (isSaidAnew || text !== last.get(notice))) said.push(text)
      last.set(notice, text)
    }
  }).observe(document, { childList: true, characterData: true, subtree: true })
}

/** Waits for a notice; one that has gone already is heard, too. Each is heard once. */
export async function hearNotice(page: Page, words: string | RegExp): Promise<void> {
  const take = (words: string | RegExp) => {
    const said = globalThis.notices ?? []
    const place = said.findIndex((text) =>
      typeof words === 'string' ? text.includes(words) : words.test(text),
    )
    return place >= 0 && said.splice(place, 1).length > 0
  }
  await page.waitForFunction(take, words, { polling: 50 })
}
