import type { Locator, Page } from 'playwright-core'
import { pressKeys } from './keys'
import { chooseFromMenu } from './menu'
import { hearNotice } from './notices'
import { type Selvane, until, waiting } from './selvane'
import { SermonPage } from './sermon-page'

/** The editor's window in the hands of whoever prepares the service. */
export class EditorPage {
  constructor(
    private readonly program: Selvane,
    readonly page: Page,
  ) {}

  static async of(program: Selvane): Promise<EditorPage> {
    const editor = new EditorPage(program, await program.editor())
    await editor.page.getByRole('tablist').first().waitFor()
    return editor
  }

  get rows(): Locator {
    return this.page.getByRole('list', { name: '流程单' }).getByRole('listitem')
  }

  /** The items' titles, from top to bottom. */
  titles(): Promise<string[]> {
    return this.rows.locator('span[title]').allTextContents()
  }

  /** Whether the title bar says that something isn't in the file yet. */
  async hasUnsavedChanges(): Promise<boolean> {
    return (await this.page.getByRole('banner').getByText('●').count()) > 0
  }

  async state() {
    return {
      titles: await this.titles(),
      file: await this.page.getByRole('banner').locator('[title$=".qz"] > :last-child').textContent(),
      hasUnsavedChanges: await this.hasUnsavedChanges(),
    }
  }

  hears(words: string | RegExp): Promise<void> {
    return hearNotice(this.page, words)
  }

  async renames(title: string, newTitle: string): Promise<void> {
    await this.rows.getByText(title, { exact: true }).dblclick()
    await this.page.keyboard.press('ControlOrMeta+a')
    await this.page.keyboard.type(newTitle)
    await this.page.keyboard.press('Enter')
  }

  async startsFromTemplate(name: string): Promise<void> {
    await this.page.getByRole('button', { name: '使用流程模板' }).click()
    const template = this.page.getByRole('region', { name, exact: true })
    await template.getByRole('button', { name: '加载模板' }).click()
    await template.waitFor({ state: 'hidden' })
  }

  /** Opens the form of an item, fills in its fields by their labels and puts it back into the running order. */
  async fills(title: string, fields: Readonly<Record<string, string>>): Promise<void> {
    await this.rows.filter({ hasText: title }).dblclick()
    for (const [label, text] of Object.entries(fields)) await this.pastes(label, text)
    await this.page.getByRole('button', { name: '完成修改' }).click()
    await this.page.getByRole('button', { name: '完成修改' }).waitFor({ state: 'hidden' })
  }

  private async pastes(label: string, text: string): Promise<void> {
    const field = this.page.getByLabel(label, { exact: true })
    await field.click()
    await field.press('ControlOrMeta+a')
    await this.page.keyboard.insertText(text)
  }

  /** Fills a place for Scripture with a reference typed by hand. */
  async fillsReading(title: string, reference: string): Promise<void> {
    await this.rows.filter({ hasText: title }).dblclick()
    await this.page.getByPlaceholder(/约翰福音 3:16/).fill(reference)
    await this.page.getByRole('button', { name: '解析添加' }).click()
    await this.page.getByRole('button', { name: '保存修改' }).click()
    await this.page.getByRole('button', { name: '保存修改' }).waitFor({ state: 'hidden' })
  }

  /** Fills a place for a sermon with the preacher's manuscript. */
  async fillsSermon(title: string, filePath: string): Promise<void> {
    await this.program.answerDialogs({ filePaths: [filePath] })
    await this.rows.filter({ hasText: title }).dblclick()
    const writer = await SermonPage.of(this.program)
    await writer.opensFile()
    await writer.closes()
    await this.page.getByRole('button', { name: '写讲章' }).waitFor()
  }

  async deletes(title: string): Promise<void> {
    await this.rows.filter({ hasText: title }).getByRole('button', { name: '操作' }).click()
    await chooseFromMenu(this.page, '删除')
  }

  /** Turns a document into an item at the end. */
  async imports(kind: 'PPT' | 'PDF', filePath: string): Promise<void> {
    await this.program.answerDialogs({ filePaths: [filePath] })
    await this.page.getByRole('tab', { name: kind, exact: true }).click()
    await this.page.getByRole('button', { name: /选择.*文件$/ }).click()
    await this.page.getByRole('button', { name: '添加到流程单' }).click({ timeout: 3 * waiting.longestMs })
  }

  async addsCountdown(minutes: string): Promise<void> {
    await this.page.getByRole('tab', { name: '小组件' }).click()
    const widgets = this.page.getByRole('region', { name: '全局小组件' })
    await widgets.getByRole('button', { name: '添加' }).click()
    await chooseFromMenu(this.page, '倒计时')
    await widgets.getByRole('button', { name: '倒计时' }).click()
    await widgets.getByRole('button', { name: minutes, exact: true }).click()
  }

  async addsOutput(name: string, { teleprompter = false } = {}): Promise<void> {
    await this.page.getByRole('button', { name: '添加屏幕配置' }).click()
    const dialog = this.page.getByRole('dialog')
    await dialog.getByLabel('配置名称').fill(name)
    if (teleprompter) await dialog.getByRole('switch', { name: '提词器模式' }).click()
    await dialog.getByRole('button', { name: /^添\s?加$/ }).click()
    await dialog.waitFor({ state: 'hidden' })
  }

  /** Chooses in the preview which output it shows. */
  async looksAt(output: string): Promise<void> {
    await this.page.getByRole('article', { name: '预览' }).getByRole('combobox').click()
    await this.page.locator('.ant-select-dropdown:visible').getByTitle(output).click()
  }

  press(...keys: string[]): Promise<void> {
    return pressKeys(this.page, ...keys)
  }

  async isDoneWithFile(): Promise<void> {
    const menu = this.page.getByRole('button', { name: '文件', exact: true })
    await until(
      'the end of the work with a file',
      async () => (await menu.getAttribute('aria-busy')) === 'false',
    )
  }

  /**
   * Presses a key that opens or saves. It means nothing before the last file is dealt with, which is a moment after the
   * notice of that.
   */
  async pressForFile(key: string): Promise<void> {
    await this.isDoneWithFile()
    await this.press(key)
  }

  /** Opens a file with the key. */
  async opens(file: string): Promise<void> {
    await this.program.answerDialogs({ filePaths: [file] })
    await this.pressForFile('ControlOrMeta+o')
  }

  /** Saves with the key a programme that has source documents, about which there is a question. */
  async saves(): Promise<void> {
    await this.pressForFile('ControlOrMeta+s')
    const question = this.page.getByRole('dialog', { name: '保存流程单' })
    await question.getByRole('button', { name: /保\s?存/ }).click()
    await this.hears('保存成功')
    await this.isDoneWithFile()
  }

  /** Chooses an entry of the file menu. */
  async choosesInFileMenu(...entries: (string | RegExp)[]): Promise<void> {
    await this.page.getByRole('button', { name: '文件', exact: true }).click()
    for (const name of entries) await chooseFromMenu(this.page, name)
  }
}
