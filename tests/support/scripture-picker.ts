/*
 * Plays the operator who looks for Bible passages, through the names and roles that the editor's
 * page shows. Passages are gathered in the dialog or typed as references on the card, where they
 * can be read, rewritten or removed before they go into the programme. Nothing is remembered here:
 * each step looks at the page anew, so the caller keeps the order, such as opening the dialog
 * before typing in it.
 */
import type { Locator, Page } from 'playwright-core'
import { hearNotice } from './notices'

/** The Bible's place in the editor: its card on the left and the dialog that finds passages. */
export class ScripturePicker {
  constructor(readonly editor: Page) {}

  /**
   * Matches the beginning of the name only, so whatever follows it may change.
   */
  private get dialog(): Locator {
    return this.editor.getByRole('dialog', { name: /^选择经文/ })
  }

  /**
   * Without the exact match, 诗篇 23:1 would also find the region of 诗篇 23:1-6.
   */
  private passage(reference: string): Locator {
    return this.editor.getByRole('region', { name: reference, exact: true })
  }

  /** On the card. */
  async choosesVersion(name: string): Promise<void> {
    await this.editor.getByRole('combobox', { name: '圣经版本' }).click()
    // Only the visible list counts, as Ant Design can leave closed ones in the page.
    await this.editor.locator('.ant-select-dropdown:visible').getByText(name).click()
  }

  async opensWithKeys(): Promise<void> {
    await this.editor.keyboard.press('Control+b')
    // Keys go wherever the focus is, so typing may only begin when the dialog has its books.
    await this.dialog.getByRole('button', { name: '创世记' }).waitFor()
  }

  async opens(): Promise<void> {
    await this.editor.getByRole('button', { name: '打开经文选择器' }).click()
  }

  /** Presses keys by their names; other texts are typed letter by letter. */
  async types(...inputs: string[]): Promise<void> {
    for (const input of inputs) {
      // Other keys, such as Tab, would be typed as the letters of their names. Only a plain Enter
      // is followed by the wait below.
      if (/^(Control|Enter)/.test(input)) await this.editor.keyboard.press(input)
      else await this.editor.keyboard.type(input)
      // Verses can only be taken when their chapter is there.
      if (input === 'Enter') await this.dialog.getByRole('tabpanel').getByText(/./).first().waitFor()
    }
  }

  async searches(words: string): Promise<void> {
    await this.dialog.getByRole('textbox', { name: '搜索经文内容' }).fill(words)
  }

  async opensHit(reference: string): Promise<void> {
    // Part of a name is enough to match, and two matching hits make the click throw, so the
    // reference has to be distinct.
    await this.dialog.getByRole('button', { name: reference }).click()
  }

  async takesVerse(verse: number): Promise<void> {
    // Exact, or verse 1 would also match 10 and 11.
    await this.dialog.getByRole('checkbox', { name: String(verse), exact: true }).click()
  }

  async confirms(): Promise<void> {
    await this.dialog.getByRole('button', { name: /^确认选择/ }).click()
    // The card behind is free to be used only when the dialog has gone.
    await this.dialog.waitFor({ state: 'hidden' })
  }

  async typesReferences(text: string): Promise<void> {
    const field = this.editor.getByRole('textbox', { name: /^输入经文引用/ })
    await field.fill(text)
    await field.press('Enter')
    // Waits for the notice of success, so the passages can be read from the card afterwards.
    await hearNotice(this.editor, /^成功添加/)
  }

  /** The references of the passages on the card. */
  async gathered(): Promise<string[]> {
    // Cuts from the first bracket on: 诗篇 23:1-6 (和合本) becomes 诗篇 23:1-6.
    return (await this.readTitles()).map((title) => title.replace(/ \(.*$/, ''))
  }

  /** What the card names as the versions of their words. */
  async versions(): Promise<string[]> {
    // Keeps what the brackets hold: 诗篇 23:1-6 (和合本) becomes 和合本. A title of another form would
    // come back whole.
    return (await this.readTitles()).map((title) => title.replace(/^.*? \((.*)\)$/, '$1'))
  }

  private async readTitles(): Promise<string[]> {
    const titles = this.editor.getByRole('heading', { name: /\d:\d.* \(/ })
    // Reading all texts doesn't wait by itself. An empty card therefore ends in a timeout, not in
    // an empty list.
    await titles.first().waitFor()
    return titles.allTextContents()
  }

  async removes(reference: string): Promise<void> {
    await this.passage(reference).getByRole('button', { name: '删除' }).click()
  }

  async rewrites(reference: string, text: string): Promise<void> {
    // Replaces the whole text of the passage, not just a part.
    await this.passage(reference).getByRole('textbox').fill(text)
  }

  async addsToProgram(): Promise<void> {
    // Returns after the click; what comes of it is for the caller to wait for.
    await this.editor.getByRole('button', { name: '添加到流程单' }).click()
  }

  async saves(): Promise<void> {
    await this.editor.getByRole('button', { name: '保存修改' }).click()
  }
}
