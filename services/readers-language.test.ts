/*
 * Checks that one refusal is worded in English, in simplified Chinese or in converted traditional
 * characters, as the page's language asks.
 */
import { expect, test } from 'vitest'
import { say } from '../bridge/say'
import { inLanguageOf } from './readers-language'

test.each([
  ['en', 'There were too many tries. Please try again later'],
  ['zh-CN', '尝试次数过多，请稍后再试'],
  ['zh-TW', '嘗試次數過多，請稍後再試'],
])('a refusal stands on a page in %s in the same language', async (language, words) => {
  expect(await inLanguageOf({ language }, say('too-many-tries').said)).toBe(words)
})
