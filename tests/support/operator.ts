import type { Locator, Page } from 'playwright-core'
import { pressKeys } from './keys'
import { OutputPage } from './output-page'
import { type Selvane, until } from './selvane'

/** The person at the editor, who runs the service with mouse and keys. */
export class Operator {
  private constructor(
    private readonly program: Selvane,
    readonly editor: Page,
  ) {}

  /** When a programme has been opened. */
  static async sitsDownAt(program: Selvane): Promise<Operator> {
    const operator = new Operator(program, await program.editor())
    await operator.currentItem.waitFor()
    return operator
  }

  get runningOrder(): Locator {
    return this.editor.getByRole('list', { name: '流程单' })
  }

  get currentItem(): Locator {
    return this.runningOrder.locator('[aria-current]')
  }

  /** From another program, in which a film or a picture may have been corrected. */
  async comesBack(): Promise<void> {
    await this.editor.evaluate(() => void dispatchEvent(new Event('focus')))
  }

  item(title: string): Locator {
    return this.runningOrder.getByRole('listitem').filter({ hasText: title })
  }

  async press(...keys: string[]): Promise<void> {
    await pressKeys(this.editor, ...keys)
  }

  /** Goes to an item and puts it on the screens. */
  async choosesItem(title: string): Promise<void> {
    await this.item(title).getByRole('button', { name: '投影' }).click()
  }

  /** Takes the whole service back to its first page, which the next press shows. */
  async beginsAnew(): Promise<void> {
    await this.editor.getByRole('button', { name: '从头播放' }).click()
    const question = this.editor.getByRole('tooltip')
    await question.getByRole('button', { name: /^确\s?[定认]$/ }).click()
    await question.waitFor({ state: 'hidden' })
  }

  async renames(title: string, newTitle: string): Promise<void> {
    await this.item(title).press('F2')
    await this.editor.keyboard.insertText(newTitle)
    await this.press('Enter')
    await this.item(newTitle).waitFor()
  }

  async startsEditing(title: string): Promise<void> {
    // Below the title: on it a double click changes the name.
    await this.item(title).dblclick({ position: { x: 60, y: 48 } })
    await until('the item being edited', () => this.isEditing())
  }

  async isEditing(): Promise<boolean> {
    return (await this.runningOrder.getByText('编辑中').count()) > 0
  }

  /** Waits until the program has put aside the programme with this change. */
  async isSafeFromCrashes(change: string): Promise<void> {
    // The countdowns are the screens', which know of a start before the copy does.
    const readCopy = () =>
      this.editor.evaluate(async () => JSON.stringify({ ...(await workingCopy.recover()), countdowns: [] }))
    await until(`a copy with ${change}`, async () => (await readCopy()).includes(change))
  }

  /** Plays the film that the preview shows. */
  async startsFilm(): Promise<void> {
    await this.editor
      .getByRole('article', { name: '预览' })
      .getByRole('button', { name: '开始' })
      .first()
      .click()
  }

  async pausesFilm(): Promise<void> {
    await this.editor.getByRole('article', { name: '预览' }).getByRole('button', { name: '暂停' }).click()
  }

  async startsCountdown(): Promise<void> {
    await (await this.opensCountdown()).getByRole('button', { name: '开始' }).click()
  }

  async restartsCountdown(): Promise<void> {
    const countdown = await this.opensCountdown()
    await countdown.getByRole('button', { name: '重置' }).click()
    await countdown.getByRole('button', { name: '开始' }).click()
  }

  /** The button that stands there once it is started, and the one that takes its place. */
  async pressesAtCountdown(name: '暂停' | '开始'): Promise<void> {
    await this.editor.getByRole('region', { name: '全局小组件' }).getByRole('button', { name }).click()
  }

  private async opensCountdown(): Promise<Locator> {
    await this.editor.getByRole('tab', { name: '小组件' }).click()
    const widgets = this.editor.getByRole('region', { name: '全局小组件' })
    await widgets.getByRole('button', { name: '倒计时' }).click()
    return widgets
  }

  /** Puts an output on a display, and projects there. */
  async opensOutput(output: string, display: string): Promise<void> {
    const panel = await this.opensOutputPanel()
    await panel.getByRole('combobox', { name: output }).click()
    const lists = this.editor.locator('.ant-select-dropdown:visible')
    await lists.getByTitle(new RegExp(`^${display} `)).click()
    await panel.getByRole('button', { name: `${output}: 投影` }).click()
    await panel.getByRole('button', { name: `${output}: 关闭` }).waitFor()
    await this.closesOutputPanel()
  }

  async opensOutputPanel(): Promise<Locator> {
    const panel = this.editor.getByRole('region', { name: '投影管理' })
    const button = this.editor.getByRole('banner').getByRole('button', { name: /投影中?$/ })
    if (!(await panel.isVisible())) await button.click()
    await panel.waitFor()
    return panel
  }

  async closesOutputPanel(): Promise<void> {
    await this.press('Escape')
    await this.editor.getByRole('region', { name: '投影管理' }).waitFor({ state: 'hidden' })
  }

  /** The page of an output's window; a new one when the one seen before has gone. */
  async output(profileId?: string, seen?: OutputPage): Promise<OutputPage> {
    return new OutputPage(await this.program.window('projector', profileId, seen?.page))
  }
}
