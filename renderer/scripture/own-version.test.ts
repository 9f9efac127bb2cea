// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useSettingsStore } from '../settings/store/settings'
import { getDefaultVersion } from './own-version'

const version = (id: string, language: string, downloaded = true) => ({ id, name: id, language, downloaded })
const VERSIONS = [
  version('WEB', 'en', false),
  version('CUVSO', 'zh'),
  version('CUVTO', 'zh-Hant'),
  version('KJV', 'en'),
]

test.each([
  ['en', 'KJV'],
  ['zh-TW', 'CUVTO'],
  ['zh-CN', 'CUVSO'],
] as const)('whoever reads %s and has never chosen begins with %s', (language, id) => {
  useSettingsStore.getState().updatePreferences({ language, languageMode: 'manual' })
  expect(getDefaultVersion(VERSIONS)).toBe(id)
  // Without one in that language there is still a Bible, and a choice counts for more than the language.
  expect(getDefaultVersion([VERSIONS[1]])).toBe('CUVSO')
  expect(getDefaultVersion(VERSIONS, 'CUVTO')).toBe('CUVTO')
})
