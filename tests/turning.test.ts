/*
 * Turns pages in one running program through keys, clicks and a phone's socket, and compares the
 * text on the wall and the item chosen in the editor with what each state calls for. The tests
 * share the program, the operator, the hall and the phone, and run in order: the hall's window is
 * opened inside the first group and stays open for those after it. Every way to turn is a function
 * that reads these variables only when it is called, so a test may replace the operator or the
 * hall after a window has gone.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import type { Slide } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { EditorPage } from './support/editor-page'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { useFreePort } from './support/phone'
import { HALL, SAMPLE_OUTPUTS, writeProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

/** Who turns the page, and what the wall shows then: by everybody who can, in every state. */

let folder: string
let app: Selvane
let editor: EditorPage
let operator: Operator
let hall: OutputPage
let phone: WebSocket

/**
 * Title and section together make every page's text unique, as in 晨歌第二节, so the text alone tells
 * which item and which page is on the wall.
 */
const song = (title: string): Slide => ({
  ...{ type: 'lyrics', id: title, title, currentSection: 0 },
  sections: ['第一节', '第二节', '第三节'].map((line) => `${title}${line}`),
})
/**
 * The unfilled item stands between two songs on purpose: a turn past 晨歌第三节 has to land on 夜歌第一节.
 * That leaves nine pages to show, three in each song.
 */
