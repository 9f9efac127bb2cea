import type { Page } from 'playwright-core'
import { OutputPage } from './output-page'
import type { Selvane } from './selvane'

/** The person at the editor, who runs the service with mouse and keys. */
export class Operator {
  private constructor(
    private readonly program: Selvane,
    readonly editor: Page,
  ) {}

  static async sitsDownAt(program: Selvane): Promise<Operator> {
    return new Operator(program, await program.editor())
  }

  get currentItem() {
    return this.runningOrder.locator('[aria-current]')
  }

  get runningOrder() {
    return this.editor.getByRole('list', { name: '流程单' })
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.editor.keyboard.press(key)
  }

  /** Puts an output on a display, and projects there. */
  async opensOutput(output: string, display: string): Promise<void> {
    const panel = await this.opensOutputPanel()
    await panel.getByRole('combobox', { name: output }).click()
    // Lists that were open before stay in the page, hidden.
    await this.editor.getByTitle(new RegExp(`^${display} `)).filter({ visible: true }).click()
    await panel.getByRole('button', { name: `${output}: 投影` }).click()
    await panel.getByRole('button', { name: `${output}: 关闭` }).waitFor()
    await this.closesOutputPanel()
  }

  async opensOutputPanel() {
    const panel = this.editor.getByRole('region', { name: '投影管理' })
    if (!(await panel.isVisible())) await this.editor.getByRole('banner').getByRole('button', { name: /投影中?$/ }).click()
    await panel.waitFor()
    return panel
  }

  async closesOutputPanel(): Promise<void> {
    await this.press('Escape')
    await this.editor.getByRole('region', { name: '投影管理' }).waitFor({ state: 'hidden' })
  }

  async output(profileId?: string): Promise<OutputPage> {
    return new OutputPage(await this.program.window('projector', profileId))
  }
}
