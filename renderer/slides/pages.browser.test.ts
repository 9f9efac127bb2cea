/*
 * Draws slides in a real browser and measures where their lines and boxes end up. Each test hands
 * its words to `page.evaluate`, where `subject` draws them; the boxes, lines or texts it finds
 * come back as plain data and are checked here. All tests share one page, opened before the first
 * and closed after the last, so a drawing or a viewport size stays until something replaces it. A
 * test that needs another size sets it, and the usual 1024 by 768 has to be back before the next
 * one that counts on it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openWithModule } from '../../tests/support/real-page'

/**
 * Exists only inside the page. A function given to `page.evaluate` is sent there as text and sees
 * no variable of this file, so whatever it needs must be passed as its argument.
 */
declare const subject: typeof import('./draw-page.fixture')

let page: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openWithModule(new URL('./draw-page.fixture.tsx', import.meta.url)))
  await page.setViewportSize({ width: 1024, height: 768 })
})
afterAll(() => close())

/**
 * Their lengths differ widely, so lines that were centred one by one would begin at different
 * places.
 */
const LINES = [
  '本周三晚上七点半在副堂有祷告会，欢迎弟兄姊妹带着朋友来参加。',
  '爱筵',
  'Choir practice on Saturday at 3 pm on the second floor, for everybody who likes to sing.',
]

test.each([
  [
    'an announcement',
    { announcement: LINES.map((line, index) => `${index + 1}. ${line}`).join('\n') },
    '.slide-list-mark + span',
  ],
  ['the points of a sermon', { points: LINES }, '.sermon-point-item.visible'],
])('the list of %s stands in the middle, its lines below each other', async (_name, words, selector) => {
  await page.evaluate((words) => subject.drawPage(words), words)
  const lines = await page.evaluate((selector) => subject.findLines(selector), selector)
  expect(lines.length).toBeGreaterThan(1)
  // With no decimal places, `toBeCloseTo` allows less than half a pixel of difference.
  for (const { left } of lines) expect(left).toBeCloseTo(lines[0].left, 0)

  const marks = await page.evaluate(() => subject.findLines('.slide-list > *'))
  // The outer edges of the whole list. Their sum is twice its middle: from 100 to 924 gives 1024,
  // a difference of 0. A limit of 80 therefore lets the middle lie almost 40 px off.
  const [left, right] = [
    Math.min(...marks.map((line) => line.left)),
    Math.max(...marks.map((line) => line.right)),
  ]
  // Points still to come wait 20 px further left.
  expect(Math.abs(left + right - 1024)).toBeLessThan(80)
})

const LONG_CLAUSE = '犹大王约沙法与以色列王亚哈谢交好；亚哈谢行恶太甚。'
const ROW = ['请带圣经，', '请带诗歌本，', '请各位带圣经，', '请带圣经和诗歌本，']
  .map((text) => `<td>${text}</td>`)
  .join('')

test.each([
  ['a list', { announcement: `1. 此后\n2. ${LONG_CLAUSE}` }, '.slide-list-mark + span'],
  ['a point', { points: [LONG_CLAUSE] }, '.sermon-point-item'],
  ['a table', { table: `<table><tr>${ROW}</tr></table>` }, 'td'],
])('no line of %s begins with a comma', async (_name, words, selector) => {
  await page.evaluate((words) => subject.drawPage(words), words)
  const lines = await page.evaluate((selector) => subject.readLines(selector), selector)
  expect(lines.length).toBeGreaterThan(1)
  // Takes the first character of every line; a single comma, full stop or digit among them fails
  // the match.
  expect(lines.map(([letter]) => letter).join('')).toMatch(/^\p{L}+$/u)
})

