import type { Page } from 'playwright-core'
import { type Selvane, until } from './selvane'

/** The preacher's window. */
export class SermonPage {
  private constructor(readonly page: Page) {}

  static async of(program: Selvane): Promise<SermonPage> {
    const page = await program.window('sermon')
    await page.getByRole('button', { name: '打开讲章 (.md)' }).waitFor()
    return new SermonPage(page)
  }

  get text() {
    return this.page.getByRole('textbox', { name: '讲章内容' })
  }

  /** Opens the file that the next dialog answers. */
  async opensFile(): Promise<void> {
    await this.page.getByRole('button', { name: '打开讲章 (.md)' }).click()
    await this.text.waitFor()
  }

  /** Waits until the running order has everything that was written. */
  async isSaved(): Promise<void> {
    await this.page.getByTitle('已自动保存').waitFor()
  }

  /** Presses the window's own button in the corner, which no selector reaches. */
  async closes(): Promise<void> {
    const width = await this.page.evaluate(() => innerWidth)
    await this.page.mouse.click(width - 20, 15)
    await until('the end of the sermon window', () => this.page.isClosed())
  }
}
