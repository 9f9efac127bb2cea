// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { SETTINGS_KEY } from '../system/page-storage'
import {
  getInitialLanguage,
  getSystemLanguageSnapshot,
  migratePersistedLanguageState,
  normalizeLanguageCode,
  resolveLanguage,
} from './language'

/**
 * `systemAPI.systemLanguage` is a getter that reads this global each time, so a stub set in the
 * middle of a test counts at once.
 */
const systemSpeaks = (systemLanguage: string) => vi.stubGlobal('church', { systemLanguage })

// Storage isn't a stubbed global, so `unstubAllGlobals` leaves it alone; without this a record
// would reach the next test.
beforeEach(() => localStorage.clear())
afterEach(() => vi.unstubAllGlobals())

// Tags are trimmed but compared with case, and only a hyphen parts them. So "zh_TW" begins with
// "zh" yet matches no Traditional tag, and "EN-US" and "en_US" fall through to Simplified Chinese.
test.each([
  ['zh-CN', [undefined, null, '', '   ', 'zh', 'zh-CN', 'zh-SG', 'zh-MO', 'zh-Hans-HK', 'zh_TW']],
  ['zh-TW', ['zh-TW', 'zh-HK', 'zh-Hant', 'zh-Hant-TW', ' zh-TW ']],
  ['en', ['en', 'en-US', 'en-GB']],
  ['zh-CN', ['EN-US', 'en_US', 'english', 'fr-FR', 'ja']],
])('%s for the tags %j', (code, tags) => {
  expect(tags.map((tag) => normalizeLanguageCode(tag))).toEqual(tags.map(() => code))
})

// A mode other than "auto" or "manual" counts as none, and then the language decides. It is
// normalized first: "fr" becomes "zh-CN" and so follows the system, while "zh-HK" becomes "zh-TW"
// and stays a manual choice.
test.each([
  [undefined, undefined, 'zh-CN', 'auto'],
  ['zh-CN', undefined, 'zh-CN', 'auto'],
  ['en', undefined, 'en', 'manual'],
  ['zh-HK', undefined, 'zh-TW', 'manual'],
  ['fr', undefined, 'zh-CN', 'auto'],
  ['en', 'auto', 'en', 'auto'],
  ['fr', 'manual', 'zh-CN', 'manual'],
  ['en', 'something else', 'en', 'manual'],
])('a stored choice of %s with mode %s', (storedLanguage, storedMode, language, languageMode) => {
  expect(migratePersistedLanguageState(storedLanguage, storedMode)).toEqual({ language, languageMode })
})

// In the last case the system's language is an empty string, not undefined, so the browser isn't
// asked and the empty tag normalizes to "zh-CN".
test.each([
  ['a choice holds whatever the system says', 'en', 'manual', 'zh-CN', 'en'],
  ['an empty choice follows the system', '', 'manual', 'en-GB', 'en'],
  ['following the system leaves the choice aside', 'en', 'auto', 'zh-HK', 'zh-TW'],
  ['a system that says nothing counts as Chinese', 'en', 'auto', '', 'zh-CN'],
])('%s', (_name, language, mode, system, expected) => {
  expect(resolveLanguage(language, mode, system)).toBe(expected)
})

describe('the system language', () => {
  test('comes from the bridge', () => {
    systemSpeaks('en-US')
    expect(getSystemLanguageSnapshot()).toBe('en-US')
  })

  test.each([
    ['the first preferred one', { languages: ['', 'en-GB', 'zh-CN'], language: 'de' }, 'en-GB'],
    ['the only one', { languages: [], language: 'de' }, 'de'],
    ['Chinese when it has none', {}, 'zh-CN'],
  ])('is the browser’s where the bridge is missing or silent: %s', (_name, browser, expected) => {
    // No bridge is stubbed yet, so reading it throws and the browser is asked. The empty language
    // set further down takes the other way to the same answer, without an exception.
    vi.stubGlobal('navigator', browser)
    expect(getSystemLanguageSnapshot()).toBe(expected)
    systemSpeaks('')
    expect(getSystemLanguageSnapshot()).toBe(expected)
  })
})

// The system speaks English here, so "en" means that the record was passed over. A language of 7
// isn't text and is dropped, which leaves even a manual mode with nothing to hold on to.
test.each([
  ['a manual choice', '{"state":{"preferences":{"language":"zh-TW","languageMode":"manual"}}}', 'zh-TW'],
  ['a record without a mode follows the system', '{"state":{"preferences":{"language":"zh-TW"}}}', 'en'],
  ['a record without preferences', '{"state":null}', 'en'],
  ['a damaged record', '{"state":', 'en'],
  ['a record of another shape', '{"state":{"preferences":{"language":7,"languageMode":"manual"}}}', 'en'],
  ['no record', '', 'en'],
])('a window starts with %s', (_name, stored, expected) => {
  systemSpeaks('en-US')
  localStorage.setItem(SETTINGS_KEY, stored)
  expect(getInitialLanguage()).toBe(expected)
})
