import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openWithModule } from '../../tests/support/real-page'

declare const subject: typeof import('./sanitise')

let page: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openWithModule(new URL('./sanitise.ts', import.meta.url)))
})
afterAll(() => close())

test.each([
  ['a verse with its number', '<sup class="verse-number">5</sup>光<u>照</u>'],
  ['a title with its version', '约翰福音 3:16 <span class="bible-version">和合本</span>'],
  [
    'a sermon table',
    '<table><tbody><tr><th colspan="2"><p>A &amp; B</p></th></tr><tr><td rowspan="2"><code>x</code><br></td></tr></tbody></table>',
  ],
  ['a coloured mark', '<mark style="background-color: #ffd700">x</mark>'],
])('%s survives unchanged', async (_name, markup) => {
  expect(await page.evaluate((markup) => subject.sanitiseMarkup(markup), markup)).toBe(markup)
})

test.each([
  ['a script', 'a<script>alert(1)</script>b', 'ab'],
  ['an event handler', '<b onclick="alert(1)">x</b>', '<b>x</b>'],
  ['a picture that fails to load', 'x<img src=x onerror=alert(1)>', 'x'],
  ['a link', '<a href="javascript:alert(1)">x</a>', 'x'],
  ['an unclosed tag', 'x <img src=x onerror=alert(1) ', 'x &lt;img src=x onerror=alert(1) '],
  ['an id', '<p id="root" data-x="1" aria-label="y">x</p>', '<p>x</p>'],
  [
    'a style that covers the page',
    '<td>a</td><div style="position: fixed; inset: 0; background-color: red">x</div>',
    'a<div style="background-color: red">x</div>',
  ],
  [
    'white text on a pale cell',
    '<table><tbody><tr><td style="background-color:#fffb8f">x</td></tr></tbody></table>',
    '<table><tbody><tr><td style="background-color: rgb(255, 251, 143); color: #000000; text-shadow: none">x</td></tr></tbody></table>',
  ],
  [
    'a cell over a million columns',
    '<table><tbody><tr><td colspan="1000000" rowspan="65000">x</td></tr></tbody></table>',
    '<table><tbody><tr><td colspan="40" rowspan="40">x</td></tr></tbody></table>',
  ],
  ['a style that loads an address', '<p style="background: url(http://x.example/a.png)">x</p>', '<p>x</p>'],
])('%s does nothing', async (_name, markup, expected) => {
  expect(await page.evaluate((markup) => subject.sanitiseMarkup(markup), markup)).toBe(expected)
})

test.each([
  ['<Chorus> Amazing <3 grace', '<Chorus> Amazing <3 grace'],
  ['a < b and c > d', 'a < b and c > d'],
  ['2 <b and no end', '2 <b and no end'],
  ['<verse-1>x</verse-1>', '<verse-1>x</verse-1>'],
  ['<Title> Amazing grace', '<Title> Amazing grace'],
  ['<Video> Testimony', ' Testimony'],
  ['<!-- softly --> sing', '<!-- softly --> sing'],
  ['R&B', 'R&B'],
  ['<b>loud</b><script>alert(1)</script>', 'loud'],
  ['<svg onload=alert(1)>', '<svg onload=alert(1)>'],
])('the typed line %s reads %s', async (line, expected) => {
  const shown = await page.evaluate((line) => {
    const box = document.createElement('p')
    box.innerHTML = subject.sanitiseText(line)
    return { text: box.textContent, elements: [...box.children].map((element) => element.localName) }
  }, line)
  expect(shown.text).toBe(expected)
  expect(shown.elements.every((name) => name === 'b')).toBe(true)
})

test('a drawing keeps its shapes and animations and nothing that runs', async () => {
  const animations =
    '<animate attributeName="r" from="1" to="9" values="1;9" dur="1s" begin="0s" repeatCount="indefinite"></animate>' +
    '<animateTransform attributeName="transform" type="rotate" from="0" to="360" dur="2s" repeatCount="indefinite"></animateTransform>' +
    '<animateMotion path="M0 0L9 9" dur="3s" keyPoints="0;1" keyTimes="0;1" calcMode="linear" rotate="auto"></animateMotion>' +
    '<set attributeName="fill" to="red" begin="1s"></set>'
  const drawing = (inside: string) =>
    `<svg viewBox="0 0 10 10"><circle r="4">${animations}</circle>${inside}</svg>`
  const attack =
    '<script>alert(1)</script><rect onclick="alert(1)"></rect><foreignObject><p>x</p></foreignObject>' +
    '<a href="javascript:alert(1)"></a><a><animate attributeName="href" to="javascript:alert(1)"></animate></a>'
  const clean = await page.evaluate((markup) => subject.svgAddress(markup), drawing(attack))
  const attributes = [
    'repeatCount="indefinite"',
    'keyPoints="0;1"',
    'path="M0 0L9 9"',
    'attributeName="fill"',
  ]
  for (const kept of attributes) expect(decodeURIComponent(clean!)).toContain(kept)
  expect(decodeURIComponent(clean!)).not.toMatch(/script|onclick|foreignObject|<p/i)
})

