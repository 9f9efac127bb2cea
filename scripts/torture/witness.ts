import type { Page } from 'playwright-core'
import { OutputPage, type Picture } from '../../tests/support/output-page'
import { until, waiting } from '../../tests/support/selvane'

interface Watched {
  readonly heard: string[]
  darkMoments: number
}
declare const watched: Watched

/** Fails when a page, or whatever else is asked, doesn't answer in time. */
export async function inTime<T>(what: string, answer: Promise<T>, limit = waiting.longestMs): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const silence = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`${what} doesn't answer`)), limit)
  })
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer))
}

/** The editor as its operator sees it: whether it answers, what it says, and whether it is still the same page. */
export class EditorWitness {
  private constructor(readonly page: Page) {}

  static async of(page: Page): Promise<EditorWitness> {
    await page.evaluate(() => {
      const heard: string[] = []
      Object.assign(globalThis, { watched: { heard } })
      new MutationObserver((changes) => {
        for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
          if (node instanceof Element && node.closest('.ant-message')) heard.push(node.textContent ?? '')
        }
      }).observe(document.body, { childList: true, subtree: true })
    })
    return new EditorWitness(page)
  }

  ask<T, Given = undefined>(question: (given: Given) => T | Promise<T>, given?: Given): Promise<T> {
    return inTime('the editor', this.page.evaluate(question as never, given) as Promise<T>)
  }

  async isWell(): Promise<void> {
    const [isSamePage, isDrawn] = await this.ask(() => [
      'watched' in globalThis,
      document.querySelectorAll('main, [role=list], header').length > 1,
    ])
    if (!isSamePage) throw new Error('the editor began anew')
    if (!isDrawn) throw new Error('the editor is blank')
  }

  /** A file that is refused for the same reason as the last one shares its notice, so that one has to go first. */
  async forgetNotices(): Promise<void> {
    await until('the end of the last refusal', () =>
      this.ask(() => !/失败/.test(document.querySelector('.ant-message')?.textContent ?? '')),
    )
    await this.ask(() => void watched.heard.splice(0))
  }

  /**
   * Says yes wherever the program asks: where to go on, whether to take unsaved work back, whether source documents go
   * along. Answers the open file and the notices so far.
   */
  async answersQuestions() {
    const state = await this.ask(() => {
      const wanted = /^(继续上次播放|恢\s?复|保\s?存)$/
      const buttons = [...document.querySelectorAll<HTMLElement>('.ant-modal button')]
      buttons.find(({ textContent }) => wanted.test(textContent ?? ''))?.click()
      const file = document.querySelector('[title$=".qz"]')?.getAttribute('title')?.split('/').at(-1)
      return 'watched' in globalThis && { file, notices: watched.heard.join('\n') }
    })
    if (!state) throw new Error('the editor began anew')
    return state
  }
}

/** A screen in the hall, which must never be empty once it has shown something. */
export class ScreenWitness {
  private readonly output: OutputPage

  private constructor(readonly page: Page) {
    this.output = new OutputPage(page)
  }

  static async of(page: Page): Promise<ScreenWitness> {
    await page.evaluate(() => {
      const watched = { darkMoments: 0 }
      Object.assign(globalThis, { watched })
      let hasShown = false
      setInterval(() => {
        const isShowing = document.querySelector('.slide-display.visible .current') !== null
        if (hasShown && !isShowing) watched.darkMoments += 1
        hasShown ||= isShowing
      }, 20)
    })
    return new ScreenWitness(page)
  }

  async isLit(): Promise<void> {
    const looks = this.page.evaluate(() => ('watched' in globalThis ? watched.darkMoments : -1))
    const darkMoments = await inTime('a screen', looks)
    if (darkMoments < 0) throw new Error('a screen began anew')
    if (darkMoments > 0) throw new Error(`a screen was dark for ${darkMoments * 20} ms`)
  }

  /** What it shows once nothing moves any more. */
  async settled(): Promise<Picture> {
    let before = ''
    return until('a page at rest', async () => {
      const picture = await inTime('a screen', this.output.read())
      const now = JSON.stringify(picture)
      const isAtRest = now === before
      before = now
      return isAtRest ? picture : null
    })
  }
}
