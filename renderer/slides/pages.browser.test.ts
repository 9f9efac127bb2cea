import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openWithModule } from '../../tests/support/real-page'

declare const subject: typeof import('./draw-page.fixture')

let page: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openWithModule(new URL('./draw-page.fixture.tsx', import.meta.url)))
  await page.setViewportSize({ width: 1024, height: 768 })
})
afterAll(() => close())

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
  for (const { left } of lines) expect(left).toBeCloseTo(lines[0].left, 0)

  const marks = await page.evaluate(() => subject.findLines('.slide-list > *'))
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
  const letters = await page.evaluate((selector) => subject.findFirstLetters(selector), selector)
  expect(letters.length).toBeGreaterThan(1)
  expect(letters.join('')).toMatch(/^\p{L}+$/u)
})

test('copied text is what was typed', async () => {
  const text = LINES.map((line, index) => `${index + 1}. ${line}`).join('\n')
  await page.evaluate((announcement) => subject.drawPage({ announcement }), text)
  expect(await page.locator('wbr').count()).toBeGreaterThan(0)
  expect((await page.evaluate(() => subject.copyPage())).replace(/\n+/g, '\n').trim()).toBe(text)
})
