import type { Locator, Page } from 'playwright-core'
import { type Selvane, until } from './selvane'

/** The song library as it is worked in the editor: the dialog that finds songs and the two settings behind it. */
export class SongLibrary {
  constructor(readonly editor: Page) {}

  static async of(program: Selvane): Promise<SongLibrary> {
    const editor = await program.editor()
    await editor.getByRole('tab', { name: '诗歌' }).click()
    return new SongLibrary(editor)
  }

  get dialog(): Locator {
    return this.editor.getByRole('dialog', { name: '选择诗歌' })
  }

  get settings(): Locator {
    return this.editor.getByRole('dialog', { name: '设置', exact: true })
  }

  /**
   * Opens the dialog once the songs are there with what finds them by their meaning. The program fetches both by itself
   * after its start.
   */
  async opens(): Promise<void> {
    await until('the songs of the catalogue and their search data', () =>
      this.editor.evaluate(async () => {
        const { totalSongs, totalEmbeddings, syncing } = await church.getSongSyncStatus()
        return totalSongs > 0 && totalEmbeddings === totalSongs && !syncing
      }),
    )
    // It may have been closed a moment ago.
    await this.dialog.waitFor({ state: 'hidden' })
    await this.editor.getByRole('button', { name: '从曲库选择' }).click()
    await this.dialog.waitFor()
  }

  async searches(text: string, kind: '关键词' | 'AI搜索' = '关键词'): Promise<void> {
    await this.dialog.getByText(kind, { exact: true }).click()
    await this.dialog.getByRole('textbox').first().fill(text)
  }

  song(title: string): Locator {
    return this.dialog.getByRole('listitem').filter({ has: this.editor.getByText(title, { exact: true }) })
  }

  async looksAt(title: string): Promise<void> {
    await this.song(title).getByRole('button').click()
    await this.dialog.getByRole('heading', { name: title }).waitFor()
  }

  async ticks(...titles: string[]): Promise<void> {
    for (const title of titles) await this.song(title).getByRole('checkbox').click()
  }

  async takesSong(): Promise<void> {
    await this.dialog.getByRole('button', { name: '选择此歌' }).click()
    await this.dialog.waitFor({ state: 'hidden' })
  }

  async opensSettings(tab: 'AI 服务' | '数据同步'): Promise<void> {
    await this.editor.getByRole('button', { name: '账号设置' }).click()
    await this.settings.getByRole('tab', { name: tab }).click()
  }

  /** Enters a chat service in the place of the first provider. */
  async setsUpChat(address: string, key: string): Promise<void> {
    await this.opensSettings('AI 服务')
    await this.settings.getByLabel('Base URL').fill(address)
    await this.settings.getByLabel('API Key').fill(key)
    await this.settings.getByRole('switch', { name: '启用' }).click()
  }

  async asksForArrangement(theme: string): Promise<void> {
    await this.opens()
    await this.dialog.getByRole('tab', { name: 'AI 编排' }).click()
    await this.dialog.getByLabel('经文或主题').fill(theme)
    await this.dialog.getByRole('button', { name: '开始 AI 编排' }).click()
  }
}
