/*
 * A list of 450 names keeps its first ten, and a general family behind them still gets in after
 * those.
 */
import { expect, test } from 'vitest'
import { fontFamilyList } from './font-family'

test('of a list without end the first families count, and the kind of letters', () => {
  const names = Array.from({ length: 450 }, (_, index) => `F${index}`).join()
  expect(fontFamilyList(names)).toMatch(/"F0", .*"F9", "Noto Sans SC Variable"/)
  expect(fontFamilyList(`${names}, monospace`)).toMatch(/"F9", monospace, "Noto Sans SC Variable"/)
})
