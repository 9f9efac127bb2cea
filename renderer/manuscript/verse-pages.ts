import type { BibleVersion } from '../../bridge/records'
import type { BibleVerse, SermonProjectionSlide, SermonVerseRef } from '../../bridge/records/program'
import { escapeHtml, renderScriptureHtml, renderSermonVerseHtml } from '../program/scripture-html'
import { describeVerses } from '../program/sermon'
import { lastNumberOf } from '../program/verse-numbers'
import { findNamedBook, LAST_VERSE } from '../scripture/reference'
import { bibleAPI } from '../system/bible'
import { generateStableSlideId } from './projection-slides'
import { OWN_VERSION } from './quoted-reference'
import { listVersionsFor, readLanguages } from './quoted-version'
import { compareWords } from './same-words'

/** How much Scripture a page holds before a passage goes on with the next one. */
export const VERSE_CHARS_PER_PAGE = 350

interface Verses {
  readonly chapter: number
  readonly verses: readonly BibleVerse[]
}

interface Passage {
  /** the Bible in which it was found, and what the book is called there */
  readonly versionId: string
  readonly book: string
  readonly chapters: readonly Verses[]
}

/** Passages that have been looked up; null for words that no version has. */
export type KnownPassages = Map<string, Passage | null>

function makeKeys(pages: readonly SermonProjectionSlide[]) {
  const readLanguage = readLanguages(pages)
  return (reference: SermonVerseRef, content?: string) => {
    const { book, chapter, verseStart, verseEnd, lastChapter, versionId } = reference
    const language = readLanguage(reference)
    const wish = [book, chapter, verseStart, verseEnd, lastChapter, versionId, language, content]
    return { language, key: JSON.stringify(wish) }
  }
}

const wantsVerses = ({ projectionType, verseRef }: SermonProjectionSlide) =>
  projectionType === 'verse' && verseRef !== undefined && !verseRef.resolvedText ? verseRef : undefined

/**
 * Looks up what verse pages refer to. A page whose verses aren't found stays as it is, and so do words that the preacher
 * has written out. Whoever calls this often keeps `known`, and asks only for what is new. What `earlier` pages of the sermon
 * quote stays in the Bible that it was taken from.
 */
export async function resolveProjectionVerses(
  pages: readonly SermonProjectionSlide[],
  known: KnownPassages = new Map(),
  earlier: readonly SermonProjectionSlide[] = [],
): Promise<SermonProjectionSlide[]> {
  const keyOf = makeKeys(pages)
  let versions: readonly BibleVersion[] | undefined
  for (const page of pages) {
    const reference = wantsVerses(page)
    if (!reference) continue
    const { content } = page
    const { key, language } = keyOf(reference, content)
    if (known.has(key)) continue
    versions ??= await listVersions()
    for (const versionId of listVersionsFor(reference, language, versions, earlier)) {
      const passage = await findPassage(reference, versionId)
      if (!passage || (content && compareWords(content, versesOf(passage)) === 'other words')) continue
      known.set(key, passage)
      break
    }
    if (content && !known.has(key)) known.set(key, null)
  }
  return fillKnownVerses(pages, known)
}

async function listVersions(): Promise<readonly BibleVersion[]> {
  try {
    return await bibleAPI.getVersions()
  } catch {
    // The edition that comes with the program is there all the same.
    return []
  }
}

/** Gives verse pages the words that have been looked up already. */
export function fillKnownVerses(
  pages: readonly SermonProjectionSlide[],
  known: KnownPassages,
): SermonProjectionSlide[] {
  const keyOf = makeKeys(pages)
  return pages.flatMap((page) => {
    const reference = wantsVerses(page)
    const passage = reference && known.get(keyOf(reference, page.content).key)
    return passage ? fillPage(page, reference, passage) : [page]
  })
}

