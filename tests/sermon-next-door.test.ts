/*
 * Lets a preacher's window and the operator's editor work on one programme at the same time, and
 * checks that neither undoes, misplaces or loses what the other did. Words go from the window into
 * the editor's working copy and from there into a file or the cloud, and the tests look at both
 * ends, through the recovered copy and through the saved package. Harder cases follow: a window
 * that hangs, a lost editor page and a killed app. One app and a few files serve all tests, and
 * several expect the words that an earlier one wrote, so the order has to stay.
 */
import { copyFile, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Slide } from '../bridge/records'
import { loadPackage } from '../main/programs/package-reader'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { CloudView } from './support/cloud-view'
import { EditorPage } from './support/editor-page'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import { writeProgram } from './support/sample-program'
import { Selvane, until } from './support/selvane'
import { SermonPage } from './support/sermon-page'

/** Preacher and operator work at the same programme, and at others. */
let folder: string
let file: string
let copy: string
let app: Selvane
let editor: EditorPage

const song: Slide = {
  type: 'lyrics',
  id: 'song',
  title: '脚前的灯',
  sections: ['一', '二'],
  currentSection: 0,
}
/**
 * A greeting before the first heading and then three headings. The pages shown in the hall later
 * are named after these.
 */
const TEXT = '问安\n\n# 一\n\n# 二\n\n# 三'
/**
 * The front matter is empty, so the sermon itself has no title and the item's own name is all
 * there is.
 */
const sermon: Slide = {
  type: 'sermon',
  id: 'sermon',
  title: '主日讲道',
  manuscript: `---\n---\n\n${TEXT}`,
  projectionSlides: [],
  currentProjectionIndex: 0,
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-next-door-'))
  file = await writeProgram(join(folder, '早堂.qz'), {
    program: [song, sermon],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })
  // As "save as" makes it: its items have the same ids.
  copy = join(folder, '晚堂.qz')
  // Equal ids make the copy a trap: words for the one programme would also find an item to land in
  // within the other.
  await copyFile(file, copy)
  app = await Selvane.startSignedIn({ userData: join(folder, 'user-data'), args: [file] })
  editor = await EditorPage.of(app)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * Drops the front matter and keeps every blank line after it, which TEXT needs. The match is lazy
 * and stops at the first closing mark: '---\n---\n\n问安' gives '问安'.
 */
const bodyOf = (manuscript: string) => manuscript.replace(/^---[\s\S]*?---\n\n/, '')
/**
 * Maps the title of each sermon to its words. Other items give an empty list, which flatMap drops,
 * and of two sermons with one title the later would win.
 */
const bodiesOf = (slides: readonly Slide[]) =>
  Object.fromEntries(
    slides.flatMap((slide) => (slide.type === 'sermon' ? [[slide.title, bodyOf(slide.manuscript)]] : [])),
  )
/**
 * What the file on disk has, as opposed to the working copy that the next function asks.
 */
const bodiesInFile = async (path: string) => bodiesOf((await loadPackage(path)).program)
/**
 * What the editor page would recover at this moment, saved or not. Without a working copy this is
 * an empty object, so a poll simply goes on.
 */
const bodies = async () =>
  bodiesOf((await editor.page.evaluate(() => workingCopy.recover()))?.document.program ?? [])

const writesNew = async () => {
  await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
  await editor.page.getByRole('button', { name: '写讲章' }).click()
  const writer = await SermonPage.of(app)
  await writer.beginsWith('空白讲章')
  return writer
}

test('the operator’s undo takes back what the operator did, and no word of the preacher’s', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.renames('脚前的灯', '路上的光')
  const writer = await writesNew()
  // The title becomes the name of the item, and so the key under which the words are found below.
  await writer.page.getByLabel('讲章标题').fill('在光中行走')
  await writer.writes('神就是光')
  await writer.isSaved()
  await writer.continues('，在他毫无黑暗')
  await writer.isSaved()
  // A save that nobody asked for is no news.
  expect(await editor.page.evaluate(() => globalThis.notices?.filter((text) => text === '保存成功'))).toEqual(
    [],
  )

  // The renaming came before the sermon, yet the first undo takes it back, because the preacher's
  // writing is no step in the operator's history.
  await operator.press('ControlOrMeta+z')
  await operator.item('脚前的灯').waitFor()
  // Two more than there are steps of the operator. The surplus must not reach the new sermon.
  await operator.press('ControlOrMeta+z', 'ControlOrMeta+z')
  await expect.poll(bodies).toMatchObject({ 在光中行走: '神就是光，在他毫无黑暗' })
  await operator.press('ControlOrMeta+y')
  await operator.item('路上的光').waitFor()

  await editor.deletes('在光中行走')
  await writer.page.getByText('已从流程单删除').waitFor()
  // The deletion was the operator's, so undo brings the item back. The window is still open and
  // goes on saving into it.
  await operator.press('ControlOrMeta+z')
  await writer.isSaved()
  await writer.closes()
  await expect.poll(bodies).toMatchObject({ 在光中行走: '神就是光，在他毫无黑暗' })
  // With the deletion undone, the renaming is the last step again. The words stay once more, now
  // with the window closed.
  await operator.press('ControlOrMeta+z')
  await operator.item('脚前的灯').waitFor()
  expect(await bodies()).toMatchObject({ 在光中行走: '神就是光，在他毫无黑暗' })
})

