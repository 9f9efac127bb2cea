/*
 * Pins the theme's colour arithmetic: shifted channels stay within 00 to ff, and a light look
 * takes the negative offsets.
 */
import { expect, test } from 'vitest'
import { adjustColor, themeVariables } from './theme'

// In the last row 30 + 21 = 51 gives 33, and the alpha digits are dropped.
test.each([
  ['#1e1e1e', 10, '#282828'],
  ['#1e1e1e', 30, '#3c3c3c'],
  ['#ffffff', -18, '#ededed'],
  ['#f8f8f8', 10, '#ffffff'],
  ['#050505', -8, '#000000'],
  ['#1e1e1eff', 21, '#333333'],
])('%s shifted by %i is %s', (colour, amount, expected) => {
  expect(adjustColor(colour, amount)).toBe(expected)
})

test('a light theme darkens its planes and writes dark text', () => {
  expect(
    themeVariables({ background: '#ffffff', primaryColor: '#1890ff', fontSize: 14 }, false),
  ).toMatchObject({
    '--qz-bg-elevated': '#f7f7f7',
    '--qz-bg-border': '#e1e1e1',
    '--qz-text': '#1f1f1f',
  })
})
