import { until } from '../../tests/support/selvane'
import type { Desk } from './desk'

const FORM = 'new announcement'
const ITEM_ON_PREVIEW = /^预览（草稿）$/

/** The operator begins a new announcement, looks at other things and comes back to it. No item holds its words yet. */
export class FormWords {
  private typed = ''

  constructor(private readonly desk: Desk) {}

  private get page() {
    return this.desk.editor.page
  }

  private get wayBack() {
    return this.page.getByRole('button', { name: '返回编辑器' }).first()
  }

  /** From the editor's panels to the cloud's spaces, or back. */
  async changesView(): Promise<void> {
    // A programme that has just come in shows the panels, a moment after its name.
    await this.desk.editor.ask(() => new Promise((resolve) => setTimeout(resolve, 100)))
    const isInCloud = await this.wayBack.isVisible()
    await this.desk.presses('Alt+3')
    await this.wayBack.waitFor({ state: isInCloud ? 'hidden' : 'visible' })
  }

  async seesPanels(): Promise<void> {
    if (await this.wayBack.isVisible()) await this.changesView()
  }

  async types(word: string): Promise<void> {
    await this.seesPanels()
    const finish = this.page.getByRole('button', { name: '完成修改' })
    if (await finish.isVisible()) await finish.click()
    await this.page.getByRole('tab', { name: '公告', exact: true }).click()
    const field = this.page.getByRole('textbox', { name: '公告内容' })
    await field.press('ControlOrMeta+End')
    await this.page.keyboard.type(word)
    this.typed += word
    // The service goes on. Another press would belong to the screens.
    const draft = this.page.getByText(ITEM_ON_PREVIEW)
    await draft.waitFor()
    await this.desk.presses('Escape')
    await draft.waitFor({ state: 'hidden' })
    // An undo is the field's own while the cursor stands there.
    await field.blur()
  }

  async areThere(): Promise<void> {
    await this.expect(() => workingCopy.recover())
  }

  /** Another programme has taken the place: they are offered back with the one that they were typed into. */
  async areSetAside(): Promise<void> {
    if (!this.typed) return
    await this.expect(async () => {
      const [latest] = await workingCopy.listSetAside()
      return latest ? workingCopy.findSetAside(latest.mark) : null
    })
    this.typed = ''
  }

  private async expect(findCopy: () => ReturnType<typeof workingCopy.recover>): Promise<void> {
    let found: unknown
    const areFound = async () => {
      const copy = await this.desk.editor.ask(findCopy)
      found = copy?.drafts?.[FORM]?.fields.content ?? ''
      return found === this.typed
    }
    await until('the words in the form', areFound).catch(() => {
      throw new Error(`the operator typed ${this.typed}, and the form has ${found}`)
    })
  }
}
