import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Slide } from '../../bridge/records'
import { DEFAULT_STYLE } from '../../renderer/program/style'
import { Operator } from '../../tests/support/operator'
import { writeProgram } from '../../tests/support/sample-program'
import { until } from '../../tests/support/selvane'
import { SermonPage } from '../../tests/support/sermon-page'
import type { Desk } from './desk'
import type { Dice } from './dice'
import { FormWords } from './form-words'
import { inTime } from './witness'

const STEPS = 20
const COPY_MS = 20_000
const SERMON = '讲道'

const FIRST_WORDS = '起初'

const ITEMS: readonly Slide[] = [
  { type: 'lyrics', id: 'song', title: '诗歌', sections: ['一'], currentSection: 0 },
  {
    type: 'sermon',
    id: 'sermon',
    title: SERMON,
    manuscript: `---\n---\n\n${FIRST_WORDS}`,
    projectionSlides: [],
    currentProjectionIndex: 0,
  },
]

/**
 * A preacher writes next door while the operator types into a form, looks at the cloud, undoes, opens other programmes and
 * loses the editor's page. Each word has to be where it was written, in the order in which it was.
 */
export async function writesNextDoor(desk: Desk, folder: string, dice: Dice): Promise<void> {
  const files = ['早堂', '晚堂'].map((name) => join(folder, `${name}.qz`))
  await writeProgram(files[0], {
    program: ITEMS,
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })
  // As "save as" makes it: its items have the same ids.
  await copyFile(files[0], files[1])
  const written = new Map(files.map((file) => [file, FIRST_WORDS]))

  let file = files[0]
  let writer: SermonPage | undefined
  const { program } = desk
  const form = new FormWords(desk)
  const word = () => `词${dice.below(1000)}`
  const opens = async (path: string) => {
    await form.areThere()
    // What nobody saves is offered back, and isn't in the file.
    if (written.get(file) !== FIRST_WORDS) await desk.saves()
    await desk.opens(path)
    // An editor that crashes before it has drawn a programme comes back with the one before.
    const isTrusted = async () => (await readCopy(desk))?.filePath === path
    await until('a copy of the opened programme', isTrusted)
    file = path
    await until('the end of the last sermon', () => writer?.page.isClosed() ?? true)
    writer = undefined
    await form.areSetAside()
  }
  const writes = async () => {
    if (!writer) {
      await form.seesPanels()
      const operator = await Operator.sitsDownAt(program)
      await operator.startsEditing(SERMON)
      writer = await inTime('the preacher’s window', SermonPage.of(program))
    }
    const next = word()
    await writer.text.press('ControlOrMeta+End')
    await writer.continues(next)
    written.set(file, written.get(file) + next)
  }
  const deeds: readonly (() => Promise<void>)[] = [
    writes,
    writes,
    writes,
    () => desk.presses('ControlOrMeta+z'),
    () => desk.presses('ControlOrMeta+z'),
    () => desk.presses('ControlOrMeta+y'),
    () => form.types(word()),
    () => form.types(word()),
    () => form.changesView(),
    () => form.changesView(),
    () => opens(dice.pick(files)),
    async () => {
      await writer?.closes()
      writer = undefined
    },
    async () => {
      // The last moment before a crash may be lost.
      await form.areThere()
      await program.losesEditorPage()
      await desk.looksAgain()
      if (writer) writer = await SermonPage.of(program)
    },
    () => new Promise((resolve) => setTimeout(resolve, dice.below(4000))),
  ]
  await opens(file)
  for (let step = 0; step < STEPS; step++) await dice.pick(deeds)()

  for (const path of [...files, ...files]) {
    await opens(path)
    const expected = written.get(path)
    let texts: readonly string[] = []
    // The copy follows the editor after a moment.
    const isThere = async () => {
      texts = await readSermons(desk)
      return texts.length === 1 && texts[0] === expected
    }
    await until('every word', isThere, COPY_MS).catch(() => {
      throw new Error(`the preacher wrote ${expected}, and the programme has ${JSON.stringify(texts)}`)
    })
  }
  await desk.isWell()
}

const readCopy = (desk: Desk) => desk.editor.ask(() => workingCopy.recover())

async function readSermons(desk: Desk): Promise<string[]> {
  const slides = (await readCopy(desk))?.document.program ?? []
  return slides.flatMap((slide) =>
    slide.type === 'sermon' ? [slide.manuscript.replace(/^---[\s\S]*?---\n\n/, '')] : [],
  )
}