test('beside wide margins, too, lines begin with words', async () => {
  const reading = '我将你的话藏在心里，免得我得罪你。\n耶和华啊，你是应当称颂的！求你将你的律例教训我！'
  // The widest margin leaves 1024 - 187 - 762 = 75 px for the text.
  for (const paddingRight of [200, 300, 400, 762]) {
    const draw = (words: { reading: string; title: string; paddingRight: number }) =>
      subject.drawPage(words, { paddingLeft: 187, paddingRight: words.paddingRight })
    await page.evaluate(draw, { reading, title: '', paddingRight })
    const lines = await page.evaluate(() => subject.readLines('p'))
    // Nothing may be lost or doubled, or the check of the line beginnings below would prove
    // little.
    expect(lines.join('')).toBe(reading.replace('\n', ''))
    // A line needs a letter at its start and a second one after it, so "你。" alone on a line would
    // be reported.
    expect(lines.filter((line) => !/^\p{L}.*\p{L}/u.test(line))).toEqual([])
  }
})

test('the last word of an English verse has company, and the name of its version is never torn', async () => {
  const reading =
    'Finally, my brethren, rejoice in the Lord. To write the same things to you, to me indeed is not grievous, but for you it is safe, my beloved brethren.'
  const title = '1 Corinthians 13:1-8 <span class="bible-version">King James Version</span>'
  await page.evaluate((words) => subject.drawPage(words), { reading, title })
  expect((await page.evaluate(() => subject.readLines('p'))).at(-1)).toContain(' brethren.')
  expect(await page.evaluate(() => subject.readLines('h1'))).toEqual([
    '1 Corinthians 13:1-8',
    'King James Version',
  ])
})

test('a thousand last words find company in no time', async () => {
  // The first word grows from "lamp" to "lampsss" and starts over, so the verses don't all break
  // at the same place.
  const verse = Array.from({ length: 1100 }, (_, line) => `lamp${'s'.repeat(line % 4)} shines light`).join(
    '\n',
  )
  await page.setViewportSize({ width: 150, height: 768 })
  const [ms, kept] = await page.evaluate(async (verse) => {
    const start = performance.now()
    await subject.drawPage({ verse }, { paddingLeft: 20, paddingRight: 20 })
    // Counts the no-break spaces: text with two of them splits into three parts, less one.
    return [performance.now() - start, document.body.textContent.split('\u00a0').length - 1]
  }, verse)
  // Goes back before the checks, so that a failing one doesn't leave the narrow page to the tests
  // after it.
  await page.setViewportSize({ width: 1024, height: 768 })
  // Shows that words were really joined; a page that skipped the work would be quick as well.
  expect(kept).toBeGreaterThan(500)
  expect(ms).toBeLessThan(3000)
})

test.each([1, 2])('a table tears no word, also %i times as wide', async (times) => {
  const rows = [
    ['光中', '暗中', '出路'],
    ['彼此相交', '孤立', '回到弟兄姊妹中间，重新开始聚会和祷告'],
  ]
  const drawRow = (cells: string[]) =>
    `<tr>${cells
      .map((cell) => `<td>${cell}</td>`)
      .join('')
      .repeat(times)}</tr>`
  const table = `<table>${rows.map(drawRow).join('')}</table>`
  await page.evaluate((table) => subject.drawPage({ table }), table)
  // A torn word would come back as two lines of one letter each, and "暗中" would be missing from
  // the list.
  expect(await page.evaluate(() => subject.readLines('td'))).toEqual(expect.arrayContaining(['暗中', '孤立']))
  const [box] = await page.evaluate(() => subject.findBoxes('table'))
  // The table has to end 64 px before the right edge of the page, with 1 px for rounding.
  expect(box.right).toBeLessThanOrEqual(1024 - 64 + 1)
})

/**
 * Shared by the tests below, which add a display mode and put their own position over this one.
 */
const countdown = {
  id: 'c',
  type: 'countdown',
  position: 'bottom-center',
  duration: 300,
  fontSize: 72,
} as const

