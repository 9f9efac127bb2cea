import type { Locator, Page } from 'playwright-core'
import { dropFiles } from './drop-files'

/** The pictures and videos in the style panel. */
export class BackgroundLibrary {
  constructor(private readonly editor: Page) {}

  /** The tile of a background, by its name. */
  background(name: string | RegExp): Locator {
    return this.editor.getByRole('button', { name, exact: true }).and(this.editor.locator('[aria-pressed]'))
  }

  /** A background's tile with its marks and buttons. */
  readonly tile = (name: string | RegExp) => this.background(name).locator('..')

  async shows(kind: '图片' | '视频'): Promise<void> {
    await this.editor.getByRole('tabpanel', { name: '背景' }).getByRole('tab', { name: kind }).click()
  }

  /** Opens the dialog that takes files; the operator's answer to the system's dialog has to be given before. */
  async importsChosenFile(): Promise<void> {
    await (await this.opensImporter()).getByRole('button', { name: '选择文件' }).click()
  }

  async importsDroppedFile(path: string): Promise<void> {
    await dropFiles((await this.opensImporter()).getByRole('button', { name: /^拖放/ }), [path])
  }

  /** What is known of a background: opened from its tile, and after an import by itself. */
  readonly metadata = () => this.editor.getByRole('dialog', { name: /^编辑元数据/ })

  async describes(name: string | RegExp): Promise<Locator> {
    await this.tile(name).getByRole('button', { name: '编辑' }).click()
    return this.metadata()
  }

  async savesMetadata(): Promise<void> {
    await this.metadata().getByRole('button', { name: '保存', exact: true }).click()
    await this.metadata().waitFor({ state: 'hidden' })
  }

  private async opensImporter(): Promise<Locator> {
    const panel = this.editor.getByRole('tabpanel', { name: '背景' })
    await panel.getByRole('button', { name: '设置' }).click()
    await this.editor.getByRole('button', { name: '导入自定义背景' }).click()
    return this.editor.getByRole('dialog', { name: '导入背景资源' })
  }
}
