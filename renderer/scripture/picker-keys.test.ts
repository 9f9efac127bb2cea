/*
 * Checks how single keys change what is typed in the picker and when they lead to a choice. Books
 * and chapters go through `pressChoiceKey` with a rule each, verses through `pressVerseKey`, which
 * gets the chapter's numbers.
 */
import { expect, test } from 'vitest'
import { BOOK_PINYIN } from './book-pinyin'
import { NOTHING_TYPED, pressChoiceKey, pressVerseKey } from './picker-keys'

const bookNumbers = Array.from({ length: 66 }, (_, index) => index + 1)
const bookRule = {
  accepts: /^[a-z]$/i,
  longest: 10,
  // Nothing typed has to find nothing: `startsWith('')` is true for any string and would give all
  // the books.
  find: (typed: string) =>
    typed ? bookNumbers.filter((number) => BOOK_PINYIN[number]?.startsWith(typed)) : [],
}
const chapterRule = {
  accepts: /^\d$/,
  longest: 3,
  find: (typed: string) =>
    typed ? Array.from({ length: 150 }, (_, index) => index + 1).filter((n) => `${n}`.startsWith(typed)) : [],
  // "05" begins no chapter's number, so `find` returns nothing, but read as a number it is chapter
  // 5. "999" is beyond 150 and stays unread.
  readExactly: (typed: string) => (Number(typed) >= 1 && Number(typed) <= 150 ? Number(typed) : undefined),
}

/**
 * Plays the keys in turn, each from the state that the last one left. A null press changes
 * nothing, and `wasOurs` tells of the last key alone.
 */
function pressAll(rule: typeof bookRule, keys: readonly string[]) {
  let typing = NOTHING_TYPED
  let chosen: number | undefined
  let last: unknown
  for (const key of keys) {
    const press = pressChoiceKey(key, typing, rule)
    last = press
    // The undefined comes before the spread so that a press without a choice clears an earlier
    // one.
    if (press) ({ typing, chosen } = { chosen: undefined, ...press })
  }
  return { typed: typing.typed, found: rule.find(typing.typed), chosen, wasOurs: last !== null }
}

test.each([
  ['s', [5, 7, 9, 10, 19, 38, 44]],
  ['sm', [5, 9, 10]],
  ['yh', [43, 62, 63, 64]],
  ['YHfy', [43]],
  ['xz', []],
])('"%s" finds the books %j', (letters, found) => {
  expect(pressAll(bookRule, [...letters])).toMatchObject({ found, wasOurs: true })
})

// "yh" finds 43, 62, 63 and 64 and starts at 43, so one step back wraps round to 64. Likewise "1"
// finds 1, 10 to 19 and 100 to 150, and a step back gives 150.
test.each([
  ['the first book found', bookRule, ['y', 'h', 'Enter'], { chosen: 43, typed: '' }],
  ['round the end and back', bookRule, ['y', 'h', 'ArrowLeft', 'Enter'], { chosen: 64 }],
  ['the next', bookRule, ['y', 'h', 'ArrowDown', 'Enter'], { chosen: 62 }],
  ['nothing found', bookRule, ['x', 'z', 'Enter'], { chosen: undefined, typed: 'xz', wasOurs: false }],
  ['no eleventh letter', bookRule, [...'abcdefghijk'], { typed: 'abcdefghij' }],
  ['nothing to take back', bookRule, ['Backspace'], { wasOurs: false }],
  ['an arrow over nothing', bookRule, ['ArrowUp'], { wasOurs: true }],
  ['a chapter', chapterRule, ['1', 'ArrowLeft', 'Enter'], { chosen: 150 }],
  ['a chapter with a leading zero', chapterRule, ['0', '5', 'Enter'], { chosen: 5 }],
  ['no such chapter', chapterRule, ['9', '9', '9', 'Enter'], { typed: '999', wasOurs: false }],
])('typing: %s', (_name, rule, keys, expected) => {
  expect(pressAll(rule, keys)).toMatchObject(expected)
})

// Stray commas are passed over and the result is in ascending order. A range is cut at the
// chapter's end, so "28-99" gives 28 to 30, while input that yields no verse gives null.
test.each([
  ['1-3,5', [1, 2, 3, 5]],
  [',7,,2-2', [2, 7]],
  ['28-99', [28, 29, 30]],
  ['99', null],
  ['5-3', null],
  ['4-', null],
  ['', null],
])('the verses "%s" of a chapter with 30', (typed, chosen) => {
  const chapter = Array.from({ length: 30 }, (_, index) => index + 1)
  expect(pressVerseKey('Enter', typed, chapter)).toEqual(chosen && { typed: '', chosen })
})
