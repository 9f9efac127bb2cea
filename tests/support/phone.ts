import { type Browser, chromium, type Page } from 'playwright-core'
import { findChromium } from '../../shell/browser/find'
import { OutputPage } from './output-page'
import { until, waiting } from './selvane'

/** In CSS pixels, as people hold them. */
export const IPHONE = { width: 390, height: 844 }
export const ANDROID_LYING = { width: 851, height: 393 }
export const TABLET_LYING = { width: 1024, height: 768 }

/** A phone or tablet with the service's page open. What it shows of the projection is read as from a screen. */
export class Phone extends OutputPage {
  /** Scans the code: goes to the address that the panel shows. */
  static async scans(browser: Browser, address: string, viewport = IPHONE): Promise<Phone> {
    const context = await browser.newContext({
      viewport,
      deviceScaleFactor: 2,
      isMobile: true,
      hasTouch: true,
      locale: 'zh-CN',
    })
    context.setDefaultTimeout(waiting.longestMs)
    const page = await context.newPage()
    await page.goto(address)
    return new Phone(page)
  }

  async entersPassword(password: string): Promise<void> {
    await this.page.getByPlaceholder('密码').fill(password)
    await this.page.getByRole('button', { name: '连接', exact: true }).click()
  }

  /** Whoever touches the page gets its controls for a moment, and who is too slow for them touches it again. */
  async switchesTo(mode: '投影' | '预览'): Promise<void> {
    const button = this.page.getByRole('button', { name: mode })
    await until(`the switch to ${mode}`, async () => {
      await this.page.touchscreen.tap(5, 5)
      return button.click({ timeout: 3000 }).then(
        () => true,
        () => false,
      )
    })
  }

  async swipes(dx: number, dy: number): Promise<void> {
    const { width, height } = this.page.viewportSize()!
    const from = { x: width / 2 - dx / 2, y: height / 2 - dy / 2 }
    const session = await this.page.context().newCDPSession(this.page)
    // A quick hand, however slow the machine.
    let timestamp = Date.now() / 1000
    const touch = (
      type: 'touchStart' | 'touchMove' | 'touchEnd',
      ...touchPoints: { x: number; y: number }[]
    ) => {
      timestamp += 0.05
      return session.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
    }
    await touch('touchStart', from)
    await touch('touchMove', { x: from.x + dx, y: from.y + dy })
    await touch('touchEnd')
    await session.detach()
  }
}

export const openPhoneBrowser = () => chromium.launch({ executablePath: findChromium() })

/** Lets the panel start the service on a port of its own: several programs run side by side in tests. */
export async function useFreePort(editor: Page): Promise<void> {
  await editor.evaluate(() => {
    const real = sync
    // The system chooses one, which stays the same for the phones that come back.
    let chosen = 0
    const start: typeof sync.start = async (_port, password) => {
      const status = await real.start(chosen, password)
      chosen = status.port
      return status
    }
    Object.defineProperty(window, 'sync', { value: { ...real, start }, configurable: true })
  })
}
