// Broken and hostile files, kills and crashes against the running program, and what they cost.
import { copyFile, mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import type { ProgramDocument, Slide } from '../../bridge/records'
import { type SampleProgram, writeProgram, writeSampleProgram } from '../../tests/support/sample-program'
import { Selvane, until } from '../../tests/support/selvane'
import { Dice, type HostileFile, makeHostileFile } from './hostile-files'

/** How long the window may take for anything before it counts as frozen. */
const PATIENCE_MS = 20_000
/** What matters is how many files are played, not how large their pages are drawn. */
const SMALL_SCREENS = '{0,0 1200x700 label=Desk}{1200,0 320x180 label=Hall}'
/** Files between two disasters. */
const FILES_PER_DISASTER = 10

interface Watched {
  readonly heard: string[]
}
declare const watched: Watched

type Disaster =
  'the program is killed' | 'the editor crashes' | 'every page is killed' | 'the browser is killed'

export async function torture(minutes: number, seed: number): Promise<boolean> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-torture-'))
  const game = new Game(folder, new Dice(seed))
  console.log(`[torture] ${minutes} minutes with seed ${seed}`)
  const end = Date.now() + minutes * 60_000
  try {
    await game.begin()
    while (Date.now() < end) {
      for (let count = 0; count < FILES_PER_DISASTER && Date.now() < end; count++) await game.playFile()
      await game.playDisaster()
    }
  } finally {
    await game.end()
  }
  return game.report()
}

const withoutBackground = (item: Slide): Slide => ({ ...item, style: { ...item.style, background: null } })

class Game {
  private program!: Selvane
  private editor!: Page
  private good!: Pick<SampleProgram, 'document' | 'file'>
  private files = 0
  private edits = 0
  private refused = 0
  private readonly disasters = new Map<Disaster, number>()
  private readonly faults: string[] = []

  constructor(
    private readonly folder: string,
    private readonly dice: Dice,
  ) {}

  async begin(): Promise<void> {
    const sample = await writeSampleProgram(this.folder)
    // Films that run all the time would take it from everything else.
    const document: ProgramDocument = {
      ...sample.document,
      program: sample.document.program.filter(({ type }) => type !== 'video').map(withoutBackground),
    }
    this.good = { document, file: await writeProgram(join(this.folder, '好.qz'), document) }
    this.program = await Selvane.start({
      userData: join(this.folder, 'user-data'),
      args: [this.good.file],
      screens: SMALL_SCREENS,
    })
    await this.program.signIn()
    await this.lookAgain()
  }

  async end(): Promise<void> {
    await this.program?.dispose()
    if (this.faults.length === 0) await rm(this.folder, { recursive: true, force: true })
  }

  report(): boolean {
    const disasters = [...this.disasters].map(([name, count]) => `${count} × ${name}`).join(', ')
    console.log(`[torture] ${this.files} files (${this.refused} refused), ${this.edits} edits; ${disasters}`)
    for (const fault of this.faults) console.log(`[torture] FAULT ${fault}`)
    console.log(
      this.faults.length === 0
        ? '[torture] nothing was lost'
        : `[torture] ${this.faults.length} faults; the files that led to them are in ${this.folder}/faults`,
    )
    return this.faults.length === 0
  }

  /** Opens a broken file as the operator would, and walks through what it shows. */
  async playFile(): Promise<void> {
    this.files += 1
    const path = join(this.folder, `broken-${this.files}.qz`)
    const file = await makeHostileFile(path, this.good.file, this.good.document, this.dice)
    try {
      const before = await this.shownFile()
      await this.opens(path)
      const answer = await until(
        'an answer',
        async () => {
          if (await this.hasRestarted()) return 'restart'
          await this.answersQuestions()
          if ((await this.shownFile()) === basename(path)) return 'opened'
          return (await this.hears(/加载失败|文件打开失败/)) && 'refused'
        },
        PATIENCE_MS,
      )
      if (answer === 'restart') throw new Error('the editor was drawn anew')
      if (answer === 'refused') {
        this.refused += 1
        if ((await this.shownFile()) !== before) throw new Error('a refused file took the open one away')
      } else {
        await this.walksThrough()
      }
    } catch (error) {
      await this.blame(file, error)
    }
    await rm(path, { force: true })
    if (this.files % 50 === 0) console.log(`[torture] ${this.files} files, ${this.edits} disasters`)
  }

