/*
 * Checks that a change of theme mode replaces the background only when the window really turns
 * from dark to light or back.
 */
import { expect, test } from 'vitest'
import { changeThemeMode } from './appearance'

test.each([
  ['dark', 'light', false, '#ffffff'],
  ['light', 'dark', true, '#1e1e1e'],
  ['dark', 'system', true, undefined],
  ['dark', 'system', false, '#ffffff'],
  ['system', 'light', false, undefined],
] as const)(
  'from %s to %s, with a dark system: %s, the background becomes %s',
  (from, to, isDark, background) => {
    // Without an expected background the spread adds no key, so the row demands that the change
    // leaves the background alone.
    expect(changeThemeMode(from, to, isDark)).toEqual({ themeMode: to, ...(background && { background }) })
  },
)
