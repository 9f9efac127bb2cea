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
import { inTime } from './witness'

const STEPS = 16
const COPY_MS = 20_000
const SERMON = '讲道'

const ITEMS: readonly Slide[] = [
  { type: 'lyrics', id: 'song', title: '诗歌', sections: ['一'], currentSection: 0 },
  {
    type: 'sermon',
    id: 'sermon',
    title: SERMON,
    manuscript: '---\n---\n\n起初',
    projectionSlides: [],
    currentProjectionIndex: 0,
  },
]

/**
 * A preacher writes next door while the operator undoes, opens other programmes and loses the editor's page. Each word has to be where it was
 * written, in the order in which it was.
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
  const written = new Map(files.map((file) => [file, '起初']))

  let file = files[0]
  let writer: SermonPage | undefined
  const { program } = desk
  const opens = async (path: string) => {
    await desk.opens(path)
    file = path
    await until('the end of the last sermon', () => writer?.page.isClosed() ?? true)
    writer = undefined
  }
  const writes = async () => {
    if (!writer) {
      const operator = await Operator.sitsDownAt(program)
      await operator.startsEditing(SERMON)
      writer = await inTime('the preacher’s window', SermonPage.of(program))
    }
    const word = `词${dice.below(1000)}`
    await writer.text.press('ControlOrMeta+End')
    await writer.continues(word)
    written.set(file, written.get(file) + word)
  }
  const deeds: readonly (() => Promise<void>)[] = [
    writes,
    writes,
    writes,
    () => desk.presses('ControlOrMeta+z'),
    () => desk.presses('ControlOrMeta+z'),
    () => desk.presses('ControlOrMeta+y'),
    () => opens(dice.pick(files)),
    async () => {
      await writer?.closes()
      writer = undefined
    },
    async () => {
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

const readSermons = (desk: Desk) =>
  desk.editor.ask(async () => {
    const copy = await workingCopy.recover()
    const slides = copy?.document.program ?? []
    return slides.flatMap((slide) =>
      slide.type === 'sermon' ? [slide.manuscript.replace(/^---[\s\S]*?---\n\n/, '')] : [],
    )
  })