  /** Edits the service, lets something terrible happen, and looks for the edit. */
  async playDisaster(): Promise<void> {
    const disaster = this.dice.pick<Disaster>([
      ...Array<Disaster>(3).fill('the program is killed'),
      'the editor crashes',
      'every page is killed',
      'the browser is killed',
    ])
    this.disasters.set(disaster, (this.disasters.get(disaster) ?? 0) + 1)
    const title = `改动 ${++this.edits}`
    try {
      await this.opens(this.good.file)
      await until('the good file', async () => {
        await this.answersQuestions()
        return (await this.shownFile()) === basename(this.good.file)
      })
      await this.renamesFirstItem(title)
      await until('a copy on the disk', async () => (await this.program.unsavedWork()).includes(title))
      await this.suffers(disaster)
      await this.lookAgain()
      await until('the edit', async () => {
        await this.answersQuestions()
        return (await this.editor.getByText(title, { exact: true }).count()) > 0
      })
    } catch (error) {
      this.note(`${disaster}: ${(error as Error).message.split('\n')[0]}`)
      await this.beginAnew()
    }
  }

  /** Whatever state the program is in, the next file gets a sound one. */
  private async beginAnew(): Promise<void> {
    await this.program.quit()
    for (const name of ['unsaved-work.json', 'unsaved-work.left.json']) {
      await rm(join(this.program.userData, name), { force: true })
    }
    this.program = await this.program.restart()
    await this.lookAgain()
  }

  private async suffers(disaster: Disaster): Promise<void> {
    switch (disaster) {
      case 'the program is killed':
        await this.program.isKilled()
        this.program = await this.program.restart()
        return
      case 'the editor crashes':
        return this.program.losesEditorPage()
      case 'every page is killed':
        return this.program.losesPages()
      case 'the browser is killed':
        return this.program.losesBrowser()
    }
  }

  private async lookAgain(): Promise<void> {
    this.editor = await this.program.editor()
    await this.editor.getByRole('tablist').first().waitFor()
    await this.editor.evaluate(() => church.openProjector())
    await this.program.window('projector')
    await this.editor.evaluate(() => {
      const heard: string[] = []
      Object.assign(globalThis, { watched: { heard } })
      new MutationObserver((changes) => {
        for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
          if (node instanceof Element && node.closest('.ant-message')) heard.push(node.textContent ?? '')
        }
      }).observe(document.body, { childList: true, subtree: true })
    })
  }

  private async opens(path: string): Promise<void> {
    await this.ask(() => void watched.heard.splice(0))
    await this.program.answerDialogs({ filePaths: [path] })
    await this.editor.keyboard.press('ControlOrMeta+o')
  }

  /** A frozen window answers nothing. */
  private ask<T>(question: () => T | Promise<T>): Promise<T> {
    const frozen = new Promise<never>((_resolve, reject) => {
      setTimeout(() => reject(new Error('the editor is frozen')), PATIENCE_MS).unref()
    })
    return Promise.race([this.editor.evaluate(question) as Promise<T>, frozen])
  }

  private hasRestarted = () => this.ask(() => !('watched' in globalThis))

  private shownFile = () =>
    this.ask(() => document.querySelector('[title$=".qz"]')?.getAttribute('title')?.split('/').at(-1))

  private async hears(words: RegExp): Promise<boolean> {
    return (await this.ask(() => watched.heard)).some((text) => words.test(text))
  }

  /** Where to go on, and whether to take unsaved work back. */
  private async answersQuestions(): Promise<void> {
    await this.ask(() => {
      const wanted = /^(继续上次播放|恢\s?复)$/
      const buttons = [...document.querySelectorAll<HTMLElement>('.ant-modal button')]
      buttons.find(({ textContent }) => wanted.test(textContent ?? ''))?.click()
    })
  }

  private async walksThrough(): Promise<void> {
    await this.editor.keyboard.press('F6')
    await this.ask(async () => {
      for (const key of [...Array<string>(12).fill('ArrowDown'), 'End', 'ArrowUp', 'Home']) {
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
        // Long enough to be drawn, and not to be seen.
        await new Promise((resolve) => setTimeout(resolve, 10))
      }
    })
    if (await this.hasRestarted()) throw new Error('the editor was drawn anew while its pages were turned')
    const isDrawn = await this.ask(() => document.querySelectorAll('main, [role=list], header').length > 1)
    if (!isDrawn) throw new Error('the editor is blank')
    const hall = await this.program.window('projector')
    if (!(await hall.evaluate(() => document.getElementById('root')?.childElementCount))) {
      throw new Error('the screen is blank')
    }
  }

  private async renamesFirstItem(title: string): Promise<void> {
    const first = this.editor.getByRole('list', { name: '流程单' }).getByRole('listitem').first()
    await first.press('F2')
    await this.editor.keyboard.press('ControlOrMeta+a')
    await this.editor.keyboard.insertText(title)
    await this.editor.keyboard.press('Enter')
  }

  private async blame({ path, kind }: HostileFile, error: unknown): Promise<void> {
    await mkdir(join(this.folder, 'faults'), { recursive: true })
    await copyFile(path, join(this.folder, 'faults', basename(path)))
    this.note(`${basename(path)} (${kind}): ${(error as Error).message.split('\n')[0]}`)
    await this.beginAnew()
  }

  private note(fault: string): void {
    this.faults.push(fault)
    console.log(`[torture] ${fault}`)
  }
}
