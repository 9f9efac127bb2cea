/*
 * Checks that markup is called heavy for its nesting, not its length, and that the scan itself
 * stays quick.
 */
import { expect, test } from 'vitest'
import { isHeavyMarkup } from './markup-weight'

const row = '<tr><td><p><b>神</b>就是<br></p></td><td>光</td></tr>'

// Each opening tag counts one plus the tags still open: nested ones pass 50,000 at the 316th,
// while a thousand table rows come to 29,003.
test.each([
  ['a table of a thousand rows', `<table><tbody>${row.repeat(1000)}</tbody></table>`, false],
  ['lines that are never ended', '<p>光<br>'.repeat(5000), false],
  ['hearts beside a photo', `${'I <3 you, '.repeat(50)}${'A'.repeat(1e6)}`, false],
  ['tags inside one another', '<b>'.repeat(5000), true],
  ['what a browser repeats in every line', '<b class="1"></i>'.repeat(300) + '<p>x'.repeat(3000), true],
])('%s', (_name, markup, isHeavy) => {
  expect(isHeavyMarkup(markup)).toBe(isHeavy)
})

test('a million letters are looked through at once', () => {
  const start = performance.now()
  for (const part of ['<', '<b ', '</b>', '<!--', '<a b="']) isHeavyMarkup(part.repeat(1e6 / part.length))
  expect(performance.now() - start).toBeLessThan(5000)
})