const nested = (fill: (level: number) => string) =>
  Array.from({ length: 9 }, (_, level) => {
    const parts = `<rect class="c${level}" width="9" height="9" ${fill(level)}/>`.repeat(10)
    return `<pattern id="p${level + 1}" width="9" height="9">${parts}</pattern>`
  }).join('')

test.each([
  ['patterns in patterns', nested((level) => `fill="url(#p${level})"`)],
  ['patterns in capitals', nested((level) => `fill="URL( #p${level} )"`)],
  ['patterns by inline style', nested((level) => `style="fill: url('#p${level}')"`)],
  ['written in codes', nested((level) => `fill="url(\\23 p${level})"`)],
  [
    'patterns by a style sheet',
    `${nested(() => '')}<style>${Array.from({ length: 9 }, (_, level) => `.c${level} { fill: u\\72l(#p${level}) }`).join('')}</style>`,
  ],
  [
    'patterns for groups',
    nested((level) => `fill="url(#p${level})"`).replaceAll('<pattern', '<g fill="url(#p9)"/><pattern'),
  ],
])('a drawing without end is none: %s', async (_name, parts) => {
  const markup = `<svg><rect id="p0" width="1" height="1"/>${parts}<rect width="9" height="9" fill="url(#p9)"/></svg>`
  expect(await page.evaluate((markup) => subject.svgAddress(markup), markup)).toBeUndefined()
})

test('a drawing of more parts than a screen can move is none', async () => {
  const svgOf = (count: number) =>
    page.evaluate((count) => subject.svgAddress(`<svg>${'<circle r="4"/>'.repeat(count)}</svg>`), count)
  expect([await svgOf(30_000), await svgOf(60_000)]).toEqual([expect.any(String), undefined])
})

test('a drawing with masks, patterns and style sheets of its own is drawn', async () => {
  const leaves = '<path d="M0 0L9 9L3 4Z" class="leaf"/>'.repeat(2000)
  const markup = `<svg viewBox="0 0 9 9">
    <defs><linearGradient id="light"><stop offset="0" stop-color="gold"/></linearGradient>
    <pattern id="dots" width="1" height="1"><circle r="1" fill="url(#light)"/></pattern>
    <mask id="round"><circle r="4" fill="white"/></mask><clipPath id="edge"><rect width="9" height="9"/></clipPath></defs>
    <style>@font-face { font-family: Own; src: url(data:font/woff2;base64,d09GMg) } .leaf { fill: url(#dots) } @keyframes sway { to { opacity: 0 } } .leaf { animation: sway 1s }</style>
    <g clip-path="url(#edge)"><g mask="url(#round)"><g stroke="url(#light)">${leaves}</g></g></g></svg>`
  expect(await page.evaluate((markup) => subject.svgAddress(markup), markup)).toMatch(/^data:image/)
})

test('a drawing keeps the photos inside of it, and shows no mark for those that were only linked', async () => {
  const photo = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"><rect width="9" height="9"/>
    ${[photo, 'camp.jpg'].map((address) => `<image href="${address}"/><image xlink:href="${address}"/>`).join('')}</svg>`
  const drawn = decodeURIComponent(
    (await page.evaluate((markup) => subject.svgAddress(markup), markup)) ?? '',
  )
  expect(drawn.split(photo)).toHaveLength(3)
  expect(drawn).not.toContain('camp.jpg')
})

test('to look at a drawing loads nothing', async () => {
  const asked: string[] = []
  await page.route('http://church.example/**', (route) => {
    asked.push(route.request().url())
    return route.abort()
  })
  const markup = `<svg><style>@import "http://church.example/a.css"; svg { background: url(http://church.example/b.png) }</style>
    <circle r="4" stroke="red" stroke-dasharray="1"/></svg>`
  const drawn = await page.evaluate(async (markup) => {
    const address = subject.svgAddress(markup)
    await new Promise((resolve) => setTimeout(resolve, 200))
    return address
  }, markup)
  expect([drawn !== undefined, asked]).toEqual([true, []])
})

/** The beginning of a picture that says how large it is. */
const photoOf = (width: number, height: number) => {
  const size = Buffer.alloc(8)
  size.writeUInt32BE(width)
  size.writeUInt32BE(height, 4)
  const file = Buffer.concat([Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex'), size, Buffer.alloc(9)])
  return `data:image/png;base64,${file.toString('base64')}`
}
const drawingInside = (parts: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg">${parts}</svg>`)}`
const ENDLESS = `<rect id="p0"/>${nested((level) => `fill="url(#p${level})"`)}<rect fill="url(#p9)"/>`
const WHOLE = 'width="100%" height="100%"'
const BLUR = '<filter id="soft"><feGaussianBlur stdDeviation="2"/></filter>'

test.each([
  ['a drawing without end inside', `<image href="${drawingInside(ENDLESS)}"/>`, '<image'],
  [
    'another one two pictures further in',
    `<image href="${drawingInside(`<image href="${drawingInside(ENDLESS)}"/>`)}"/>`,
    'p9',
  ],
  ['a photo of 400 megapixels', `<image href="${photoOf(20_000, 20_000)}"/>`, '<image'],
  ['a heap of photos', `<image href="${photoOf(6000, 4000)}"/>`.repeat(9), '<image'],
  ['hundreds of blurs', BLUR + `<rect ${WHOLE} filter="url(#soft)"/>`.repeat(300), '<filter'],
  ['shadows of shadows', `<rect style="filter: ${'drop-shadow(1px 1px 1px red) '.repeat(20)}"/>`, 'shadow'],
  [
    'shadows that come and go',
    `<style>@keyframes glow { to { filter: ${'drop-shadow(1px 1px 1px red) '.repeat(9)} } } rect { animation: glow 1s }</style><rect ${WHOLE}/>`,
    'shadow',
  ],
  [
    'thousands of steps in one filter',
    `<filter id="long">${'<feColorMatrix type="hueRotate" values="9"/>'.repeat(4000)}</filter><rect ${WHOLE} filter="url(#long)"/>`,
    '<filter',
  ],
])('a drawing goes without what would hold the screens up: %s', async (_name, parts, costly) => {
  const markup = `<svg>${parts}<circle r="4"/></svg>`
  const drawn = (await page.evaluate((markup) => subject.svgAddress(markup), markup)) ?? ''
  // Once for each drawing that it stands in.
  const shown = drawn.replace(/%(?:25)*([2-7][\da-f])/gi, (_code, sign) =>
    String.fromCharCode(Number.parseInt(sign, 16)),
  )
  expect(shown).toContain('<circle')
  expect(shown).not.toContain(costly)
})

test.each([
  ['a style', `<rect style="fill: gold; background: url( ${photoOf(20_000, 20_000)})"/>`],
  ['a rule', `<style>rect { fill: gold; mask-image: url("${drawingInside('<rect/>')}") }</style><rect/>`],
  ['an attribute', `<rect fill="gold" cursor="url(${photoOf(9, 9)}), auto"/>`],
])('a picture that hides in %s is left out, and nothing else', async (_name, parts) => {
  const drawn = await page.evaluate((markup) => subject.svgAddress(markup), `<svg>${parts}</svg>`)
  expect(decodeURIComponent(drawn ?? '')).toMatch(/gold.*<rect|<rect.*gold/s)
  expect(decodeURIComponent(drawn ?? '')).not.toContain('url(')
})

const SHEET = '<rect width="400" height="400" fill="#013"'
const scatter = (count: number, attributes: string) =>
  Array.from(
    { length: count },
    (_, n) => `<circle cx="${(n * 37) % 400}" cy="${(n * 91) % 400}" r="${2 + (n % 7)}" ${attributes}/>`,
  ).join('')
const TORN =
  '<filter id="torn"><feTurbulence baseFrequency=".02"/><feDisplacementMap in="SourceGraphic" scale="9"/></filter>'
const CARD = `<filter id="card" x="46" y="50" width="48" height="48" filterUnits="userSpaceOnUse"><feFlood flood-opacity="0" result="none"/>
  <feColorMatrix in="SourceAlpha" values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 127 0"/><feOffset dy="4"/><feGaussianBlur stdDeviation="2"/>
  <feBlend in2="none" result="shadow"/><feBlend in="SourceGraphic" in2="shadow"/></filter>`

test.each([
  ['a sky of soft lights', BLUR + scatter(1500, 'filter="url(#soft)"')],
  [
    'a torn edge among lights',
    `${BLUR}${TORN}${scatter(150, 'filter="url(#soft)"')}<path d="M100 180h200v40h-200z" filter="url(#torn)"/>`,
  ],
  [
    'twinkling stars',
    `<style>.star { animation: twinkle 2s infinite } @keyframes twinkle { from { filter: drop-shadow(0 0 3px rgb(255, 255, 255)) } 50% { filter: none }
      to { filter: drop-shadow(0 0 3px #fff) brightness(1.2) } }</style>${scatter(500, 'class="star"')}`,
  ],
  [
    'cards with shadows',
    CARD + '<g filter="url(#card)"><rect x="50" y="50" width="40" height="40"/></g>'.repeat(400),
  ],
  [
    'a map',
    `<g fill="none" stroke="#fff" stroke-dasharray="4 2">${'<path d="M9 9L60 80L90 20"/>'.repeat(9000)}</g>`,
  ],
  ['dotted lines', `<g stroke="#fff" stroke-dasharray=".3 .5">${'<line x2="400" y2="9"/>'.repeat(90)}</g>`],
  ['a traced photo', scatter(25_000, 'fill-opacity=".5"')],
  ['a colour run of a thousand steps', `${SHEET} fill-opacity=".01"/>`.repeat(1000)],
  ['shades laid over each other', `${SHEET} style="mix-blend-mode: multiply"/>`.repeat(300)],
  ['a page of text', `<text y="20">${'起初，神创造天地。'.repeat(900)}</text>`],
])('a drawing is drawn as it is: %s', async (_name, parts) => {
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400">${SHEET}/>${parts}</svg>`
  const [drawn, sameInXml] = await page.evaluate((markup) => {
    const own = document.createElement('div')
    own.innerHTML = markup
    const sameInXml = new XMLSerializer().serializeToString(own.firstElementChild!)
    return [subject.svgAddress(markup), `data:image/svg+xml,${sameInXml}`]
  }, markup)
  expect(decodeURIComponent(drawn ?? '') === sameInXml).toBe(true)
  expect(await page.locator('iframe').count()).toBe(0)
})

test.each([
  [
    'millions of dashes',
    '<circle cx="200" cy="200" r="199" stroke="#fff" stroke-dasharray=".01"/>'.repeat(50),
  ],
  [
    'broad lines of many dashes',
    `<g stroke="#fff" stroke-width="200" stroke-dasharray=".1">${'<line x2="400" y2="390"/>'.repeat(40)}</g>`,
  ],
  ['dashes by a group', `<g stroke="#fff" stroke-dasharray=".01">${'<circle r="199"/>'.repeat(50)}</g>`],
  ['a library of letters', `<text y="99">${'光a'.repeat(1_000_000)}</text>`],
  ['thousands of blended sheets', `${SHEET} style="mix-blend-mode: hue"/>`.repeat(5000)],
  ['thousands of see-through sheets', `${SHEET} fill-opacity=".01"/>`.repeat(12_000)],
  ['thousands of see-through groups', `<g opacity=".9">${SHEET}/></g>`.repeat(5000)],
])('a drawing that would hold the screens up is none: %s', async (_name, parts) => {
  const markup = `<svg viewBox="0 0 400 400">${parts}</svg>`
  expect(await page.evaluate((markup) => subject.svgAddress(markup), markup)).toBeUndefined()
})

test('snow, a glow, a photo and a drawing inside are drawn as they are', async () => {
  const icon = drawingInside('<path d="M0 0L9 9"/>')
  const parts = [
    `<style>@keyframes glow { to { filter: drop-shadow(0 0 9px gold) } } .star { animation: glow 1s }</style>`,
    BLUR + '<circle r="4" filter="url(#soft)"/>'.repeat(80),
    '<path class="star" d="M0 0L9 9"/>'.repeat(9),
    `<image href="${photoOf(6000, 4000)}"/><image href="${icon}"/>`,
  ]
  const drawn = await page.evaluate((markup) => subject.svgAddress(markup), `<svg>${parts.join('')}</svg>`)
  const shown = decodeURIComponent(drawn ?? '')
  for (const kept of ['feGaussianBlur', 'drop-shadow', 'data:image/png', 'data:image/svg']) {
    expect(shown).toContain(kept)
  }
})