test.each([
  ['a full page', Array.from({ length: 8 }, (_, index) => `第${index + 1}首诗歌的第一行`).join('\n')],
  ['a page with much more', Array.from({ length: 16 }, (_, index) => `第${index + 1}首诗歌`).join('\n')],
])(
  '%s makes room for a countdown, and stays where it is while that is far away',
  async (_name, announcement) => {
    const draw = (position: 'bottom-center' | 'bottom-right' | undefined) =>
      page.evaluate(
        async ({ announcement, widgets }) => {
          await subject.drawPage({ announcement }, {}, widgets as never)
          return { lines: subject.findBoxes('p'), widgets: subject.findBoxes('.widget-container') }
        },
        { announcement, widgets: position ? [{ ...countdown, displayMode: 'ms', position }] : [] },
      )
    const alone = await draw(undefined)
    const shared = await draw('bottom-center')
    // The last line may reach less than 12 px into the box of the countdown.
    expect(shared.lines.at(-1)?.bottom).toBeLessThan(shared.widgets[0].top + 12)
    // Making room must not push the first line out at the top.
    expect(shared.lines[0].top).toBeGreaterThan(0)
    // Compared exactly: a countdown in the corner may not move any line at all.
    expect((await draw('bottom-right')).lines).toEqual(alone.lines)
  },
)

test('a countdown in the middle makes nobody’s announcements unreadable', async () => {
  await page.setViewportSize({ width: 1920, height: 1080 })
  const measure = (widgets: object[]) =>
    page.evaluate(
      async ({ announcement, widgets }) => {
        await subject.drawPage({ announcement }, {}, widgets as never)
        // The height of the first number stands for the size of the letters.
        const [{ top, bottom }] = subject.findBoxes('.slide-list-mark')
        return bottom - top
      },
      {
        announcement: Array.from({ length: 10 }, (_, index) => `${index + 1}. 周三晚上祷告会`).join('\n'),
        widgets,
      },
    )
  const alone = await measure([])
  const shared = await measure([{ ...countdown, displayMode: 'ms', position: 'center' }])
  expect(shared).toBeGreaterThan(alone / 2)
})

test('a list beside a countdown stays where it is when another font has come', async () => {
  // The test before this one leaves the page at 1920 by 1080.
  await page.setViewportSize({ width: 1024, height: 768 })
  const lines = [
    '周三晚上七点半在副堂祷告会，请带圣经',
    '新朋友欢迎会在接待处',
    '主日学老师',
    '青年团契周六下午在小礼堂排练诗歌，欢迎弟兄姊妹一同参加服事',
    '爱宴',
  ]
  const [first, ...later] = await page.evaluate(
    async ({ announcement, widgets }) => {
      await subject.drawPage({ announcement }, {}, widgets as never)
      const places = [subject.findBoxes('p')]
      // Only the event is sent and no font arrives, so the lines have no reason to move. Several
      // rounds also catch a page that shifts a little further each time or swings between two
      // layouts.
      for (let font = 0; font < 3; font++) {
        document.fonts.dispatchEvent(new Event('loadingdone'))
        places.push(subject.findBoxes('p'))
      }
      return places
    },
    {
      announcement: Array.from({ length: 9 }, (_, index) => `${index + 1}. ${lines[index % 5]}`).join('\n'),
      widgets: [{ ...countdown, displayMode: 'ms', position: 'top-right' }],
    },
  )
  for (const places of later) expect(places).toEqual(first)
})

test('copied text is what was typed', async () => {
  const text = LINES.map((line, index) => `${index + 1}. ${line}`).join('\n')
  await page.evaluate((announcement) => subject.drawPage({ announcement }), text)
  // Without break marks in the page, the comparison below would not show that copying leaves them
  // out.
  expect(await page.locator('wbr').count()).toBeGreaterThan(0)
  // Line breaks that follow each other count as one, since copied paragraphs may have empty lines
  // between them.
  expect((await page.evaluate(() => subject.copyPage())).replace(/\n+/g, '\n').trim()).toBe(text)
})