async function findPassage(reference: SermonVerseRef, version: string): Promise<Passage | null> {
  const { chapter: first, verseStart, lastChapter = first, verseEnd = verseStart } = reference
  const readChapter = async (book: string, chapter: number) => {
    const found = await bibleAPI.getVerses({
      version,
      book,
      chapter,
      verseStart: chapter === first ? verseStart : 1,
      verseEnd: chapter === lastChapter ? verseEnd : LAST_VERSE,
    })
    return { chapter, verses: (found ?? []).map(keepVerse) }
  }
  try {
    let { book } = reference
    let start = await readChapter(book, first)
    if (start.verses.length === 0) {
      // “约 3:16” is what most people write.
      book = findNamedBook(book, await bibleAPI.getBooks(version))?.BookName ?? book
      if (book !== reference.book) start = await readChapter(book, first)
    }
    const chapters = [start]
    while (chapters.at(-1)!.verses.length > 0 && first + chapters.length <= lastChapter) {
      chapters.push(await readChapter(book, first + chapters.length))
    }
    // Half a passage is none.
    return chapters.at(-1)!.verses.length > 0 ? { versionId: version, book, chapters } : null
  } catch {
    // The page still names the passage, which people can look up.
    return null
  }
}

const versesOf = ({ chapters }: Passage) => chapters.flatMap(({ verses }) => verses)

const keepVerse = ({ Verse, LastVerse, Scripture, ParagraphStart }: BibleVerse): BibleVerse => ({
  Verse,
  ...(LastVerse && { LastVerse }),
  Scripture,
  ...(ParagraphStart && { ParagraphStart }),
})

/** Divides a long passage between its verses, never within one. Its first page stays the page it was. */
function fillPage(
  page: SermonProjectionSlide,
  reference: SermonVerseRef,
  passage: Passage,
): readonly SermonProjectionSlide[] {
  const { versionId, book: bookName, chapters } = passage
  const words = page.content && compareWords(page.content, versesOf(passage))
  const render = words === 'without numbers' ? renderWithoutNumbers : renderSermonVerseHtml
  const quote = (verses: readonly BibleVerse[], place: SermonVerseRef) => ({
    content: render(verses),
    verseRef: {
      ...place,
      versionId,
      resolvedText: verses.map(({ Scripture }) => Scripture).join(' '),
      resolvedVerses: verses,
    },
  })

  const parts = chapters.flatMap(({ chapter, verses }) =>
    fillPages(verses).map((verses) => ({ chapter, verses })),
  )
  if (parts.length === 1) {
    return words === 'without numbers' ? [page] : [{ ...page, ...quote(parts[0].verses, reference) }]
  }
  const { written, lastChapter: _, versionId: named, ...place } = reference
  const book = written ? bookName : place.book
  return parts.map(({ chapter, verses }, index) => {
    const [verseStart, verseEnd] = [verses[0].Verse, lastNumberOf(verses[verses.length - 1])]
    const own = { ...place, book, chapter, verseStart, verseEnd }
    const versionName = named !== OWN_VERSION && named
    const position = page.pmPos ?? page.sourceLineStart ?? 0
    return {
      ...page,
      ...quote(verses, { ...own, ...(versionName && { versionName }) }),
      id: index === 0 ? page.id : generateStableSlideId('verse', position, `${book}${chapter}_p${index}`),
      title: escapeHtml(`${describeVerses(own)} (${index + 1}/${parts.length})`),
      splitPageIndex: index,
      splitPageTotal: parts.length,
    }
  })
}

const renderWithoutNumbers = (verses: readonly BibleVerse[]) =>
  verses.map(({ Scripture }) => renderScriptureHtml(Scripture)).join('\n')

function fillPages(verses: readonly BibleVerse[]): BibleVerse[][] {
  const pages: BibleVerse[][] = []
  let length = 0
  for (const verse of verses) {
    const added = stripHtmlLength(verse.Scripture)
    if (pages.length === 0 || length + added > VERSE_CHARS_PER_PAGE) {
      pages.push([])
      length = 0
    }
    pages[pages.length - 1].push(verse)
    length += added
  }
  return pages
}

function stripHtmlLength(html: string): number {
  return html.replace(/<[^<>]+>/g, '').length
}
