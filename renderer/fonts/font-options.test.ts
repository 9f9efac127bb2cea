/*
 * Runs one list of fonts through groupFonts for each of the four categories and compares the
 * outcome as lines of "source: families", so the order of the groups and of the fonts in them
 * counts as much as who is in. Sources that end up without fonts must be absent. A second test
 * checks which category a language opens on.
 */
import { expect, test } from 'vitest'
import type { FontInfo } from '../../bridge/records'
import { type FontCategory, groupFonts, startCategory } from './font-options'

const font = (family: string, source: FontInfo['source'], fields: Partial<FontInfo> = {}): FontInfo => ({
  family,
  label: family,
  source,
  category: 'chinese',
  available: true,
  isFavorite: false,
  ...fields,
})

/**
 * The lower-case Google "noto sans sc" falls out as a double of the builtin one. KaiTi and Lobster
 * stay although unavailable; Old and Lost don't.
 */
const fonts = [
  font('KaiTi', 'builtin', { available: false }),
  font('Noto Sans SC', 'builtin', { isFavorite: true }),
  font('Old', 'system', { available: false }),
  font('Arial', 'system', { category: 'english' }),
  font('Hymn', 'custom', { category: 'english', isFavorite: true }),
  font('Lost', 'custom', { available: false }),
  font('noto sans sc', 'google'),
  font('Lobster', 'google', { category: 'english', available: false }),
]

test.each<[FontCategory, string[]]>([
  ['all', ['builtin: KaiTi, Noto Sans SC', 'system: Arial', 'custom: Hymn', 'google: Lobster']],
  ['chinese', ['builtin: KaiTi, Noto Sans SC']],
  ['english', ['system: Arial', 'custom: Hymn', 'google: Lobster']],
  ['favorites', ['builtin: Noto Sans SC', 'custom: Hymn']],
])('the list of %s', (category, expected) => {
  const groups = groupFonts(fonts, category)
  expect(
    groups.map(({ source, fonts }) => `${source}: ${fonts.map(({ family }) => family).join(', ')}`),
  ).toEqual(expected)
})

test('the list opens on the fonts of the language', () => {
  expect(['zh-TW', 'ko', 'en', 'fr'].map(startCategory)).toEqual(['chinese', 'chinese', 'all', 'all'])
})
