/*
 * Fills in the editor's forms, leaves them in several ways and checks that the typed words come
 * back: after a change of tab, a save, another programme and a killed process. Two programme files
 * in a temporary folder are enough for this. The tests share app and editor and build on each
 * other, as items and drafts made in one are looked for in a later one. Fields are mostly polled,
 * since a form may fill a moment after the click that opens it.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { EditorPage } from './support/editor-page'
import { chooseFromMenu } from './support/menu'
import { writeProgram } from './support/sample-program'
import { Selvane } from './support/selvane'
import { SongLibrary } from './support/song-library'

let folder: string
let app: Selvane
let editor: EditorPage

const at = (name: string) => join(folder, name)
/**
 * Both files hold the same text under different titles. The first test expects that text when it
 * opens the item.
 */
const write = (name: string, title: string) =>
  writeProgram(at(name), {
    program: [{ type: 'announcement', id: 'notice', title, content: '主日早上九点' }],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-forms-'))
  await Promise.all([write('主日.qz', '早堂'), write('周三.qz', '祷告会')])
  // The user data lie in the test folder, so afterAll removes them along with it.
  app = await Selvane.startSignedIn({ userData: at('user-data'), args: [at('主日.qz')] })
  editor = await EditorPage.of(app)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

const field = (label: string) => editor.page.getByLabel(label, { exact: true })
const tab = (name: string) => editor.page.getByRole('tab', { name, exact: true }).click()
/**
 * hasText finds parts of a text as well, so the title has to occur in a single row.
 */
const opensItem = (title: string) => editor.rows.filter({ hasText: title }).dblclick()
/**
 * The first press takes the rows away and the second brings them back. Waiting in between keeps
 * the two apart. It needs a programme with at least one item.
 */
const looksAtCloud = async () => {
  await editor.press('Alt+3')
  await editor.rows.first().waitFor({ state: 'detached' })
  await editor.press('Alt+3')
  await editor.rows.first().waitFor()
}

test('what is typed stays in its form, whatever one looks at meanwhile', async () => {
  await tab('公告')
  await field('公告标题').fill('野餐')
  await field('公告内容').fill('请带一道菜')
  await tab('诗歌')
  await tab('公告')
  await looksAtCloud()
  await expect.poll(() => field('公告内容').inputValue()).toBe('请带一道菜')

  // The service goes on meanwhile; another press would belong to the screens.
  await editor.press('Escape')
  // The item takes over the form in which the new notice is still unfinished; that draft has to
  // come back once the change is done.
  await opensItem('早堂')
  await expect.poll(() => field('公告内容').inputValue()).toBe('主日早上九点')
  await field('公告内容').fill('改到九点半')
  await looksAtCloud()
  await editor.page.getByRole('button', { name: '完成修改' }).click()
  await expect.poll(() => field('公告标题').inputValue()).toBe('野餐')
  await editor.page.getByRole('button', { name: '添加到流程单' }).click()
  await expect.poll(() => editor.titles()).toEqual(['早堂', '野餐'])
  await opensItem('早堂')
  await expect.poll(() => field('公告内容').inputValue()).toBe('改到九点半')
})

test('saving takes the words of the open form along, and leaves it open', async () => {
  // The space at the end is there on purpose: the open form keeps it after saving, while the text
  // read back from the file below has lost it.
  await field('公告内容').fill('改到十点 ')
  await editor.press('ControlOrMeta+s')
  await editor.hears('保存成功')
  await expect.poll(() => editor.hasUnsavedChanges()).toBe(false)
  expect(await field('公告内容').inputValue()).toBe('改到十点 ')

  // Leaving for another programme and coming back shows what the file holds, not what the window
  // remembers.
  await editor.opens(at('周三.qz'))
  await expect.poll(() => editor.titles()).toEqual(['祷告会'])
  await editor.choosesInFileMenu('最近打开的文件', '主日.qz')
  await expect.poll(() => editor.titles()).toEqual(['早堂', '野餐'])
  await opensItem('早堂')
  await expect.poll(() => field('公告内容').inputValue()).toBe('改到十点')
  await editor.page
    .getByRole('button', { name: /取\s?消/ })
    .first()
    .click()
})

test('a programme that has to make room unsaved is offered back, with the words in its forms', async () => {
  // Two things are now at stake: a changed title in the programme and a draft that belongs to no
  // item yet.
  await editor.renames('早堂', '早堂（新）')
  await tab('公告')
  await field('公告标题').fill('洗礼')
  await editor.pressForFile('ControlOrMeta+n')
  await editor.hears(/“主日\.qz”有未保存的修改/)
  await editor.page.getByText('流程单为空').waitFor()
  await expect.poll(() => field('公告标题').inputValue()).toBe('')
  await editor.page.getByRole('button', { name: /^恢\s?复$/ }).click()
  await expect.poll(() => editor.titles()).toEqual(['早堂（新）', '野餐'])
  await expect.poll(() => field('公告标题').inputValue()).toBe('洗礼')

  await editor.opens(at('周三.qz'))
  await expect.poll(() => editor.titles()).toEqual(['祷告会'])
  // This time the unsaved state is fetched from the list of recent files, where it has an entry of
  // its own.
  await editor.choosesInFileMenu('最近打开的文件')
  await chooseFromMenu(editor.page, '主日.qz（未保存）')
  await expect
    .poll(() => editor.state())
    .toEqual({ titles: ['早堂（新）', '野餐'], file: '主日.qz', hasUnsavedChanges: true })
})

test('marks that are taken out, and a song from the library, can be taken back like typed words', async () => {
  await tab('诗歌')
  await field('歌曲名称').fill('清晨')
  await field('歌词内容').fill('清晨，我来到你面前。\n\n求你使我听见！')
  await editor.page.getByRole('button', { name: '去标点' }).click()
  // The comma inside the line turns into a space, the marks at the line ends vanish, and the empty
  // line between the sections stays.
  await expect.poll(() => field('歌词内容').inputValue()).toBe('清晨 我来到你面前\n\n求你使我听见')
  const titles = await editor.titles()
  await editor.page.keyboard.press('ControlOrMeta+z')
  await expect.poll(() => field('歌词内容').inputValue()).toBe('清晨，我来到你面前。\n\n求你使我听见！')

  const library = await SongLibrary.of(app)
  await library.opens()
  await library.searches('奇异恩典')
  await library.dialog.getByRole('listitem').first().getByRole('button').click()
  await library.takesSong()
  await expect.poll(() => field('歌词内容').inputValue()).not.toContain('求你使我听见')
  // The song has filled both fields, and each takes back its own part.
  for (const label of ['歌词内容', '歌曲名称']) await field(label).press('ControlOrMeta+z')
  await expect.poll(() => field('歌词内容').inputValue()).toBe('清晨，我来到你面前。\n\n求你使我听见！')
  await expect.poll(() => field('歌曲名称').inputValue()).toBe('清晨')
  // The undo was meant for the fields, so the programme's items have to be the same as before.
  expect(await editor.titles()).toEqual(titles)
  await editor.page.getByRole('button', { name: '添加到流程单' }).click()
})

test('an edit that was left earlier takes back nothing that was corrected meanwhile', async () => {
  await opensItem('清晨')
  // Changes the second section and is then left without being finished.
  await field('歌词内容').fill('清晨，我来到你面前。\n\n求你使我听见你的声音！')
  await editor.press('Escape')
  const card = editor.page.getByRole('article', { name: '预览' }).getByRole('button', { name: /清晨，/ })
  const dialog = editor.page.getByRole('dialog', { name: '编辑第 1 段内容' })
  const opensSection = async () => {
    // The pointer goes to the card before the button for its actions is pressed.
    await card.hover()
    await editor.page
      .getByRole('article', { name: '预览' })
      .getByRole('button', { name: '操作' })
      .first()
      .click()
    await chooseFromMenu(editor.page, '编辑内容')
    await dialog.waitFor()
  }
  await opensSection()
  await dialog.getByRole('textbox').fill('清晨，我来到主面前。')

  // It belongs to this programme, and waits for it.
  await editor.pressForFile('ControlOrMeta+n')
  await dialog.waitFor({ state: 'hidden' })
  await editor.page.getByRole('button', { name: /^恢\s?复$/ }).click()
  await dialog.waitFor()
  expect(await dialog.getByRole('textbox').inputValue()).toBe('清晨，我来到主面前。')
  await dialog.getByRole('button', { name: /保\s?存/ }).click()
  await dialog.waitFor({ state: 'hidden' })

  // Two edits meet here: the first section has the correction from the dialog, the second keeps
  // the words of the form that was left earlier.
  await opensItem('清晨')
  await expect
    .poll(() => field('歌词内容').inputValue())
    .toBe('清晨，我来到主面前。\n\n求你使我听见你的声音！')
  await editor.page.getByRole('button', { name: '完成修改' }).click()
  // Takes the song out again, so the next test finds the notices alone.
  await editor.deletes('清晨')
})

test('words in forms survive a power cut', async () => {
  await opensItem('野餐')
  await field('公告内容').fill('下雨就在副堂')
  // The words have to be stored before the process is killed, or there would be nothing to bring
  // back.
  await expect.poll(() => app.unsavedWork()).toContain('下雨就在副堂')
  await app.isKilled()
  // The new process takes the place of the old one in app, so afterAll ends the right one.
  app = await app.restart()
  editor = await EditorPage.of(app)
  await editor.page.getByRole('button', { name: /^恢\s?复$/ }).click()
  await expect.poll(() => field('公告内容').inputValue()).toBe('下雨就在副堂')
  await editor.page.getByRole('button', { name: '完成修改' }).click()
  // The draft from the test about making room is still there behind the finished edit, so it has
  // outlived the kill as well.
  await expect.poll(() => field('公告标题').inputValue()).toBe('洗礼')
})
