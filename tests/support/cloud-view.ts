/*
 * Drives the cloud spaces as one signed-in person, so that a test can set several people side by
 * side. Visible steps go through the window and the editor's file menu, while `ask` speaks to the
 * platform directly from inside the page. A space has to be visited before its files can be found
 * or opened.
 */
import type { Locator, Page } from 'playwright-core'
import type { ProgramDocument } from '../../bridge/records'
import { EditorPage } from './editor-page'
import { type Selvane, until } from './selvane'

/** A member of a team at their own computer, with the spaces in view. */
export class CloudView {
  /**
   * Kept private so that `of` can first wait for the editor, which a constructor couldn't do.
   */
  private constructor(
    readonly page: Page,
    readonly editor: EditorPage,
  ) {}

  static async of(program: Selvane): Promise<CloudView> {
    const editor = await EditorPage.of(program)
    return new CloudView(editor.page, editor)
  }

  /** Asks the platform in this person's name, for what other screens do. */
  ask(method: string, path: string, body?: object) {
    // Runs in the page because the token and the platform's address are known there. The body is
    // turned into text beforehand, and without one it stays undefined, as a GET requires. The
    // answer has to be JSON, and an empty one makes the call fail.
    return this.page.evaluate(
      async ([method, path, body]) => {
        const token = await church.authGetToken()
        const answer = await fetch(environment.platformApiUrl + path, {
          method,
          headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
          body,
        })
        return JSON.parse(await answer.text())
      },
      [method, path, body && JSON.stringify(body)] as const,
    )
  }

  /** Shows a space afresh. */
  async visits(space: string): Promise<void> {
    // A space that is already open would keep its old list. Going back to the editor first makes
    // the view open anew.
    const back = this.page.getByRole('button', { name: '返回编辑器' }).first()
    if (await back.isVisible()) await back.click()
    await this.page.getByRole('button', { name: '云端空间 (Alt+3)' }).click()
    await this.page.getByRole('navigation', { name: '云端空间' }).getByRole('button', { name: space }).click()
  }

  file(name: string): Locator {
    // Matches a part of the row's text, so a name contained in another one finds both rows.
    return this.page.getByRole('row').filter({ hasText: name })
  }

  private opener(name: string): Locator {
    return this.file(name).getByRole('button', { name: '在编辑器中打开' })
  }

  async opens(name: string): Promise<void> {
    await this.opener(name).click()
  }

  /** The list tells who had a file when it was read: whoever waits for one reads it again. */
  async opensWhenFree(space: string, name: string): Promise<void> {
    await until(`${name}, free`, async () => {
      await this.visits(space)
      // Tells the state at this moment without waiting. The list doesn't change by itself, hence
      // the new visit in each round.
      return this.opener(name).isEnabled()
    })
    await this.opens(name)
  }

  get badge(): Locator {
    return this.page.getByRole('banner').getByText('云端编辑')
  }

  get saveDialog(): Locator {
    return this.page.getByRole('dialog', { name: '保存到云端' })
  }

  async savesAsNew(space: string, name: string): Promise<void> {
    await this.editor.choosesInFileMenu('保存到云端...')
    await this.saveDialog.getByLabel('目标空间').click()
    // The list hangs outside the dialog, and closed ones may remain in the page, so only the
    // visible one counts.
    await this.page.locator('.ant-select-dropdown:visible').getByTitle(space).click()
    await this.saveDialog.getByLabel('文件名').fill(name)
    await this.saveDialog.getByRole('button', { name: '上传' }).click()
  }

  async savesNextVersion(comment: string): Promise<void> {
    await this.editor.choosesInFileMenu('保存到云端...')
    await this.saveDialog.getByLabel('版本备注').fill(comment)
    await this.saveDialog.getByRole('button', { name: '保存新版本' }).click()
  }

  /** The programme as this computer holds it. */
  program(): Promise<ProgramDocument> {
    return this.page.evaluate(async () => {
      // Nothing to recover becomes an error here, so a caller gets either a document or a failed
      // promise.
      const copy = await workingCopy.recover()
      if (!copy) throw new Error('There is no programme')
      return copy.document
    })
  }
}