test('while the preacher still writes, the service stays on its page', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  await writer.text.press('ControlOrMeta+End')
  // Typed at the end of the last line, so the heading 三 becomes 三！, which the hall shows further
  // down.
  await writer.continues('！')
  await writer.isSaved()
  // The form is done with, and the preacher isn't.
  await editor.page.getByRole('button', { name: '完成修改' }).click()
  await editor.addsOutput('主堂')
  await operator.opensOutput('主堂', 'Hall')
  await operator.choosesItem('主日讲道')
  // The id is given when the output is added, so it has to be read from the working copy, which
  // may take a moment to have it.
  const profileId = await until('the output in the copy', () =>
    editor.page.evaluate(async () => (await workingCopy.recover())?.document.profiles[0]?.id),
  )
  const hall = await operator.output(profileId)
  await hall.shows({ text: '一' })
  await operator.press('ArrowRight')
  await hall.shows({ text: '二' })
  await writer.text.press('ControlOrMeta+Home')
  // The empty second line keeps the new heading apart from the greeting. It puts a page before all
  // others while the hall shows 二.
  await writer.continues('# 零', '')
  // As with caps lock.
  await writer.page.keyboard.press('ControlOrMeta+S')
  await writer.answersWhere('全部写入')
  await hearNotice(writer.page, '整份流程单已写入“早堂.qz”')
  await operator.press('ArrowRight')
  // The service has kept its page and not a number. 二 was the second page, and after the insertion
  // the second is 一, so a kept number would have led to 二 again.
  await hall.shows({ text: '三！' })
  // The item had a name before the sermon has one.
  expect(Object.keys(await bodies())).toContain('主日讲道')
  await writer.closes()
})

test('the last words go into the programme they were written for, and not into the one that is opened', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  // There is no wait for the words to be saved, so the next programme is opened while they may
  // still be on their way.
  await writer.writes('早堂的话')
  await editor.opens(copy)
  await expect.poll(() => writer.page.isClosed()).toBe(true)
  await expect.poll(bodies).toEqual({ 主日讲道: TEXT })
  // The file gets the words without a question, because 全部写入 was answered for it in the test
  // before and it has been open since.
  await expect.poll(() => bodiesInFile(file)).toMatchObject({ 主日讲道: expect.stringContaining('早堂的话') })
  // Checked after the words have arrived in their own file, so a stray write into the copy would
  // have had its time.
  expect(await bodiesInFile(copy)).toEqual({ 主日讲道: TEXT })
})

test('last week’s file stays as it is until somebody saves, and the next one gets everything', async () => {
  const lastWeek = join(folder, '上周.qz')
  await copyFile(copy, lastWeek)
  await editor.opens(lastWeek)
  await expect.poll(async () => (await editor.state()).file).toBe('上周.qz')
  const before = await readFile(lastWeek)
  await editor.renames('脚前的灯', '下周的诗歌')
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  await writer.writes('下周的话')
  await writer.isSaved()
  // The words are in the programme but not in the file, which is what the unchanged bytes at the
  // end confirm.
  expect(await editor.hasUnsavedChanges()).toBe(true)

  const nextWeek = join(folder, '下周.qz')
  await app.answerDialogs({ filePath: nextWeek })
  await operator.press('ControlOrMeta+Shift+s')
  await editor.hears('保存成功')
  expect(await bodiesInFile(nextWeek)).toMatchObject({ 主日讲道: '下周的话' })
  // From here on it is this programme's own.
  await writer.continues('，又一句')
  await expect.poll(() => bodiesInFile(nextWeek)).toMatchObject({ 主日讲道: '下周的话，又一句' })
  // The words added after the save have gone to the new file by themselves, so nothing counts as
  // unsaved although nobody saved again.
  await expect
    .poll(() => editor.state())
    .toEqual({ titles: ['下周的诗歌', '主日讲道'], file: '下周.qz', hasUnsavedChanges: false })
  expect(await readFile(lastWeek)).toEqual(before)
  // Leaves 晚堂.qz open with no sermon window, which is where the next test begins.
  await editor.opens(copy)
  await expect.poll(async () => (await editor.state()).file).toBe('晚堂.qz')
  await expect.poll(() => writer.page.isClosed()).toBe(true)
})

