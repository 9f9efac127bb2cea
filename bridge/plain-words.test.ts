/*
 * Checks that script, width, accents and marks don't tell two texts apart, and that other letters
 * do.
 */
import { expect, test } from 'vitest'
import { toPlainPattern, toPlainWords } from './plain-words'

test.each([
  ['Holy, Holy, Holy!', 'holy holy  holy'],
  ['奇異恩典', '奇异恩典'],
  ['神愛世人，甚至將他的獨生子賜給他們', '神爱世人 甚至将他的独生子赐给他们'],
  ['跟著祢 藉著禱告', '跟着你借着祷告'],
  ['Noël “Où est né”', 'noel ou est ne'],
  ['Ｐｓａｌｍ　２３', 'psalm 23'],
])('"%s" and "%s" are the same words', (one, other) => {
  expect(toPlainWords(one)).toBe(toPlainWords(other))
})

test('letters that differ make other words', () => {
  expect(toPlainWords('恩典')).not.toBe(toPlainWords('恩赐'))
  expect(toPlainWords('，。 !')).toBe('')
  // The pattern is split at % and _, so these stay while the parts between them become plain.
  expect(toPlainPattern('奇異% Gr_ce!')).toBe('奇异%gr_ce')
})
