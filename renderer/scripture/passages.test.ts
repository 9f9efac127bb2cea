/*
 * Checks how verses and search hits become passages and clipboard text, and how a keyword is
 * marked in verse markup.
 */
import { expect, test } from 'vitest'
import { withNumbers } from '../program/verse-numbers'
import { createPassage, groupHitsByChapter, hitsToText, passageToText } from './build-passage'
import { highlightKeyword } from './highlight'

/**
 * The text of a hit is its own place, so an expected line shows which hit it came from.
 */
const hit = (bookName: string, chapter: number, verse: number) => ({
  bookNumber: 1,
  bookName,
  bookAbbName: bookName[0],
  chapter,
  verse,
  scripture: `${chapter}:${verse}`,
})

test('hits become one passage for each chapter', () => {
  // The third hit belongs to the chapter of the first, with another book in between: it has to
  // join that passage, not open a new one.
  const hits = [hit('约翰福音', 3, 16), hit('罗马书', 5, 8), hit('约翰福音', 3, 18)]
  expect(groupHitsByChapter(hits).map(({ reference }) => reference)).toEqual([
    '约翰福音 3:16,18',
    '罗马书 5:8',
  ])
  // The clipboard text of hits is not grouped: they keep the order in which they came.
  expect(hitsToText(hits.slice(1))).toBe('罗马书 5:8 5:8\n约翰福音 3:18 3:18')
})

test('joined verses go by all their numbers', () => {
  const place = { bookName: '创世记', bookAbbName: '创', chapter: 24 }
  const verses = [
    { Verse: 28, Scripture: '女子跑回去' },
    { Verse: 29, LastVerse: 30, Scripture: '利百加有一个哥哥' },
  ]
  const passage = createPassage(place, verses)
  expect(passage).toEqual({ ...place, verses, reference: '创世记 24:28-30' })
  expect(passageToText(passage)).toBe('创世记 24:28-30\n28 女子跑回去\n29-30 利百加有一个哥哥')
  // 30 is no verse's first number, but it falls within the joined 29-30.
  expect(withNumbers(verses, [30])).toEqual([verses[1]])
  expect(hitsToText([{ ...hit('创世记', 24, 29), lastVerse: 30 }])).toBe('创世记 24:29-30 24:29')
})

// Square brackets stand for the mark. A keyword matches neither inside a tag nor inside an entity,
// a blank one marks nothing, and the last case matches across scripts and over a comma that wasn't
// typed.
test.each([
  ['Love and love', 'LOVE ', '[Love] and [love]'],
  ['a.b or acb', 'a.b', '[a.b] or acb'],
  ['<b>bread</b><script>b</script>', 'b', '<b>[b]read</b>'],
  ['<em>them</em>', 'em', '<em>th[em]</em>'],
  ['faith &amp; lamp', 'amp', 'faith &amp; l[amp]'],
  ['3 < 4', '<', '3 [&lt;] 4'],
  ['any', ' ', 'any'],
  ['神爱世人，甚至将他的独生子', '神愛世人甚至', '[神爱世人，甚至]将他的独生子'],
])('%j with "%s" marked', (scripture, keyword, expected) => {
  const marked = highlightKeyword(scripture, keyword)
  expect(marked.replaceAll('<mark class="bible-search-highlight">', '[').replaceAll('</mark>', ']')).toBe(
    expected,
  )
})
