import { browser } from './browser/browser'

/**
 * What a page closes off in frames has a process of its own, which they share. When that ends, the browser puts a mark
 * in their places, and while it stands still they show what they showed before. The page hears of neither: `lost` tells
 * it, so that it can take them away. Their process ends with the last of them.
 */
export class FrameWatch {
  readonly #lost: () => void
  /** By session, and whether it still owes an answer to the last look. */
  readonly #frames = new Map<string, boolean>()

  constructor(lost: () => void) {
    this.#lost = lost
  }

  add(sessionId: string): void {
    this.#frames.set(sessionId, false)
    browser.listen(sessionId, (method) => {
      if (method === 'Inspector.targetCrashed') this.#lost()
    })
  }

  remove(sessionId: string): void {
    this.#frames.delete(sessionId)
    browser.forget(sessionId)
  }

  clear(): void {
    for (const sessionId of this.#frames.keys()) this.remove(sessionId)
  }

  look(): void {
    if ([...this.#frames.values()].includes(true)) this.#lost()
    for (const sessionId of this.#frames.keys()) {
      this.#frames.set(sessionId, true)
      const takeAnswer = () => this.#frames.has(sessionId) && this.#frames.set(sessionId, false)
      browser.call('Runtime.evaluate', { expression: '0' }, sessionId).then(takeAnswer, () => {})
    }
  }
}
