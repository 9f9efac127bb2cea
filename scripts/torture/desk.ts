import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { EditorPage } from '../../tests/support/editor-page'
import type { Picture } from '../../tests/support/output-page'
import { STAGE } from '../../tests/support/sample-program'
import { Selvane, until } from '../../tests/support/selvane'
import { EditorWitness, inTime, ScreenWitness } from './witness'

/** What matters is how many files are played, not how large their pages are drawn. */
export const SCREENS = '{0,0 1200x700 label=Desk}{1200,0 320x180 label=Hall}{1520,0 320x180 label=Stage}'

/** Where the program keeps what no file holds yet. */
export const UNSAVED_WORK = ['unsaved-work.json', 'unsaved-work.left.json', 'set-aside']

/** One running program with its operator, who keeps an eye on the screens. */
export class Desk {
  editor!: EditorWitness
  screens: readonly ScreenWitness[] = []
  private readLog = 0

  private constructor(public program: Selvane) {}

  static async startsWith(file: string, userData: string): Promise<Desk> {
    const program = await Selvane.start({ userData, args: [file], screens: SCREENS })
    try {
      await program.signIn()
      const desk = new Desk(program)
      await desk.opensScreens()
      return desk
    } catch (error) {
      // Nobody else knows of it yet, and the game would wait for its end.
      await program.dispose()
      throw error
    }
  }

  /** Screens that were open when the program was killed have to come back with the work that it had left. */
  async startsAfterDeath(): Promise<void> {
    this.program = await this.program.restart()
    const editor = await this.program.editor()
    await editor.getByRole('button', { name: /^恢\s?复$/ }).click()
    await this.looksAgain()
  }

  /** Whatever state the program is in, the next file gets a sound one. */
  async beginsAnew(): Promise<void> {
    await inTime('the program', this.program.quit()).catch(() => this.program.isKilled())
    for (const name of UNSAVED_WORK)
      await rm(join(this.program.userData, name), { recursive: true, force: true })
    this.program = await this.program.restart()
    await this.opensScreens()
  }

  private async opensScreens(): Promise<void> {
    const editor = await this.program.editor()
    await editor.getByRole('tablist').first().waitFor()
    await editor.evaluate(async (stage) => {
      const [, hallDisplay, stageDisplay] = (await church.getDisplays()).toSorted(
        (one, other) => one.bounds.x - other.bounds.x,
      )
      await church.openProjectorWithOptions({ displayId: hallDisplay.id })
      await church.openProjectorOnDisplay(stage, stageDisplay.id)
    }, STAGE)
    await this.looksAgain()
  }

  /** Pages that have crashed have others in their place. */
  async looksAgain(): Promise<void> {
    this.readLog = this.program.log.length
    const editor = await this.program.editor()
    await editor.getByRole('tablist').first().waitFor()
    this.editor = await EditorWitness.of(editor)
    const screens = await until('both screens', () => this.findScreens())
    this.screens = await Promise.all(screens.map((page) => ScreenWitness.of(page)))
  }

  /** The hall's and the output's, by their addresses: names change with the programme, and come after the page itself. */
  private findScreens(): readonly Page[] | undefined {
    const screens = this.program.pages.filter((page) => page.url().includes('/projector.html'))
    const output = screens.find((page) => page.url().includes('profileId='))
    const hall = screens.find((page) => page !== output)
    return hall && output && [hall, output]
  }

  async isWell(): Promise<void> {
    await this.editor.isWell()
    for (const screen of this.screens) await screen.isLit()
    const [fault] = /未处理的错误.*/.exec(this.program.log.slice(this.readLog)) ?? []
    this.readLog = this.program.log.length
    if (fault) throw new Error(fault)
  }

  pictures = (): Promise<Picture[]> => Promise.all(this.screens.map((screen) => screen.settled()))

  presses = (key: string) => this.editor.page.keyboard.press(key)

  async choosesFile(path: string): Promise<void> {
    // The key means nothing before that.
    await new EditorPage(this.program, this.editor.page).isDoneWithFile()
    await this.editor.forgetNotices()
    await this.program.answerDialogs({ filePaths: [path] })
    await this.presses('ControlOrMeta+o')
  }

  /** Answers whether the file was opened or refused. */
  sees(path: string): Promise<'opened' | 'refused'> {
    return until('an answer', async () => {
      const { file, notices } = await this.editor.answersQuestions()
      if (file === basename(path)) return 'opened'
      return /加载失败|文件打开失败/.test(notices) ? 'refused' : undefined
    })
  }

  async opens(path: string): Promise<void> {
    await this.choosesFile(path)
    if ((await this.sees(path)) === 'refused') throw new Error(`${basename(path)} was refused`)
  }

  /** Projects the service and goes through it, quicker than anybody could see. */
  async walksThrough(): Promise<void> {
    await this.presses('F6')
    await this.editor.ask(async () => {
      for (const key of [...Array<string>(12).fill('ArrowDown'), 'End', 'ArrowUp', 'Home']) {
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
        // Long enough to be drawn.
        await new Promise((resolve) => setTimeout(resolve, 10))
      }
    })
    await this.isWell()
  }

  async renamesFirstItem(title: string): Promise<void> {
    const { page } = this.editor
    await page.getByRole('list', { name: '流程单' }).getByRole('listitem').first().press('F2')
    await this.presses('ControlOrMeta+a')
    await page.keyboard.insertText(title)
    await this.presses('Enter')
  }

  async saves(): Promise<void> {
    await this.editor.forgetNotices()
    await this.presses('ControlOrMeta+s')
    await until('the end of the save', async () => {
      const { notices } = await this.editor.answersQuestions()
      if (/失败/.test(notices)) throw new Error(notices)
      return notices.includes('保存成功')
    })
  }
}
