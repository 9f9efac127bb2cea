import { expect, test } from 'vitest'
import { contrast, makeReadable } from './contrast'

test.each([
  ['#000000', '#ffffff', 21],
  ['#767676', '#ffffff', 4.54],
  ['#1890ff', '#1890ff', 1],
])('%s and %s differ by %s', (one, other, expected) => {
  expect(contrast(one, other)).toBeCloseTo(expected, 2)
})

test.each([
  ['the usual blue on a dark plane', '#1890ff', '#333333'],
  ['the usual blue on a light one', '#1890ff', '#ededed'],
  ['green under white letters', '#52c41a', '#ffffff'],
  ['a colour on itself', '#808080', '#808080'],
])('%s can be read', (_name, colour, beside) => {
  expect(contrast(makeReadable(colour, beside), beside)).toBeGreaterThanOrEqual(4.5)
})

test('a colour that can be read stays as it was chosen', () => {
  expect(makeReadable('#722ed1', '#ffffff')).toBe('#722ed1')
})
