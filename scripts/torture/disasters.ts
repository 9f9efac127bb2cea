import { copyFile, readdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { OutputPage, type Picture } from '../../tests/support/output-page'
import { launch, until } from '../../tests/support/selvane'
import { type Desk, SCREENS, UNSAVED_WORK } from './desk'
import type { Dice } from './dice'
import { damage } from './hostile-media'
import { readSavedProgram, type SavedProgram, withFirstTitle } from './saved-program'

export const DISASTERS = [
  'the program is killed',
  'the program is killed while it saves',
  'the program is killed while it imports',
  'the program is killed while it starts',
  'the program is killed and finds a list of its own damaged',
  'the editor crashes',
  'a screen crashes',
  'every page is killed',
  'the browser is killed',
  'the browser is killed while the program saves',
] as const
type Disaster = (typeof DISASTERS)[number]

/** The service that must survive everything. */
export interface GoodProgram {
  readonly file: string
  /** what it has to hold, but for the title of its first item */
  readonly content: SavedProgram
  /** a sound document of three pages */
  readonly leaflet: string
}

/** Edits the service, lets something terrible happen, and looks for the edit, the screens and the file. */
export async function goesThrough(
  disaster: Disaster,
  desk: Desk,
  good: GoodProgram,
  dice: Dice,
): Promise<void> {
  const title = `改动 ${dice.seed}`
  await desk.opens(good.file)
  await desk.presses('F6')
  for (let step = dice.below(9); step > 0; step--) await desk.presses('ArrowDown')
  await desk.renamesFirstItem(title)
  // The screens follow an edit only when they are told to.
  await desk.presses('F6')
  // What the screens show stands there, too, and earlier.
  const readTitle = async () =>
    JSON.parse((await desk.program.unsavedWork()) || '{}').document?.program[0].title
  await until('a copy on the disk', async () => (await readTitle()) === title)
  const pictures = await desk.pictures()
  await suffers(disaster, desk, good, title, dice)

  await desk.editor.page.getByText(title, { exact: true }).first().waitFor()
  await showAgain(desk, pictures)
  // An editor that only looks alive wouldn't take this.
  await desk.renamesFirstItem(`${title} 之后`)
  await desk.saves()
  const saved = await readSavedProgram(good.file, dirname(good.file))
  if (!isDeepStrictEqual(saved, withFirstTitle(good.content, `${title} 之后`))) {
    throw new Error(`the file holds something else: ${JSON.stringify(saved)}`)
  }
  await desk.isWell()
}

async function showAgain(desk: Desk, pictures: readonly Picture[]): Promise<void> {
  let shown: readonly Picture[] = []
  await until('the pictures', async () => {
    shown = await desk.pictures()
    return isDeepStrictEqual(shown, pictures)
  }).catch(() => {
    throw new Error(`the screens show ${JSON.stringify(shown)} and not ${JSON.stringify(pictures)}`)
  })
}

async function suffers(
  disaster: Disaster,
  desk: Desk,
  good: GoodProgram,
  title: string,
  dice: Dice,
): Promise<void> {
  const { program } = desk
  const inTheMiddle = () => wait(dice.below(500))
  const beginsToSave = async () => {
    await desk.presses('ControlOrMeta+s')
    await desk.editor.answersQuestions()
    await inTheMiddle()
  }
  switch (disaster) {
    case 'the program is killed':
      return survivesKill(desk, good)
    case 'the program is killed while it saves':
      await beginsToSave()
      return survivesKill(desk, good)
    case 'the program is killed while it imports': {
      const leaflet = join(dirname(good.file), `${title}.pdf`)
      await copyFile(good.leaflet, leaflet)
      const imports = () => desk.editor.page.evaluate((path) => church.importPDF(path), leaflet)
      imports().catch(() => {})
      await inTheMiddle()
      await survivesKill(desk, good)
      if ((await imports()).length !== 3) throw new Error('half an import counts as a whole one')
      return
    }
    case 'the program is killed while it starts':
      await program.isKilled()
      for (let attempt = 1; attempt <= 2; attempt++) {
        const start = launch(program.userData, { screens: SCREENS })
        const gone = new Promise((resolve) => start.once('exit', resolve))
        await wait(dice.below(2500))
        start.kill('SIGKILL')
        await gone
      }
      return survivesKill(desk, good)
    case 'the program is killed and finds a list of its own damaged':
      await program.isKilled()
      await damagesOwnList(program.userData, dice)
      return survivesKill(desk, good)
    case 'the editor crashes':
      await program.losesEditorPage()
      return desk.looksAgain()
    case 'a screen crashes': {
      const [{ page }] = desk.screens
      await new OutputPage(page).crashes()
      await program.window('projector', undefined, page)
      return desk.looksAgain()
    }
    case 'every page is killed':
      await program.losesPages()
      return desk.looksAgain()
    case 'the browser is killed':
      await program.losesBrowser()
      return desk.looksAgain()
    case 'the browser is killed while the program saves':
      await beginsToSave()
      await program.losesBrowser()
      return desk.looksAgain()
  }
}

/** What was typed is on the disk then, and the service goes on with it. */
async function survivesKill(desk: Desk, good: GoodProgram): Promise<void> {
  await desk.program.isKilled()
  // Whatever was being written, the file itself is whole.
  await readSavedProgram(good.file, dirname(good.file))
  await desk.startsAfterDeath()
}

/** Any of them, but for the sign-in and for the work that no file holds. */
async function damagesOwnList(userData: string, dice: Dice): Promise<void> {
  const lists = (await readdir(userData)).filter(
    (name) => /\.(db|json)$/.test(name) && !UNSAVED_WORK.includes(name),
  )
  const path = join(userData, dice.pick(lists.sort()))
  await writeFile(path, damage(await readFile(path), dice))
}
