import { expect, test } from 'vitest'
import { groupHitsByChapter, hitsToText } from './build-passage'
import { highlightKeyword } from './highlight'

const hit = (bookName: string, chapter: number, verse: number) => ({
  bookNumber: 1,
  bookName,
  bookAbbName: bookName[0],
  chapter,
  verse,
  scripture: `${chapter}:${verse}`,
})

test('hits become one passage for each chapter', () => {
  const hits = [hit('约翰福音', 3, 16), hit('罗马书', 5, 8), hit('约翰福音', 3, 18)]
  expect(groupHitsByChapter(hits).map(({ reference }) => reference)).toEqual([
    '约翰福音 3:16,18',
    '罗马书 5:8',
  ])
  expect(hitsToText(hits.slice(1))).toBe('罗马书 5:8 5:8\n约翰福音 3:18 3:18')
})

test.each([
  ['Love and love', 'LOVE ', '[Love] and [love]'],
  ['a.b or acb', 'a.b', '[a.b] or acb'],
  ['<b>bread</b><script>b</script>', 'b', '<b>[b]read</b>'],
  ['<em>them</em>', 'em', '<em>th[em]</em>'],
  ['faith &amp; lamp', 'amp', 'faith &amp; l[amp]'],
  ['3 < 4', '<', '3 [&lt;] 4'],
  ['any', ' ', 'any'],
])('%j with "%s" marked', (scripture, keyword, expected) => {
  const marked = highlightKeyword(scripture, keyword)
  expect(marked.replaceAll('<mark class="bible-search-highlight">', '[').replaceAll('</mark>', ']')).toBe(
    expected,
  )
})
