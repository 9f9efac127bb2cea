/*
 * Tests the plain functions beneath the Bible panel without drawing anything: choosing verses,
 * quoting them, making a prompt of them, and marking searched words.
 */
import { expect, test } from 'vitest'
import { buildPrompt, CONTEXT_MENU_ITEMS } from './prompts'
import { extractSearchTerms, splitAtTerms } from './search-terms'
import { extendSelection, getSelectedVerseInfo, NO_VERSES } from './verse-selection'

test('drawing over verses only adds, or only takes away', () => {
  let selection = NO_VERSES
  // Plays a mouse gesture: start is the verse pressed, way the verses entered after it. The
  // selection carries over from one call to the next, so the second expectation builds on the
  // first.
  const draw = (isAdding: boolean, start: number, ...way: number[]) => {
    for (const verse of [start, ...way]) selection = extendSelection(selection, { start, isAdding }, verse)
    return [...selection].sort((a, b) => a - b)
  }
  expect(draw(true, 3, 7, 5)).toEqual([3, 4, 5, 6, 7])
  expect(draw(false, 6, 4)).toEqual([3, 7])
})

/**
 * Has gaps at 2 and 4, so a verse's number differs from its place in the list.
 */
const verses = [1, 3, 5].map((Verse) => ({ Verse, Scripture: `v${Verse}` }))

// The set [5, 1] shows that the chapter's order counts, not the order of choosing.
test.each([
  [[3], '约翰福音 3:3', '3. v3'],
  [[5, 1], '约翰福音 3:1-5', '1. v1 5. v5'],
])('the verses %j are %s', (selected, reference, verseText) => {
  expect(getSelectedVerseInfo('约翰福音', 3, verses, new Set(selected))).toEqual({ reference, verseText })
})

test('the assistant gets a passage with its question, or alone', () => {
  // The last item has no instruction, so its passage goes out without question or quotation marks.
  const [first, last] = [CONTEXT_MENU_ITEMS[0], CONTEXT_MENU_ITEMS.at(-1)!]
  const passage = { reference: '约翰福音 3:16', verseText: '16. 神爱世人' }
  expect(buildPrompt(first, passage)).toBe(
    '请分析以下经文的关键词、结构和核心信息：\n\n> **约翰福音 3:16**\n> 16. 神爱世人',
  )
  expect(buildPrompt(last, passage)).toBe('约翰福音 3:16\n16. 神爱世人')
})

// Marks follow the order of the text, not of the search. Of two words beginning at the same place
// the first one listed wins: 神 is marked and 神的 skipped. AND without spaces is part of the word, a
// dot is only a dot, and a blank search leaves the text in one piece.
test.each([
  ['爱 and 神', '神爱世人', ['', '神', '', '爱', '世人']],
  ['神 OR 神的', '神的', ['', '神', '的']],
  ['爱AND神', '爱AND神', ['', '爱AND神', '']],
  ['a.b', 'a.b acb', ['', 'a.b', ' acb']],
  [' ', '神', ['神']],
])('searching %j marks in %j', (keyword, text, pieces) => {
  expect(splitAtTerms(text, extractSearchTerms(keyword))).toEqual(pieces)
})
