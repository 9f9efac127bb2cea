// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { restoreLists } from './word-lists'

/**
 * A list paragraph as Word writes it: the level is in the style, and the bullet sits in a span
 * inside the paragraph. The line break at the end puts bare text between neighbours, which must
 * not part a list.
 */
const point = (level: number, bullet: string, text: string) =>
  `<p class=MsoListParagraph style='text-indent:-21.0pt;mso-list:l0 level${level} lfo1'><span style='font-family:Wingdings;mso-list:Ignore'>${bullet}<span>&nbsp; </span></span><b>${text}</b></p>\n`

/**
 * On a slide the bullet stands in the frame, outside the inner paragraph, so the `div` is the
 * point. It names no level and counts as level 1.
 */
const slidePoint = (bullet: string, text: string) =>
  `<div style='text-indent:-.38in'><span style='font-size:28pt'><span style='mso-special-format:bullet;font-family:Wingdings'>${bullet}</span></span><p>${text}</p></div>`

// Results are sketched as nested names, with a start other than 1 behind the name. In `ol16(li(a
// ol(li(b))) li(c)) ol19(li(d))` 17 follows 16 and joins its list, even after the inner one, while
// 19 isn't the expected 18 and opens another. A point of level 3 with no open list before it lands
// at the outermost level.
test.each([
  [
    'points and what belongs to them',
    [point(1, 'l', 'a'), point(2, 'n', 'b'), point(2, 'n', 'c'), point(1, 'l', 'd')],
    'ul(li(a ul(li(b) li(c))) li(d))',
  ],
  [
    'numbers after points',
    [point(1, '·', 'a'), point(1, '1.', 'b'), point(1, '2.', 'c')],
    'ul(li(a)) ol(li(b) li(c))',
  ],
  [
    'two lists around a paragraph',
    [point(1, '（一）', 'a'), '<p>here</p>', point(3, 'Ø', 'b')],
    'ol(li(a)) here ul(li(b))',
  ],
  [
    'one that goes on behind a paragraph',
    [
      point(1, '1.', 'a'),
      '<p>here</p>',
      point(1, '2.', 'b'),
      point(1, '3.', 'c'),
      '<p>here</p>',
      point(1, '十二、', 'd'),
    ],
    'ol(li(a)) here ol2(li(b) li(c)) here ol12(li(d))',
  ],
  [
    'numbers that leave some out',
    [point(1, '16.', 'a'), point(2, '1)', 'b'), point(1, '17.', 'c'), point(1, '19.', 'd')],
    'ol16(li(a ol(li(b))) li(c)) ol19(li(d))',
  ],
  [
    'points of a slide, in their frame',
    ['<div><p>title</p>', slidePoint('§', 'a'), slidePoint('•', 'b'), slidePoint('1.', 'c'), '</div>'],
    'title ul(li(a) li(b)) ol(li(c))',
  ],
  ['no list', ['<p>a</p>'], 'a'],
])('%s', (_name, html, expected) => {
  const page = document.createElement('div')
  page.innerHTML = restoreLists(`<html><body>${html.join('')}</body></html>`)
  // Paragraphs give their text, lists and points their name with brackets, and other elements only
  // what is in them. A bullet left behind in a Word paragraph would show up in its text.
  const sketch = (element: Element): string => {
    const inner = [...element.children].map(sketch).filter(Boolean).join(' ')
    if (element.localName === 'p') return element.textContent!.trim()
    // A list without a start and one that says 1 look the same in the sketch.
    const start = (element as HTMLOListElement).getAttribute('start') ?? '1'
    const name = element.localName + (start === '1' ? '' : start)
    return /^(ul|ol|li)$/.test(element.localName) ? `${name}(${inner})` : inner
  }
  expect([...page.children].map(sketch).join(' ')).toBe(expected)
})
