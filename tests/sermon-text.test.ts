/*
 * Types into the sermon window of one running app and compares the text, the title and the list of
 * projection pages with what should be left. The setup signs in, opens the sermon tab of the
 * editor and begins from the blank template; the tests then share that one window in the order
 * they stand. What an earlier test leaves behind, such as the title or the open tab, is where the
 * next one starts. Most expectations poll, since the window follows the keys with a delay.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dropFiles } from './support/drop-files'
import { EditorPage } from './support/editor-page'
import { hearNotice } from './support/notices'
import { Selvane } from './support/selvane'
import { SermonPage } from './support/sermon-page'

/** What a preacher types, takes back and puts elsewhere. */
let app: Selvane
let writer: SermonPage

beforeAll(async () => {
  app = await Selvane.startSignedIn()
  const editor = await EditorPage.of(app)
  await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
  await editor.page.getByRole('button', { name: '写讲章' }).click()
  writer = await SermonPage.of(app)
  await writer.beginsWith('空白讲章')
})
afterAll(() => app?.dispose())

const title = () => writer.page.getByLabel('讲章标题').inputValue()
const text = () => writer.text.innerText()
/** Each as it says itself; those that are hidden in brackets. */
const pages = () =>
  writer.pages.evaluateAll((cards) =>
    cards.map((card) => {
      const words = card.querySelector('button')?.textContent
      return card.hasAttribute('data-hidden') ? `(${words})` : words
    }),
  )

test('the first words stand in the text, also after Enter in the title', async () => {
  await writer.continues('# 光')
  await expect.poll(text).toMatch(/^讲章正文\s+光\s/)
  await writer.page.getByLabel('讲章标题').click()
  await writer.composes('guang', '光')
  await writer.page.keyboard.press('Enter')
  await writer.continues('照在黑暗里')
  await expect.poll(text).toMatch(/^讲章正文\s+光照在黑暗里\s/)
  expect(await title()).toBe('光')
  // Empties the title again, because a title gets a page of its own and the exact page lists
  // further down have none.
  await writer.page.getByLabel('讲章标题').fill('')
})

test('a picture that is dropped says how pictures get in', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-picture-'))
  await writeFile(join(folder, '灯.png'), '')
  const before = await text()
  await dropFiles(writer.text, [join(folder, '灯.png')])
  await hearNotice(writer.page, '请输入“/图片”')
  expect(await text()).toBe(before)
  await rm(folder, { recursive: true })
})

test('dates, fractions and alternatives stay as they are typed', async () => {
  // A slash inside a word, in a date or before a word that names no command stays as text. Only
  // “/经文” is taken as a command by Enter: it disappears, and “约 3:16” is typed in its place.
  await writer.writes('今天和/或', '2027/3/1', '早堂 /或', '/经文')
  await writer.page.keyboard.press('Enter')
  await writer.continues('约 3:16')
  await expect.poll(text).toMatch(/^今天和\/或\s+2027\/3\/1\s+早堂 \/或\s+约 3:16\s*$/)
})

test('whoever hides all but the text goes on writing, and when the rest comes back', async () => {
  await writer.writes('起初')
  await writer.page.getByRole('button', { name: '专注模式' }).click()
  await writer.continues('神创造')
  await writer.page.keyboard.press('Escape')
  await writer.page.getByRole('button', { name: '专注模式' }).waitFor()
  await writer.continues('天地')
  // The three pieces join without a gap, so the cursor kept its place both on entering and on
  // leaving the mode.
  await expect.poll(text).toMatch(/^起初神创造天地\s*$/)
})

test('a page that was hidden is still hidden when its text comes back', async () => {
  await writer.page.getByRole('tab', { name: '投影' }).click()
  await writer.writes('# 一', '# 二', '# 三')
  await expect.poll(pages).toEqual(['一', '二', '三'])
  await writer.pages.nth(1).hover()
  await writer.pages.nth(1).getByRole('button', { name: '隐藏此投影页' }).click()
  const before = ['一', '(二)', '三']
  await expect.poll(pages).toEqual(before)
  // What is typed without a pause is one step for the undo.
  await writer.isSaved()

  // In one go: on a slow machine letters typed one by one become several steps.
  await writer.text.press('ControlOrMeta+a')
  await writer.page.keyboard.insertText('全没了')
  await expect.poll(pages).toEqual([])
  await writer.isSaved()
  await writer.text.press('ControlOrMeta+z')
  await expect.poll(pages).toEqual(before)

  // From its line to the end of the text, and put in again at the beginning.
  await writer.text.press('ControlOrMeta+Home')
  // The cursor goes to the start of “# 二”, so the cut takes 二 and 三 and leaves 一. After the paste
  // 二 must be in brackets again, although its line was gone from the text for a while.
  await writer.page.keyboard.press('ArrowDown')
  await writer.page.keyboard.press('Home')
  await writer.page.keyboard.press('ControlOrMeta+Shift+End')
  await writer.page.keyboard.press('ControlOrMeta+x')
  await expect.poll(pages).toEqual(['一'])
  await writer.page.keyboard.press('ControlOrMeta+v')
  await expect.poll(pages).toEqual(before)
})

test('a file opened by mistake is taken back whole', async () => {
  await writer.page.getByLabel('讲章标题').fill('在光中行走')
  const before = await text()
  // The title in the front matter goes to the title field and the rest to the text.
  const other = await app.writeFile('旧讲章.md', '---\ntitle: 旧讲章\n---\n\n去年的话')
  await app.answerDialogs({ filePaths: [other] })
  await writer.opensFile()
  await expect.poll(title).toBe('旧讲章')
  await expect.poll(text).toBe('去年的话')
  await writer.page.getByTitle(other).waitFor()
  await writer.text.press('ControlOrMeta+z')
  await expect.poll(title).toBe('在光中行走')
  await expect.poll(text).toBe(before)
  // One undo takes back three things: the title, the text and the link to the file, whose path no
  // longer shows.
  await expect.poll(() => writer.page.getByTitle(other).count()).toBe(0)
})