const PROGRAM: Slide[] = [
  song('晨歌'),
  { ...song('待定'), sections: [], placeholder: true } as Slide,
  song('夜歌'),
  song('终曲'),
]

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-turning-'))
  const document = {
    ...{ program: PROGRAM, defaultStyle: DEFAULT_STYLE, profiles: SAMPLE_OUTPUTS },
    displayAssignments: {},
  }
  const file = await writeProgram(join(folder, '翻页.qz'), document)
  app = await Selvane.startSignedIn({ args: [file] })
  editor = await EditorPage.of(app)
  operator = await Operator.sitsDownAt(app)
  await useFreePort(operator.editor)
  await operator.press('Control+Shift+Q')
  const panel = operator.editor.getByRole('dialog', { name: '网页同步' })
  await panel.getByRole('button', { name: '启动同步服务' }).click()
  const address = await panel.getByLabel('访问地址').inputValue()
  await operator.press('Escape')
  // A bare socket is enough for a phone here. Replacing the first "http" also turns an "https"
  // address into "wss".
  phone = new WebSocket(address.replace('http', 'ws'))
  // A message sent before the socket is open would throw, so no test may begin earlier.
  await new Promise((resolve) => phone.once('open', resolve))
})
afterAll(async () => {
  // The question marks let the cleanup go on to the folder when the setup failed before the phone
  // or the program was there.
  phone?.close()
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

type Turners = Readonly<Record<string, () => Promise<unknown>>>

/**
 * These turns start from the item that the operator has chosen: with 夜歌 chosen while 晨歌第一节 is on
 * the wall, they show 夜歌第一节.
 */
const OPERATOR: Turners = {
  'an arrow key': () => operator.press('ArrowDown'),
  'an arrow key at the screen': () => hall.page.keyboard.press('ArrowDown'),
  'the space bar at the screen': () => hall.page.keyboard.press('Space'),
}
/**
 * These go on from what the wall shows, whatever the operator is looking at: in the same case they
 * show 晨歌第二节 and leave 夜歌 chosen. PageDown belongs here even when it is pressed in the editor's
 * window, since remote controls send it.
 */
const AUDIENCE: Turners = {
  'a remote control': () => operator.press('PageDown'),
  'a remote control at the screen': () => hall.page.keyboard.press('PageDown'),
  'a tap on the screen': () => hall.page.click('body'),
  'a phone': async () => phone.send(JSON.stringify({ type: 'control', action: 'next' })),
}

const chosen = () => operator.currentItem.locator('span[title]').textContent()
/**
 * The number and Enter put that page of the chosen item on the wall. Waiting for the text keeps a
 * late first page from being taken for the result of the turn that follows.
 */
const begin = async () => {
  await operator.choosesItem('晨歌')
  await operator.press('1', 'Enter')
  await hall.shows({ text: '晨歌第一节' })
}
/**
 * Only chooses the item in the editor; the wall keeps its page.
 */
const look = (title: string) => operator.item(title).click()

/** What is done before the press; then what the wall shows and which item is chosen, for the operator's keys and the others'. */
const TABLE: readonly [string, () => Promise<unknown>, [string, string], [string, string]][] = [
  ['the item on the wall', begin, ['晨歌第二节', '晨歌'], ['晨歌第二节', '晨歌']],
  ['another item', () => begin().then(() => look('夜歌')), ['夜歌第一节', '夜歌'], ['晨歌第二节', '夜歌']],
  [
    'a place that isn’t filled',
    () => begin().then(() => look('待定')),
    ['夜歌第一节', '夜歌'],
    ['晨歌第二节', '待定'],
  ],
  [
    'the last page before such a place',
    () => begin().then(() => operator.press('3', 'Enter')),
    ['夜歌第一节', '夜歌'],
    ['夜歌第一节', '夜歌'],
  ],
  [
    'the item of a black wall',
    () => begin().then(() => operator.press('F7')),
    ['晨歌第二节', '晨歌'],
    ['晨歌第二节', '晨歌'],
  ],
  [
    'another item while the wall is black',
    () =>
      begin().then(async () => {
        await operator.press('F7')
        await look('夜歌')
      }),
    ['夜歌第一节', '夜歌'],
    ['夜歌第一节', '夜歌'],
  ],
  [
    'an item that is being corrected',
    () =>
      begin().then(async () => {
        await operator.startsEditing('终曲')
        await editor.page.getByLabel('歌词内容').fill('半句')
        // The click beside the text and the blur take the focus out of the field. Otherwise the
        // arrow key would move the cursor in the half-written words.
        await operator.editor.getByRole('article', { name: '预览' }).click({ position: { x: 5, y: 5 } })
        await editor.page.evaluate(() => (document.activeElement as HTMLElement).blur())
      }),
    ['晨歌第二节', '晨歌'],
    ['晨歌第二节', '晨歌'],
  ],
]

describe('while a page is on the wall', () => {
  // Runs after the setup of the whole file, which has to provide the operator first.
  beforeAll(async () => {
    await operator.opensOutput('主堂', 'Hall')
    hall = await operator.output(HALL)
  })

  // One row makes seven rounds: the operator's three ways are held against the third column, the
  // other four against the last. The name of the way is the message of a failed check, as all
  // rounds share one test.
  test.each(TABLE)('with %s', async (_state, prepare, byOperator, byAudience) => {
    for (const [turners, expected] of [
      [OPERATOR, byOperator],
      [AUDIENCE, byAudience],
    ] as const) {
      for (const [who, turn] of Object.entries(turners)) {
        // Whatever was shown before, it begins with its first page.
        await operator.choosesItem('夜歌')
        await operator.press('1', 'Enter')
        await prepare()
        await turn()
        await expect.poll(async () => (await hall.read())?.text, { message: who }).toBe(expected[0])
        // The item under correction is still open after the turn, and is left before the chosen
        // title is read.
        if (await operator.isEditing()) await operator.press('Escape')
        expect(await chosen(), who).toBe(expected[1])
      }
    }
  })
})

test('a cheap presenter at the screen leads through the whole service and back, one page at a press', async () => {
  await begin()
  const { keyboard } = hall.page
  const presses = {
    ArrowRight: ['晨歌第二节', '晨歌第三节', '夜歌第一节'],
    ArrowLeft: ['晨歌第三节', '晨歌第二节'],
  }
  for (const [key, pages] of Object.entries(presses)) {
    // The second and third press without a release arrive as repeats, and must not turn any
    // further.
    for (const text of pages) {
      // Held down, a key repeats itself until it is let go.
      for (const _ of [1, 2, 3]) await keyboard.down(key)
      // Without the release the next round's first press would count as a repeat too.
      await keyboard.up(key)
      await hall.shows({ text })
    }
  }
  // In the editor's window the same keys stay inside the song.
  await operator.press('Space', 'ArrowRight', 'ArrowRight')
  // The way back ended at 晨歌第二节. Three presses bring the wall to the song's last page and no
  // further, though at the screen ArrowRight went on to 夜歌.
  expect((await hall.settled()).text).toBe('晨歌第三节')
})

/**
 * Ten pages: 待定 now has two of its own, and 夜歌 has two new ones in place of its three.
 */
const SECOND_TIME = [
  ...['晨歌第一节', '晨歌第二节', '晨歌第三节'],
  ...['天还未亮 我来到你面前', '求你使我清晨得听慈爱'],
  ...['群山围绕 你的百姓', '从今时直到永远'],
  ...['终曲第一节', '终曲第二节', '终曲第三节'],
]

test('after a rehearsal the service begins with first pages, also of what is new in it', async () => {
  await begin()
  // Eight steps lead from the first of the nine pages to the last, so the rehearsal leaves every
  // song at its third page.
  for (let page = 0; page < 8; page++) await operator.press('PageDown')
  await hall.shows({ text: '终曲第三节' })
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('button', { name: '主堂: 关闭' }).click()
  await operator.closesOutputPanel()
  // The empty line between the two texts makes them two sections, and so two pages.
  await editor.fills('待定', { 歌词内容: SECOND_TIME.slice(3, 5).join('\n\n') })
  await editor.fills('夜歌', { 歌词内容: SECOND_TIME.slice(5, 7).join('\n\n') })
  await look('晨歌')
  await operator.opensOutput('主堂', 'Hall')
  hall = await operator.output(HALL, hall)
  await operator.currentItem.filter({ hasText: '投影中' }).waitFor()
  for (const [page, text] of SECOND_TIME.entries()) {
    if (page > 0) await operator.press('PageDown')
    await hall.shows({ text })
  }

  // Beginning anew leaves the last page on the wall; only the next turn, whoever makes it, brings
  // the first. Each round then puts 终曲第三节 back for the one after it.
  for (const turn of Object.values({ ...OPERATOR, ...AUDIENCE })) {
    await operator.beginsAnew()
    await hall.shows({ text: '终曲第三节' })
    await turn()
    await hall.shows({ text: '晨歌第一节' })
    await operator.choosesItem('终曲')
    await operator.press('3', 'Enter')
  }
})

/** Pressed by hand right before something unforeseen: the hall is at the second page, and the operator looks further. */
const isAtSecondPage = async () => {
  await begin()
  await operator.press('ArrowDown')
  await hall.shows({ text: '晨歌第二节' })
  await look('终曲')
}

test('after the editor’s page has died the hall is where it was, and the next key turns from there', async () => {
  await isAtSecondPage()
  // Sections count from zero, so 1 is the second page. The page may die only once the working copy
  // holds this, or an older place would come back.
  await expect
    .poll(() => editor.page.evaluate(async () => (await workingCopy.recover())?.hall?.slide))
    .toMatchObject({ title: '晨歌', currentSection: 1 })
  await app.losesEditorPage()
  editor = await EditorPage.of(app)
  operator = await Operator.sitsDownAt(app)
  hall = await operator.output(HALL)
  // The operator had gone on to 终曲, but this key follows the wall, from the second page of 晨歌 to
  // the third.
  await operator.press('PageDown')
  await hall.shows({ text: '晨歌第三节' })
})

test('a programme for later reaches the wall by F6 alone', async () => {
  await begin()
  await editor.press('ControlOrMeta+n')
  await editor.startsFromTemplate('主日崇拜')
  for (const turn of Object.values({ ...OPERATOR, ...AUDIENCE })) await turn()
  for (const key of ['End', 'Home', 'F6']) await operator.press(key)
  // A turn that must not happen gives nothing to wait for, so a wrong one gets time to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect((await hall.settled()).text).toBe('晨歌第一节')
  await editor.fills('公告事项', { 公告内容: '欢迎' })
  await operator.press('ArrowDown', 'ArrowUp')
  await look('公告事项')
  expect((await hall.settled()).text).toBe('晨歌第一节')
  // The same key changed nothing before 公告事项 was filled and chosen.
  await operator.press('F6')
  await hall.shows({ text: '公告事项\n欢迎' })
})

test('F5 shows the service from its first pages, though the order was looked through while phones could come', async () => {
  phone.close()
  await editor.opens(join(folder, '翻页.qz'))
  await hall.shows({ text: '晨歌第一节' })
  await operator.press('F5')
  // More presses than the nine pages need, so that the songs are no longer at their first pages
  // when F5 comes again.
  for (let page = 0; page < 10; page++) await operator.press('ArrowDown')
  await look('晨歌')
  await operator.press('F5')
  const screen = await operator.output()
  const pages = ['晨歌', '夜歌', '终曲'].flatMap((title) =>
    ['一', '二', '三'].map((part) => `${title}第${part}节`),
  )
  for (const [index, text] of pages.entries()) {
    if (index > 0) await operator.press('PageDown')
    await screen.shows({ text })
  }
})
