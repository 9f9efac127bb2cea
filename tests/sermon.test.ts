/*
 * Follows a sermon from the first heading to the hall's output, and then checks that two sermons
 * edited in turn keep their texts apart. The app starts with a program file that holds two short
 * sermons; the first test writes a third one and leaves those two untouched for the second. What
 * has been kept is read from the working copy in the editor's page, not from the sermon window, so
 * it also answers after that window has closed or crashed.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Slide } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { EditorPage } from './support/editor-page'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import { OutputPage } from './support/output-page'
import { writeProgram } from './support/sample-program'
import { Selvane, until } from './support/selvane'
import { SermonPage } from './support/sermon-page'

/** One red point. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
)

let folder: string
let app: Selvane
let editor: EditorPage

/**
 * Both sermons begin with the same body “零”, so that whatever is typed later shows in which of
 * them it landed.
 */
const sermon = (title: string): Slide => ({
  type: 'sermon',
  id: title,
  title,
  manuscript: `---\ntitle: ${title}\n---\n\n零`,
  projectionSlides: [],
  currentProjectionIndex: 0,
})

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-sermon-'))
  const file = await writeProgram(join(folder, '主日.qz'), {
    program: [sermon('早堂'), sermon('晚堂')],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })
  app = await Selvane.startSignedIn({ args: [file] })
  editor = await EditorPage.of(app)
})
// The app goes before the folder, because the program file it has open lies there.
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/** The manuscripts of the running order, each by its title, as they would outlive a crash. */
const manuscripts = () =>
  editor.page.evaluate(async () => {
    // This runs in the editor's page, where the working copy is a global. Without a copy the
    // result is an empty object, and the polls go on asking.
    const copy = await workingCopy.recover()
    const items = copy?.document.program.flatMap((slide) => (slide.type === 'sermon' ? [slide] : [])) ?? []
    // The front matter is cut off at its closing line: “---”, the title, “---”, an empty line and
    // “零一” give “零一”. A body with such a line of its own would be cut there, too.
    return Object.fromEntries(items.map(({ title, manuscript }) => [title, manuscript.split('---\n\n')[1]]))
  })

test('what a preacher writes becomes pages for the wall, and saves itself', async () => {
  await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
  await editor.page.getByRole('button', { name: '写讲章' }).click()
  const writer = await SermonPage.of(app)
  await writer.beginsWith('空白讲章')
  await writer.page.getByLabel('讲章标题').fill('在光中行走')
  await writer.writes('# 神就是光', '上个月停电。', '/要点')
  await writer.page.keyboard.press('Enter')
  // The first empty line ends the list, so that the command for Scripture starts on a line outside
  // it.
  await writer.continues('光显出真相', '光引我们相交', '', '/经文')
  await writer.page.keyboard.press('Enter')
  await writer.continues('约翰福音 3:16', '', '')
  // The space and the brackets in the name are characters that a Markdown link can stumble over.
  const lamp = join(folder, '灯 (1).png')
  await writeFile(lamp, PICTURE)
  // As Windows copies a path.
  await writer.insertsPicture(`"${lamp}"`)

  await writer.page.keyboard.press('ControlOrMeta+s')
  await writer.answersWhere('只放在流程单里')
  await hearNotice(writer.page, '讲章已保存到流程单')

  await writer.page.getByRole('tab', { name: '投影' }).click()
  // The two points share one card, though the hall shows them one after the other. The plain
  // sentence “上个月停电。” has no card.
  await expect
    .poll(() => writer.pages.allTextContents())
    .toEqual([
      expect.stringContaining('在光中行走'),
      expect.stringContaining('神就是光'),
      expect.stringContaining('光显出真相'),
      expect.stringContaining('约翰福音 3:16'),
      expect.stringContaining('图片'),
    ])
  await writer.pages.nth(1).hover()
  await writer.pages.nth(1).getByRole('button', { name: '隐藏此投影页' }).click()
  await writer.isSaved()

  const operator = await Operator.sitsDownAt(app)
  await editor.addsOutput('主堂')
  await operator.opensOutput('主堂', 'Hall')
  await operator.choosesItem('在光中行走')
  const hall = new OutputPage(
    await until('the hall’s screen', () => app.pages.find((page) => page.url().includes('profileId='))),
  )
  await hall.shows({ text: expect.stringContaining('在光中行走') })
  // The heading is hidden and passed over, so three steps lead from the title to the list without
  // points, to the first point and to the second.
  await operator.press('ArrowRight', 'ArrowRight', 'ArrowRight')
  await hall.shows({ text: expect.stringContaining('光引我们相交') })
  await operator.press('ArrowRight')
  // The card shows only the reference that was typed; the hall shows the verse itself.
  await hall.shows({ text: expect.stringContaining('神爱世人') })
  await operator.press('ArrowRight')
  await hall.shows({ page: '灯 (1).png' })

  // The settings reach the platform from here, too, but whoever signs out does so in the editor.
  await writer.page.getByRole('tab', { name: 'AI' }).click()
  await writer.page.getByRole('button', { name: '前往设置' }).click()
  await writer.page.getByRole('tab', { name: '账号' }).click()
  // Counting does not wait, so the account page must be there before the missing button proves
  // anything.
  await writer.page.getByRole('dialog').getByText('上限 20 个').waitFor()
  expect(await writer.page.getByRole('button', { name: '退出登录' }).count()).toBe(0)
  await writer.page.getByRole('dialog').getByRole('button', { name: '关闭' }).last().click()
  // It gives the focus back when it has gone.
  await writer.page.getByRole('dialog').waitFor({ state: 'hidden' })

  // The last letters count, too.
  await writer.text.press('ControlOrMeta+End')
  await writer.continues('', '', '阿们')
  // The window closes right after the last key, with no wait for a save, so closing itself has to
  // bring these letters into the running order.
  await writer.closes()
  await expect.poll(manuscripts).toMatchObject({ 在光中行走: expect.stringMatching(/阿们$/) })
})

test('each text stays in its own item, also when its page is lost in the midst of a word', async () => {
  const operator = await Operator.sitsDownAt(app)
  // An item must be open before the loop, because each turn begins by finishing the one before it.
  await operator.startsEditing('晚堂')
  const writer = await SermonPage.of(app)
  for (const [title, text] of [
    ['早堂', '一'],
    ['晚堂', '二'],
    ['早堂', '三'],
    ['晚堂', '四'],
  ]) {
    await editor.page.getByRole('button', { name: '完成修改' }).click()
    await operator.startsEditing(title)
    // The same window takes up the next item. Typing before its title has changed could put the
    // letters into the item that was just left.
    await expect.poll(() => writer.page.getByLabel('讲章标题').inputValue()).toBe(title)
    await writer.continues(text)
  }
  // Each item got two of the four texts behind its “零”: 一 and 三 went to the first, 二 and 四 to the
  // second.
  await expect.poll(manuscripts).toMatchObject({ 早堂: '零一三', 晚堂: '零二四' })
  await writer.continues('五')
  await writer.isSaved()
  await writer.continues('六')
  await writer.crashes()
  // Only “五” was known to be saved before the crash. “六” may or may not have made it, so the check
  // asks for the part up to “五”.
  await expect.poll(manuscripts).toMatchObject({ 晚堂: expect.stringContaining('零二四五') })
})
