/*
 * Hands pages straight to resolveProjectionVerses and checks how a passage that was found is
 * divided, named and given ids, and which pages are left alone. The tests start from one shared
 * `page` and stub `church` themselves. No map of known passages is passed, so one call leaves
 * nothing for the next.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { SermonProjectionSlide } from '../../bridge/records/program'
import type { BibleVerseQuery } from '../../bridge/records/scripture'
import { resolveProjectionVerses } from './verse-pages'

afterEach(() => vi.unstubAllGlobals())

/**
 * “CUVS” is OWN_VERSION, for which listVersionsFor also offers CUVSO when no version is listed.
 * Without a pmPos, the 7 goes into the ids of the parts after the first.
 */
const page: SermonProjectionSlide = {
  id: 'first',
  projectionType: 'verse',
  title: '诗篇 119:1-3',
  verseRef: { book: '诗篇', chapter: 119, verseStart: 1, verseEnd: 3, versionId: 'CUVS' },
  sourceLineStart: 7,
}

/** Only the edition that comes with the program is there. */
function installBible(lengths: readonly number[]) {
  const getBibleVerses = vi.fn(async ({ version }: BibleVerseQuery) => {
    if (version !== 'CUVSO') throw new Error(`No ${version}`)
    // The tags must not count towards the length of a page. With them, two verses of 175 would
    // come to 364 instead of 350, and would be divided.
    return lengths.map((length, index) => ({ Verse: index + 1, Scripture: `<u>${'光'.repeat(length)}</u>` }))
  })
  vi.stubGlobal('church', { getBibleVerses })
  return getBibleVerses
}

// Each pair is the first and last verse of a page, which holds up to 350 characters. With 10, 400,
// 10 and 20, the second verse would make 410 and begins a page; so does the third, and the fourth
// joins it.
test.each([
  ['that fits stays together', [175, 175], [[1, 2]]],
  [
    'one character longer is divided',
    [175, 176],
    [
      [1, 1],
      [2, 2],
    ],
  ],
  [
    'keeps long verses whole',
    [10, 400, 10, 20],
    [
      [1, 1],
      [2, 2],
      [3, 4],
    ],
  ],
  ['of one verse is never divided', [900], [[1, 1]]],
])('a passage %s', async (_name, lengths, parts) => {
  installBible(lengths)
  const pages = await resolveProjectionVerses([page])
  expect(
    pages.map(({ verseRef }) => [
      verseRef?.resolvedVerses?.[0].Verse,
      verseRef?.resolvedVerses?.at(-1)?.Verse,
    ]),
  ).toEqual(parts)
  expect(new Set(pages.map(({ id }) => id)).size).toBe(parts.length)
  expect(pages[0]).toMatchObject({
    id: 'first',
    content: expect.stringContaining('<sup class="verse-number">1</sup>'),
  })
})

test('the parts of a passage are named after their own verses', async () => {
  installBible([200, 100, 200])
  const titles = (await resolveProjectionVerses([page])).map(({ title }) => title)
  expect(titles).toEqual(['诗篇 119:1-2 (1/2)', '诗篇 119:3 (2/2)'])
})

test('pages without verses to find stay as they are, and found ones aren’t looked up again', async () => {
  const getVerses = installBible([])
  const points: SermonProjectionSlide = { id: 'p', projectionType: 'points', items: ['a'] }
  expect(await resolveProjectionVerses([points, page])).toEqual([points, page])
  // The lookup above has already asked for verses; only calls from here on may count.
  getVerses.mockClear()
  const found = { ...page, verseRef: { ...page.verseRef!, resolvedText: 'x' } }
  expect(await resolveProjectionVerses([found])).toEqual([found])
  expect(getVerses).not.toHaveBeenCalled()
})

test('a book is found by the short name that most people write', async () => {
  // Answers to the full name alone, so “约” is found only through the list of books. The title
  // still keeps what the preacher wrote.
  const getBibleVerses = async ({ book }: BibleVerseQuery) =>
    book === '约翰福音' ? [{ Verse: 16, Scripture: '神爱世人' }] : []
  const john = { BookNumber: 43, BookName: '约翰福音', BookAbbName: '约', ChapterCount: 21 }
  vi.stubGlobal('church', { getBibleVerses, getBibleBooks: async () => [john] })
  const verseRef = { book: '约', chapter: 3, verseStart: 16, versionId: 'CUVS' }
  const [found] = await resolveProjectionVerses([{ ...page, title: '约 3:16', verseRef }])
  expect(found).toMatchObject({ title: '约 3:16', content: expect.stringContaining('神爱世人') })
})