test('a window that hangs doesn’t keep the next programme out, and loses nothing', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  await writer.writes('晚堂的话')
  // The words have to be out of the window before it hangs, since nothing can be fetched from it
  // afterwards.
  await expect.poll(() => app.unsavedWork()).toContain('晚堂的话')
  const session = await writer.page.context().newCDPSession(writer.page)
  // Not awaited, because the endless loop gives no answer. The catch takes the rejection that
  // comes when the page is closed, which would otherwise fail the run.
  session.send('Runtime.evaluate', { expression: 'while (true);' }).catch(() => {})
  await editor.opens(file)
  await expect.poll(bodies).toMatchObject({ 主日讲道: '早堂的话' })
  // Nobody has saved it.
  expect(await bodiesInFile(copy)).toEqual({ 主日讲道: TEXT })
  const [{ mark }] = await editor.page.evaluate(() => workingCopy.listSetAside())
  // The mark is handed over as an argument, because the function runs in the page and can't see
  // the variables of the test.
  const aside = () => editor.page.evaluate((mark) => workingCopy.findSetAside(mark), mark)
  // The words that could go neither into the unsaved file nor into the next programme are kept
  // aside under the mark.
  await expect.poll(async () => bodiesOf((await aside())!.document.program)).toEqual({ 主日讲道: '晚堂的话' })
  await expect.poll(() => writer.page.isClosed()).toBe(true)
})

test('a saved file has the words that are being typed, also those of a window that hangs', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  await writer.writes('一')
  // Pressed straight after typing, without waiting for the window to report its words as saved.
  // The save itself has to fetch them.
  await operator.press('ControlOrMeta+s')
  await editor.hears('保存成功')
  expect(await bodiesInFile(file)).toMatchObject({ 主日讲道: '一' })

  const elsewhere = join(folder, '给同工.qz')
  await app.answerDialogs({ filePath: elsewhere })
  await writer.continues('二')
  await operator.press('ControlOrMeta+Shift+s')
  await editor.hears('保存成功')
  expect(await bodiesInFile(elsewhere)).toMatchObject({ 主日讲道: '一二' })

  await writer.continues('三')
  // From here on the window can't be asked. The save below has to take 三 from what the app already
  // keeps, or the file would end with 一二.
  await expect.poll(() => app.unsavedWork()).toContain('一二三')
  const session = await writer.page.context().newCDPSession(writer.page)
  session.send('Runtime.evaluate', { expression: 'while (true);' }).catch(() => {})
  await operator.press('ControlOrMeta+s')
  await editor.hears('保存成功')
  expect(await bodiesInFile(elsewhere)).toMatchObject({ 主日讲道: '一二三' })
  await editor.opens(file)
  await expect.poll(() => writer.page.isClosed()).toBe(true)
})

test('a save to the cloud takes along what was typed a moment ago', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  const writer = await SermonPage.of(app)
  const cloud = await CloudView.of(app)
  await editor.choosesInFileMenu('保存到云端...')
  await cloud.saveDialog.getByLabel('文件名').fill('给同工')
  // Typed while the dialog for the upload is already open, so contents gathered when it opened
  // would lack these words.
  await writer.writes('刚写下的话')
  await cloud.saveDialog.getByRole('button', { name: '上传' }).click()
  await editor.hears('已保存到云端')
  const { personal } = await cloud.ask('GET', '/api/spaces')
  const place = `/api/spaces/${personal[0].id}/files`
  const { files } = await cloud.ask('GET', place)
  // The answer is searched as one text, so it doesn't matter where in the downloaded programme the
  // sermon stands.
  const sent = JSON.stringify(await cloud.ask('GET', `${place}/${files[0].id}/download`))
  expect(sent).toContain('刚写下的话')
  await writer.closes()
})

test('the words survive when the editor’s page is lost, and when the program is killed in the midst of writing', async () => {
  await editor.opens(file)
  let operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  let writer = await SermonPage.of(app)
  await writer.writes('一')
  await writer.isSaved()
  await app.losesEditorPage()
  editor = await EditorPage.of(app)
  // The sermon's window outlives the editor page. Its words have to find their way into the new
  // page.
  writer = await SermonPage.of(app)
  await writer.text.press('ControlOrMeta+End')
  await writer.continues('二')
  // Who has saved what, the new page doesn't know.
  await writer.page.keyboard.press('ControlOrMeta+s')
  await writer.answersWhere('全部写入')
  await hearNotice(writer.page, '整份流程单已写入')
  expect(await bodies()).toMatchObject({ 主日讲道: '一二' })
  // The new page knows of the window, too.
  await editor.opens(copy)
  await expect.poll(() => writer.page.isClosed()).toBe(true)
  await editor.opens(file)
  // Read from the file this time, since another programme was open in between. So the save above
  // did reach it.
  await expect.poll(bodies).toMatchObject({ 主日讲道: '一二' })

  operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('主日讲道')
  writer = await SermonPage.of(app)
  await writer.text.press('ControlOrMeta+End')
  await writer.continues('三')
  // The kill comes as soon as the words are kept as unsaved work, without a wait for the window to
  // say so. Any earlier, and there would be nothing to restore.
  await expect.poll(() => app.unsavedWork()).toContain('一二三')
  await app.isKilled()
  app = await app.restart()
  editor = await EditorPage.of(app)
  const question = editor.page.getByRole('dialog', { name: '找回未保存的流程单' })
  await question.getByRole('button', { name: /恢\s?复/ }).click()
  await expect.poll(bodies).toMatchObject({ 主日讲道: '一二三' })
})
