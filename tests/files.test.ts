/*
 * Drives one running Selvane through opening, saving and reordering, with real programme files in
 * a temporary folder. beforeAll writes the first file, starts the program with it and wraps its
 * window in an EditorPage. The tests share folder, app and editor and mostly take up the titles
 * and the open file that the test before has left, so their order matters. Results are polled from
 * the editor's state, and further programmes mostly arrive through a second start of the program.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ProgramDocument, Slide } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { EditorPage } from './support/editor-page'
import { letGo } from './support/let-go'
import { chooseFromMenu } from './support/menu'
import { writeProgram } from './support/sample-program'
import { launch, Selvane } from './support/selvane'
import { writePackage } from './support/write-package'

let folder: string
let app: Selvane
let editor: EditorPage

/** A programme with one notice of this title. */
function notice(title: string): ProgramDocument {
  return {
    program: [{ type: 'announcement', id: 'notice', title, content: '' }],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  }
}
const at = (name: string) => join(folder, name)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-files-'))
  await writeProgram(at('主日.qz'), notice('早堂'))
  // The path goes in as a start argument, so the file has to be written before this.
  app = await Selvane.startSignedIn({ args: [at('主日.qz')] })
  editor = await EditorPage.of(app)
})
afterAll(async () => {
  // app is still undefined if beforeAll failed early. The program ends before its folder is
  // removed, as it works with files in there.
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * Title, file and a clear mark for unsaved changes have to hold in one and the same reading. It
 * fits programmes of a single item.
 */
const shows = (title: string, file: string) =>
  expect.poll(() => editor.state()).toEqual({ titles: [title], file, hasUnsavedChanges: false })

/** What a double click on a file does while the program runs. */
function handsOver(name: string): Promise<number> {
  // The second process gets the user data folder of the running one. The promise settles with its
  // exit code and doesn't wait for the first window to show the file; callers poll for that.
  const second = launch(app.userData, { args: [at(name)] })
  return new Promise((resolve) => second.once('exit', resolve))
}

test('a file given at the start is open, and another start hands over its own', async () => {
  await shows('早堂', '主日.qz')
  await writeProgram(at('周三.qz'), notice('祷告会'))
  expect(await handsOver('周三.qz')).toBe(0)
  await shows('祷告会', '周三.qz')
  await editor.choosesInFileMenu('最近打开的文件', '主日.qz')
  await shows('早堂', '主日.qz')
})

test('a file that can’t be read leaves the open programme alone and says so', async () => {
  // Starts with the bytes of a zip entry, but no archive follows, so a look at the first bytes
  // alone wouldn't turn it down.
  await writeFile(at('坏了.qz'), 'PK\u0003\u0004 no archive')
  await editor.opens(at('坏了.qz'))
  await editor.hears(/^加载失败: /)
  // The notice may have gone before a busy machine has ended the second start.
  await Promise.all([editor.hears(/^加载失败: 找不到文件/), handsOver('不见了.qz')])
  // The passage has a reference and no verses. The message below names the item by its place and
  // title.
  const damaged = { type: 'bible', id: 'psalm', title: '诗篇', passages: [{ reference: '诗篇 23' }] }
  // No save of ours would write it.
  const manifest = JSON.stringify({ ...notice(''), program: [damaged] })
  await writePackage(at('残缺.qz'), { 'manifest.json': manifest })
  await Promise.all([editor.hears('加载失败: 第 1 项“诗篇”的经文不完整'), handsOver('残缺.qz')])
  await shows('早堂', '主日.qz')
})

test('a recent file that has gone meanwhile is reported and forgotten', async () => {
  const openList = () => editor.choosesInFileMenu('最近打开的文件')
  await openList()
  // The file goes while the menu stands open, so the click below lands on an entry whose path
  // leads nowhere.
  await rm(at('周三.qz'))
  await chooseFromMenu(editor.page, '周三.qz')
  await editor.hears('文件打开失败，可能已被移动或删除')
  await shows('早堂', '主日.qz')
  await openList()
  // The entry that stays proves that the menu is open; otherwise the count of 0 below could come
  // from a menu that isn't there yet.
  await editor.page.getByRole('menuitem', { name: '主日.qz' }).waitFor()
  // What was known before stands there until the list has been read.
  await expect.poll(() => editor.page.getByRole('menuitem', { name: '周三.qz' }).count()).toBe(0)
  await editor.press('Escape')
})

test('saving writes the file once, however often the key is pressed, and there is nothing to undo after it', async () => {
  await editor.renames('早堂', '九点早堂')
  await expect.poll(() => editor.hasUnsavedChanges()).toBe(true)
  // Two presses in a row with no wait between them, so the second can fall into the first save.
  await editor.page.keyboard.press('ControlOrMeta+s')
  await editor.press('ControlOrMeta+s')
  await shows('九点早堂', '主日.qz')
  await editor.press('ControlOrMeta+z')
  await shows('九点早堂', '主日.qz')
  await editor.isDoneWithFile()
  // The second press may have come after the first had done its work.
  await expect
    .poll(() => readdir(folder))
    .toEqual(expect.not.arrayContaining([expect.stringContaining('unfinished')]))
})

// In both rows a plain file stands where a folder is needed: above the data folder in the first,
// inside it in the second.
test.each([
  ['data folder', 'no folder/data', 'no folder'],
  ['browser’s folder in it', 'data', 'data/chromium'],
])('without a %s that can be written the program says so, and ends', async (_name, userData, file) => {
  // In the first row this is the test folder itself, which exists; recursive lets that pass. In
  // the second it makes 'data'.
  await mkdir(dirname(at(file)), { recursive: true })
  await writeFile(at(file), '')
  const answers = `${at(file)} answers`
  // The answer lies ready before the start, as nobody is there to press a button. What the dialog
  // said is read from the .asked file afterwards.
  await writeFile(answers, '{"response":0}\n')
  const environment = { SELVANE_USER_DATA: at(userData), SELVANE_DIALOGS: answers }
  const start = launch(folder, { environment })
  expect(await new Promise((resolve) => start.once('exit', resolve))).toBe(1)
  expect(await readFile(`${answers}.asked`, 'utf8')).toContain('不能写入保存设置和资料的文件夹')
})

test('a place where nothing can be written keeps the programme unsaved and its file as it was', async () => {
  // Not when it was read last: that may change.
  const signsOfWriting = async () => {
    // A replaced file has another inode, and a rewritten one another time, even if its size is the
    // same.
    const { ino, mtimeMs, size } = await stat(at('主日.qz'))
    return { ino, mtimeMs, size }
  }
  const before = await signsOfWriting()
  await editor.renames('九点早堂', '十点午堂')
  // The administrator may write into any folder, but not into this one.
  await app.answerDialogs({ filePath: '/sys/主日.qz' })
  await editor.pressForFile('ControlOrMeta+Shift+s')
  await editor.hears(/^保存失败: /)
  // The file name stays the old one: a place that refused the programme must not become its file.
  expect(await editor.state()).toEqual({ titles: ['十点午堂'], file: '主日.qz', hasUnsavedChanges: true })
  expect(await signsOfWriting()).toEqual(before)
})

test('an edit made while the programme is being saved stays marked as unsaved', async () => {
  // The answer to this question comes only after the next line, so the rename falls between the
  // request and the writing.
  await editor.pressForFile('ControlOrMeta+Shift+s')
  await editor.renames('十点午堂', '十点半午堂')
  await app.answerDialogs({ filePath: at('午堂.qz') })
  await expect
    .poll(() => editor.state())
    .toEqual({ titles: ['十点半午堂'], file: '午堂.qz', hasUnsavedChanges: true })
  await editor.pressForFile('ControlOrMeta+s')
  await shows('十点半午堂', '午堂.qz')
})

test('a programme opened during a save never gets the saved one’s file', async () => {
  await editor.pressForFile('ControlOrMeta+Shift+s')
  await handsOver('主日.qz')
  // The title is 九点早堂, since the refused save above has left this file as it was.
  await shows('九点早堂', '主日.qz')
  await app.answerDialogs({ filePath: at('晚堂.qz') })
  // The window notes the file when it hears that it is written.
  await expect.poll(() => readFile(join(app.userData, 'recent-files.json'), 'utf8')).toContain('晚堂.qz')
  await shows('九点早堂', '主日.qz')
})

test('a file that came with its source documents keeps them unless the operator says otherwise', async () => {
  await writeFile(at('讲章.pptx'), 'slides')
  const deck = {
    type: 'ppt',
    id: 'deck',
    title: '讲章',
    filePath: at('讲章.pptx'),
    pages: [],
    currentPage: 0,
  }
  await writeProgram(at('讲台.qz'), { ...notice(''), program: [deck as Slide] }, { includeOriginals: true })
  // With the original gone from the disk, a later save can take the document only from the
  // package.
  await rm(at('讲章.pptx'))
  await handsOver('讲台.qz')
  await shows('讲章', '讲台.qz')

  // The entry's name stands in plain letters in the file, so nothing has to be unpacked to find
  // it.
  const holdsDocument = async () =>
    (await readFile(at('讲台.qz'), 'utf8')).includes('assets/originals/ppt/讲章.pptx')
  const savesSilently = async (before: string, after: string) => {
    await editor.renames(before, after)
    await editor.pressForFile('ControlOrMeta+s')
    await shows(after, '讲台.qz')
  }
  await savesSilently('讲章', '早堂讲章')
  expect(await holdsDocument()).toBe(true)

  await editor.pressForFile('ControlOrMeta+Shift+s')
  const question = editor.page.getByRole('dialog', { name: /保存流程单|另存为/ })
  await question.getByRole('checkbox').setChecked(false)
  await app.answerDialogs({ filePath: at('讲台.qz') })
  // Ant Design may put a space between the two characters of a button, hence \s?.
  await question.getByRole('button', { name: /保\s?存|另存为/ }).click()
  await question.waitFor({ state: 'hidden' })
  expect(await holdsDocument()).toBe(false)
  // The choice has to last: a later save without any question must not bring the document back.
  await savesSilently('早堂讲章', '午堂讲章')
  expect(await holdsDocument()).toBe(false)
})

test('in a programme of a whole year an item goes from one end to the other, and a name half written waits', async () => {
  const items = Array.from({ length: 200 }, (_, index): Slide => {
    return { type: 'announcement', id: `notice-${index}`, title: `第 ${index + 1} 项`, content: '' }
  })
  await writeProgram(at('全年.qz'), { ...notice(''), program: items })
  await handsOver('全年.qz')
  const order = editor.page.getByRole('list', { name: '流程单' })
  const row = (title: string) => editor.rows.filter({ has: editor.page.getByText(title, { exact: true }) })
  const scrollTo = (end: ScrollLogicalPosition) =>
    order.evaluate((list, block) => list.scrollIntoView({ block }), end)

  // The new name stays without Enter while its row is scrolled far out of view; the Enter after
  // that has to finish it all the same.
  await row('第 2 项').press('F2')
  await editor.page.keyboard.insertText('迎新')
  await scrollTo('end')
  await row('第 200 项').waitFor()
  await editor.press('Enter')

  await scrollTo('start')
  await row('迎新').hover()
  await editor.page.mouse.down()
  // This short move with the button held starts the drag before the list is scrolled under the
  // pointer.
  await row('第 3 项').hover()
  await scrollTo('end')
  await row('第 200 项').hover()
  await letGo(editor.page)
  await expect.poll(() => editor.rows.last().textContent()).toContain('迎新')
})
