import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { type Browser, chromium, type Page } from 'playwright-core'
import { findChromium } from '../../shell/browser/find'
import { OutputPage } from './output-page'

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
    const page = await context.newPage()
    await page.goto(address)
    return new Phone(page)
  }

  async entersPassword(password: string): Promise<void> {
    await this.page.getByPlaceholder('密码').fill(password)
    await this.page.getByRole('button', { name: '连接' }).click()
  }

  /** Whoever touches the page gets its controls. */
  async switchesTo(mode: '投影' | '预览'): Promise<void> {
    await this.page.touchscreen.tap(5, 5)
    await this.page.getByRole('button', { name: mode }).click()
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
  const probe = createServer().listen(0)
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  probe.close()
  await once(probe, 'close')
  await editor.evaluate((port) => {
    const real = sync
    const start: typeof sync.start = (_port, password) => real.start(port, password)
    Object.defineProperty(window, 'sync', { value: { ...real, start }, configurable: true })
  }, port)
}
