// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import {
  dismissLanguageMismatch,
  getDismissedLanguageMismatchSignatures,
  LANGUAGE_MISMATCH_NOTICE_KEY,
} from './language-notice-memory'

// The cases share one localStorage, and an entry left by one would change the result of the next.
beforeEach(() => localStorage.clear())

// Inside a list the number 7 is dropped, but a lone 7 is no list, so the stored text comes back
// whole as '7'.
test.each([
  ['nothing stored', null, []],
  ['a list', '["en->zh-CN", 7]', ['en->zh-CN']],
  ['one signature as plain text', 'en->zh-CN', ['en->zh-CN']],
  ['anything else that parses', '7', ['7']],
])('dismissed pairs from %s', (_name, stored, expected) => {
  if (stored) localStorage.setItem(LANGUAGE_MISMATCH_NOTICE_KEY, stored)
  expect(getDismissedLanguageMismatchSignatures()).toEqual(expected)
})

test('dismissing another pair keeps the one stored as plain text', () => {
  localStorage.setItem(LANGUAGE_MISMATCH_NOTICE_KEY, 'en->zh-CN')
  dismissLanguageMismatch('zh-TW->zh-CN')
  // The second call adds nothing, since the Set holds each pair once and keeps the older one in
  // front.
  dismissLanguageMismatch('zh-TW->zh-CN')
  expect(getDismissedLanguageMismatchSignatures()).toEqual(['en->zh-CN', 'zh-TW->zh-CN'])
})
