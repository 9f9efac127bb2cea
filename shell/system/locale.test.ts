/*
 * Checks how the names in locale variables become language tags, and in which order several
 * variables yield a list of them.
 */
import { expect, test } from 'vitest'
import { languagesOfEnvironment, languageTag } from './locale'

test.each([
  ['en_US.UTF-8', 'en-US'],
  ['zh_CN', 'zh-CN'],
  ['zh_Hant_TW.UTF-8', 'zh-Hant-TW'],
  ['sr_RS.UTF-8@latin', 'sr-Latn-RS'],
  ['de_DE@euro', 'de-DE'],
  ['es_419', 'es-419'],
  ['de', 'de'],
  ['C.UTF-8', undefined],
  ['POSIX', undefined],
  ['', undefined],
])('%s is the language %s', (name, tag) => {
  expect(languageTag(name)).toBe(tag)
})

// In the last case "C" gives no tag, so LANGUAGE is ignored and the list stays empty.
test.each([
  [
    'the list comes before the locale',
    { LANGUAGE: 'zh_TW:en', LANG: 'zh_CN.UTF-8' },
    ['zh-TW', 'en', 'zh-CN'],
  ],
  ['LC_ALL wins', { LC_ALL: 'fr_FR.UTF-8', LANG: 'en_US.UTF-8' }, ['fr-FR']],
  ['untranslated texts were asked for', { LANGUAGE: 'zh_CN', LANG: 'C' }, []],
])('%s', (_name, environment, expected) => {
  expect(languagesOfEnvironment(environment)).toEqual(expected)
})
