/*
 * Checks joinEdits against rows of four short texts: what stood before, what was typed, what the
 * item holds now and what has to come out. Each row runs twice, once as lines of one string and
 * once as a list of objects, so both ways into the joining have to agree.
 */
import { expect, test } from 'vitest'
import { joinEdits } from './join-edits'

const lines = (text: string) => text.replaceAll(' ', '\n')

// Side by side changes are the hard case: with "a b c" typed as "A b c" while the item became "a B
// c", only c stands in all three, yet A and B are both kept.
test.each([
  ['only the form has changed', 'a b c', 'a B c', 'a b c', 'a B c'],
  ['a word was put right in another line', 'a b c', 'a b C', 'A b c', 'A b C'],
  ['both have put the same word right', 'a b c', 'a B c', 'a B c', 'a B c'],
  ['the same line was changed in two ways', 'a b c', 'a form c', 'a item c', 'a form c'],
  ['a line was added meanwhile, another one here', 'a b', 'a b c', 'x a b', 'x a b c'],
  ['a line was taken out meanwhile', 'a b c', 'a b C', 'b c', 'b C'],
  ['a line was taken out here', 'a b c', 'b c', 'a b C', 'b C'],
  ['the line beside it was put right meanwhile', 'a b c', 'A b c', 'a B c', 'A B c'],
  ['the line before it was taken out meanwhile', 'a b c', 'a B c', 'b c', 'B c'],
  ['the lines behind it were taken out, and others added', 'a b c d', 'A b c d', 'a x d', 'A x d'],
  ['a line was added to some that went meanwhile', 'a b c d', 'a b new c d', 'a d', 'a b new c d'],
  ['two lines were put right, one of them in both places', 'a b c', 'A form c', 'a item c', 'A form c'],
  ['both have added a line in the same place', 'a b', 'a form b', 'a item b', 'a form b'],
  ['lines that are alike', 'a a a', 'a a b a', 'x a a a', 'x a a b a'],
])('when %s', (_name, before, typed, now, joined) => {
  expect(joinEdits(lines(before), lines(typed), lines(now))).toBe(lines(joined))
  // These objects are made anew for every list, so entries can match by their content only.
  const entries = (text: string) => text.split(' ').map((id) => ({ id }))
  expect(joinEdits(entries(before), entries(typed), entries(now))).toEqual(entries(joined))
})
