/*
 * Checks that paths are compared regardless of slashes and case, and that a shorter path matches
 * only at a folder boundary.
 */
import { expect, test } from 'vitest'
import { isSameBackground, normalizeBackgroundPath } from './background-path'

test.each([
  ['C:\\Backgrounds\\\\Image\\Dawn.JPG\\', 'c:/backgrounds/image/dawn.jpg'],
  [undefined, ''],
])('the background path %s is compared as %s', (path, expected) => {
  expect(normalizeBackgroundPath(path)).toBe(expected)
})

test.each([
  ['image/dawn.jpg', 'D:\\resources\\image\\dawn.jpg', true],
  ['dawn.jpg', '/backgrounds/predawn.jpg', false],
  ['', '/backgrounds/dawn.jpg', false],
])('%s and %s: the same background is %s', (one, other, expected) => {
  // Asked both ways round, because the order of the two paths must not matter.
  expect(isSameBackground(one, other)).toBe(expected)
  expect(isSameBackground(other, one)).toBe(expected)
})
