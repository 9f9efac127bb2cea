/*
 * Compares drawings by how they look, since very different markup may give the same picture. One
 * browser page runs `drawingPage`, and a second one shows the result and is photographed. Both
 * stay open for all tests, and the second page's content is replaced at each look.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openWithModule } from '../../../tests/support/real-page'

declare const subject: typeof import('./drawing-page')

let page: Page
let frame: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openWithModule(new URL('./drawing-page.ts', import.meta.url)))
  frame = await page
    .context()
    .browser()!
    .newPage({ viewport: { width: 90, height: 90 } })
})
afterAll(() => close())

/** What people see of it. */
async function look(markup: string): Promise<string> {
  // No page at all is shown as an empty one, so a text without a drawing looks the same as
  // nothing.
  await frame.setContent((await page.evaluate((markup) => subject.drawingPage(markup), markup)) ?? '')
  return (await frame.screenshot()).toString('base64')
}

const NAMES = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'
/**
 * Carried in the address itself, so it needs no loading and isn't hidden by the rule against
 * linked photos.
 */
const PHOTO = 'data:image/gif;base64,R0lGODlhAQABAIAAAAUEBAAAACwAAAAAAQABAAACAkQBADs='
const BOX = 'width="9" height="9"'
const GOLD = `<rect ${BOX} fill="gold"/>`

test.each([
  ['as a web page has it', `<svg viewBox="0 0 9 9">${GOLD}</svg>`],
  ['among other things', `\n<div>A star: <svg viewBox="0 0 9 9">${GOLD}</svg> </div>`],
  [
    'with names that it doesn’t explain',
    `<svg viewBox="0 0 9 9"><sodipodi:view/><defs><g id="a" inkscape:label="1">${GOLD}</g></defs><use xlink:href="#a"/></svg>`,
  ],
  [
    'with signs of its own',
    `<?xml version="1.0"?><!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "x.dtd" [ <!ENTITY ns "http://www.w3.org/2000/svg"> ]>
      <svg xmlns="&ns;" viewBox="0 0 9 9">${GOLD}</svg>`,
  ],
  ['with the signs of web pages', `<svg viewBox="0 0 9 9"><title>R&B&nbsp;&copy;</title>${GOLD}</svg>`],
  [
    'as only a browser forgives it',
    `<svg aria-hidden viewBox="0 0 9 9" width=24 height=24>${GOLD}<g class=a class=b><title>1 < 2</svg>`,
  ],
  ['with a page’s notes', `<svg viewBox="0 0 9 9"><!-- star -- of the camp --->${GOLD}</svg>`],
  [
    'with what a page’s scripts read',
    `<svg viewBox="0 0 9 9" :class="a" @click="b" =c d"e="f" <g><g [style]="c" v-bind:x="d">${GOLD}</g></svg>`,
  ],
  ['in small letters alone', `<svg xmlns="http://www.w3.org/2000/svg" viewbox="0 0 9 9">${GOLD}</svg>`],
  ['before another one', `<svg viewBox="0 0 9 9">${GOLD}</svg> or <svg viewBox="0 0 9 9"></svg>`],
  [
    'with photos that were only linked',
    `<svg ${NAMES} viewBox="0 0 9 9">${GOLD}<image ${BOX} href="camp.jpg"/><image ${BOX} xlink:href="file:///camp.jpg"/></svg>`,
  ],
])('a drawing is drawn: %s', async (_name, markup) => {
  // Compared to a boolean first, so that a failure doesn't print two whole screenshots.
  expect((await look(markup)) === (await look(`<svg ${NAMES} viewBox="0 0 9 9">${GOLD}</svg>`))).toBe(true)
})

// The empty look is the yardstick: the photo has to differ from it, while plain words, an
// unfinished tag and a shape without a size must not.
test('a photo inside a drawing is seen, and nothing of a text that is none', async () => {
  const nothing = await look('')
  expect((await look(`<svg ${NAMES}><image ${BOX} href="${PHOTO}"/></svg>`)) === nothing).toBe(false)
  for (const text of ['A star', '<svg', '<svg><rect></svg>'])
    expect((await look(text)) === nothing).toBe(true)
})

// Each part is repeated a million times both before and inside the drawing, so a search that
// starts over at every match would take far too long. The limit is for all calls together.
test('millions of letters are looked through at once', async () => {
  const parts = ['<svg>', '<!DOCTYPE [', '<!ENTITY ', '&', ' a:b', 'xmlns:a ', '<b a="">']
  const longest = await page.evaluate((parts) => {
    const start = performance.now()
    for (const part of parts) subject.drawingPage(`${part.repeat(1e6)}<svg>${part.repeat(1e6)}</svg>`)
    // These have few tags but 200,000 attributes, so they count as short and go through the
    // browser's parser as well. With "@" in the names, the filter has to take them out again.
    for (const sign of ['', '@'])
      subject.drawingPage(`<svg ${Array.from({ length: 2e5 }, (_, index) => sign + index).join(' a')}></svg>`)
    return performance.now() - start
  }, parts)
  expect(longest).toBeLessThan(10_000)
})
