import { expect, test } from 'vitest'
import { joinEdits } from './join-edits'

const lines = (text: string) => text.replaceAll(' ', '\n')

test.each([
  ['only the form has changed', 'a b c', 'a B c', 'a b c', 'a B c'],
  ['a word was put right in another line', 'a b c', 'a b C', 'A b c', 'A b C'],
  ['both have put the same word right', 'a b c', 'a B c', 'a B c', 'a B c'],
  ['the same line was changed in two ways', 'a b c', 'a form c', 'a item c', 'a form c'],
  ['a line was added meanwhile, another one here', 'a b', 'a b c', 'x a b', 'x a b c'],
  ['a line was taken out meanwhile', 'a b c', 'a b C', 'b c', 'b C'],
  ['a line was taken out here', 'a b c', 'b c', 'a b C', 'b C'],
  ['lines that are alike', 'a a a', 'a a b a', 'x a a a', 'x a a b a'],
])('when %s', (_name, before, typed, now, joined) => {
  expect(joinEdits(lines(before), lines(typed), lines(now))).toBe(lines(joined))
  const entries = (text: string) => text.split(' ').map((id) => ({ id }))
  expect(joinEdits(entries(before), entries(typed), entries(now))).toEqual(entries(joined))
})
