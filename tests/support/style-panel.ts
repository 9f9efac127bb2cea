import type { Locator, Page } from 'playwright-core'
import { chooseFromMenu } from './menu'

/** The panel under the preview, in which the operator gives the pages their looks. */
export class StylePanel {
  constructor(private readonly page: Page) {}

  opens(tab: '背景' | '文字' | '布局' | '过渡'): Promise<void> {
    return this.page.getByRole('tab', { name: tab, exact: true }).click()
  }

  /** Whose style it changes. */
  get subject(): Locator {
    return this.page.getByRole('heading', { name: /^(正在编辑|分项样式|批量编辑)/ })
  }

  /** Takes a slider by its handle and moves it in many small steps, as a hand does. */
  async drags(slider: string, distance: number): Promise<void> {
    const handle = this.page.getByRole('slider', { name: slider, exact: true })
    const box = await handle.boundingBox()
    if (!box) throw new Error(`${slider} is out of sight`)
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    await this.page.mouse.move(x, y)
    await this.page.mouse.down()
    await this.page.mouse.move(x + distance, y, { steps: 30 })
    await this.page.mouse.up()
  }

  async types(field: string, value: string): Promise<void> {
    await this.page.getByRole('spinbutton', { name: field, exact: true }).fill(value)
  }

  async resets(part: string): Promise<void> {
    await this.page.getByRole('button', { name: '重置', exact: true }).first().click()
    await chooseFromMenu(this.page, part)
  }

  private async opensFonts(): Promise<Locator> {
    await this.page.getByRole('combobox', { name: '字体', exact: true }).click()
    return this.page.locator('.ant-select-dropdown:visible')
  }

  async importsFont(): Promise<void> {
    const list = await this.opensFonts()
    await list.getByRole('button', { name: '导入自定义字体' }).click()
  }

  /** From the open list. */
  async choosesFont(label: string): Promise<void> {
    await this.page.locator('.ant-select-dropdown:visible').getByTitle(label, { exact: true }).click()
  }

  /** Begins to give one section of the song on show a look of its own. */
  async designsSection(words: string): Promise<void> {
    const preview = this.page.getByRole('article', { name: '预览' })
    await preview.getByRole('button', { name: words }).hover()
    await preview.getByRole('button', { name: '操作' }).click()
    await chooseFromMenu(this.page, '设计样式')
  }

  finishesSection(): Promise<void> {
    return this.page.getByRole('button', { name: '完成', exact: true }).click()
  }
}
