/*
 * Runs the sanitiser inside a real browser page, because it needs a DOM to parse markup and to
 * read styles back. One page is opened before the tests, shared by them and closed at the end.
 * Each case sends a string into that page and compares what comes back. The tables cover
 * formatting that must survive, markup that must lose what runs, loads or covers the page, and
 * typed lines whose "<" may be plain text.
 */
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

// The comparison is exact, so even the spelling of a style counts: the mark keeps "#ffd700"
// because a lone background colour outside a table cell isn't written anew.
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

// Some results come from the browser's own reading: a cell outside a table loses its tags, and
// "#fffb8f" is read back as "rgb(255, 251, 143)".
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
  // Holds for lines without elements too, as `every` is true for an empty list.
  expect(shown.elements.every((name) => name === 'b')).toBe(true)
})
