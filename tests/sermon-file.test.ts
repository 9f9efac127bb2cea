/*
 * Follows the words of a sermon from the preacher's window into the programme and on into its
 * file, and checks when the preacher is asked before the file is written. The words reach the
 * programme by themselves, but a file that was merely opened keeps its bytes until somebody
 * answers where they should go. The tests compare these bytes with the ones read at the start, or
 * load the file and look at its titles and words. They share one app, and the third relies on the
 * file and the answer that the second leaves behind.
 */
import { copyFile, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Slide } from '../bridge/records'
import { loadPackage } from '../main/programs/package-reader'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { EditorPage } from './support/editor-page'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import { writeProgram } from './support/sample-program'
import { Selvane } from './support/selvane'
import { SermonPage } from './support/sermon-page'

/** This week's service begins with last week's file, which has to stay as it is until somebody says otherwise. */
let folder: string
let lastWeek: string
/**
 * The bytes as they were before the app started. A comparison with them notices any write, even
 * one that leaves titles and words the same.
 */
let old: Buffer
let app: Selvane
let editor: EditorPage

const at = (name: string) => join(folder, name)
/**
 * The front matter ends at the first blank line, and the words come after it. The function that
 * reads a file back relies on this.
 */
const LAST_SERMON: Slide = {
  type: 'sermon',
  id: 'sermon',
  title: '主日讲道',
  manuscript: '---\ntitle: 主日讲道\n---\n\n上周的话',
  projectionSlides: [],
  currentProjectionIndex: 0,
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-last-week-'))
  lastWeek = await writeProgram(at('上周.qz'), {
    program: [{ type: 'announcement', id: 'notice', title: '上周周报', content: '九点' }, LAST_SERMON],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })
  old = await readFile(lastWeek)
  app = await Selvane.startSignedIn({ userData: at('user-data'), args: [lastWeek] })
  editor = await EditorPage.of(app)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/** What a file has: the titles of its items, and the words of its sermon. */
async function read(path: string) {
  const { program } = await loadPackage(path)
  // Everything up to the first blank line is front matter and is dropped, so LAST_SERMON gives
  // 上周的话. Other items give their titles.
  return program.map((slide) =>
    slide.type === 'sermon' ? slide.manuscript.split('\n\n').slice(1).join() : slide.title,
  )
}

/**
 * Opens the sermon's window by way of the operator and replaces its words. It returns after they
 * have reached the programme, which says nothing yet about the file.
 */
const writes = async (...lines: string[]) => {
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  await writer.writes(...lines)
  await writer.isSaved()
  return writer
}
const lacks = (writer: SermonPage) => writer.page.getByText('文件里还没有').waitFor()
const isDone = (writer: SermonPage) => writer.page.getByTitle('已自动保存到流程单', { exact: true }).waitFor()

test('who presses nothing sees that the file lacks the words, and who saves is asked what it is to get', async () => {
  // A change of the operator's, unsaved like the words. It shows later that an answer writes the
  // whole programme and not the sermon alone.
  await editor.renames('上周周报', '本周周报')
  const writer = await writes('本周的话')
  await lacks(writer)
  expect(await readFile(lastWeek)).toEqual(old)

  const save = writer.page.getByRole('button', { name: '保存修改' })
  await save.click()
  // The focus has to be within the question before the keys are pressed, otherwise they would go
  // to the text and prove nothing.
  const hasFocus = () =>
    writer.question.evaluate((dialog) => dialog.parentElement!.contains(document.activeElement))
  await expect.poll(hasFocus).toBe(true)
  // Whoever went on typing has answered nothing.
  for (const key of ['Enter', 'Space', 'ControlOrMeta+s']) await writer.page.keyboard.press(key)
  // Still open after all three keys, so none of them has chosen an answer. Escape closes it
  // without choosing one either, as the empty notices and the unchanged file show.
  await writer.question.waitFor()
  await writer.page.keyboard.press('Escape')
  await writer.question.waitFor({ state: 'hidden' })
  expect(await writer.page.evaluate(() => globalThis.notices)).toEqual([])
  expect(await readFile(lastWeek)).toEqual(old)

  await save.dblclick()
  // The path has to be ready before the answer below, which brings up the system's dialog for it.
  await app.answerDialogs({ filePath: at('本周.qz') })
  await writer.answersWhere('另存为新文件')
  await hearNotice(writer.page, '整份流程单已写入“本周.qz”')
  await isDone(writer)
  expect(await readFile(lastWeek)).toEqual(old)
  expect(await read(at('本周.qz'))).toEqual(['本周周报', '本周的话'])

  // From here on this is the file, and nobody is asked again.
  await writer.continues('，接着说')
  await expect.poll(() => read(at('本周.qz'))).toEqual(['本周周报', '本周的话，接着说'])
  await isDone(writer)
  await save.click()
  await hearNotice(writer.page, '整份流程单已写入“本周.qz”')

  // The operator hasn't saved anything, and takes back the last step.
  const operator = await Operator.sitsDownAt(app)
  await operator.press('ControlOrMeta+z')
  // The last step is the renaming to 本周周报. The preacher's words and the saves since then don't
  // count as steps of the operator.
  await operator.item('上周周报').waitFor()
})

test('an answer holds while the file is open, and no longer', async () => {
  const home = at('家里.qz')
  // The first test never wrote to this file, so the copy has the old bytes and can be compared
  // with them, too.
  await copyFile(lastWeek, home)
  await editor.opens(home)
  let writer = await writes('在家写的')
  await writer.page.keyboard.press('ControlOrMeta+s')
  await writer.answersWhere('只放在流程单里')
  await hearNotice(writer.page, '讲章已保存到流程单')
  // No answer is given this time. The notice comes all the same, because the first answer still
  // holds.
  await writer.page.keyboard.press('ControlOrMeta+s')
  await hearNotice(writer.page, '讲章已保存到流程单')
  await lacks(writer)
  expect(await readFile(home)).toEqual(old)

  // Opening the same file again ends the former answer, so the next save asks once more and can be
  // answered differently.
  await editor.opens(home)
  writer = await writes('又在家写的')
  await writer.page.keyboard.press('ControlOrMeta+s')
  await writer.answersWhere('全部写入')
  await hearNotice(writer.page, '整份流程单已写入“家里.qz”')
  await isDone(writer)
  expect(await read(home)).toEqual(['上周周报', '又在家写的'])
})

test('an item that comes back after such a save is safe like any other change', async () => {
  const operator = await Operator.sitsDownAt(app)
  const writer = await SermonPage.of(app)
  // The form is done with, and the preacher isn't.
  await editor.page.getByRole('button', { name: '完成修改' }).click()
  await editor.deletes('上周周报')
  // Nobody is asked here, because 全部写入 was answered for this file in the test before and it is
  // still open.
  await writer.page.keyboard.press('ControlOrMeta+s')
  await hearNotice(writer.page, '整份流程单已写入“家里.qz”')
  expect(await read(at('家里.qz'))).toEqual(['又在家写的'])
  await operator.press('ControlOrMeta+z')
  await operator.item('上周周报').waitFor()
  // The file lacks the item now, so the kept unsaved work is the one place it can come back from.
  // Killing the app before it has arrived there would test nothing.
  await expect.poll(() => app.unsavedWork()).toMatch(/上周周报.*"isDirty":true/s)
  await app.isKilled()
  app = await app.restart()
  editor = await EditorPage.of(app)
  const question = editor.page.getByRole('dialog', { name: '找回未保存的流程单' })
  // The component library puts a space between the two characters of a short Chinese button, so
  // the pattern allows for one.
  await question.getByRole('button', { name: /恢\s?复/ }).click()
  await expect.poll(() => editor.titles()).toEqual(['上周周报', '主日讲道'])
})

test('in a programme that was never saved nobody is asked, and the window says that there is no file', async () => {
  await editor.pressForFile('ControlOrMeta+n')
  await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
  await editor.page.getByRole('button', { name: '写讲章' }).click()
  const writer = await SermonPage.of(app)
  await writer.beginsWith('空白讲章')
  await writer.writes('新的话')
  await writer.page.keyboard.press('ControlOrMeta+s')
  await hearNotice(writer.page, '讲章已保存到流程单')
  await writer.page.getByText('还没有存成文件').waitFor()
  // Looked at after the notice of success, when a question would already have come up.
  expect(await writer.question.count()).toBe(0)
})
