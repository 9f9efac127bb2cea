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

  /** The pages in the projection tab, each as it says itself. */
  get pages() {
    return this.page.getByRole('region', { name: '投影预览' }).getByRole('listitem')
  }

  async beginsWith(template: string): Promise<void> {
    await this.page.getByRole('button', { name: template }).click()
    await this.text.waitFor()
  }

  /** Opens the file that the next dialog answers. */
  async opensFile(): Promise<void> {
    await this.page.getByRole('button', { name: '打开讲章 (.md)' }).click()
    await this.text.waitFor()
  }

  /** Puts these lines in place of all there is, key by key. */
  async writes(...lines: string[]): Promise<void> {
    await this.text.press('ControlOrMeta+a')
    await this.continues(...lines)
  }

  async continues(...lines: string[]): Promise<void> {
    for (const [index, line] of lines.entries()) {
      if (index > 0) await this.page.keyboard.press('Enter')
      await this.page.keyboard.type(line)
    }
  }

  /** Types through an input method: the letters stand in the text before its word does. */
  async composes(letters: string, word: string, meanwhile = async () => {}): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page)
    for (let length = 1; length <= letters.length; length++) {
      const text = letters.slice(0, length)
      await session.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length })
    }
    await meanwhile()
    await session.send('Input.insertText', { text: word })
    await session.detach()
  }

  /** Finds a verse by its words and puts it in. */
  async insertsVerse(words: string): Promise<void> {
    await this.page.getByRole('tab', { name: '圣经' }).click()
    const field = this.page.getByPlaceholder(/^搜索经文关键词/)
    if (!(await field.isVisible())) await this.page.getByRole('button', { name: '搜索' }).click()
    await field.fill(words)
    const hit = this.page.getByRole('listitem').filter({ hasText: words })
    await hit.getByRole('button', { name: '插入到讲章' }).first().click()
  }

  /** Where the cursor stands. */
  async insertsPicture(address: string): Promise<void> {
    await this.page.keyboard.type('/图片')
    await this.page.keyboard.press('Enter')
    const field = this.page.getByRole('textbox', { name: '图片 URL' })
    await field.fill(address)
    await field.press('Enter')
    await field.waitFor({ state: 'detached' })
  }

  /** Asked what the programme's file is to get, which nobody has saved since it was opened. */
  async answersWhere(answer: '全部写入' | '另存为新文件' | '只放在流程单里'): Promise<void> {
    await this.question.getByRole('button', { name: answer }).click()
    await this.question.waitFor({ state: 'hidden' })
  }

  get question() {
    return this.page.getByRole('dialog', { name: /^要写入/ })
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

  /** Ends the page's process, as a fault in it would. */
  async crashes(): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page)
    // The answer never comes.
    session.send('Page.crash').catch(() => {})
    await until('the end of the crashed page', () => this.page.isClosed())
  }
}
