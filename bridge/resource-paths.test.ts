/*
 * Pins down which spellings the path tests accept: a built-in background is lowercase `image/` or
 * `video/` plus exactly one non-empty segment, and an absolute path starts with a drive letter, a
 * slash or two backslashes.
 */
import { expect, test } from 'vitest'
import { isAbsoluteFilePath, isBuiltinBackgroundPath } from './resource-paths'

test.each([
  ['image/lake.jpg', true],
  ['video/海 #1.mp4', true],
  ['image/summer/lake.jpg', false],
  ['image/', false],
  ['Image/lake.jpg', false],
  ['/image/lake.jpg', false],
])('"%s" is a built-in background: %s', (path, expected) => {
  expect(isBuiltinBackgroundPath(path)).toBe(expected)
})

test.each([
  ['C:\\Bilder\\a.png', true],
  ['/home/a.png', true],
  ['\\\\nas\\media\\a.png', true],
  ['user:image/a.png', false],
  ['slides/a.png', false],
])('"%s" is absolute: %s', (path, expected) => {
  expect(isAbsoluteFilePath(path)).toBe(expected)
})
