import type { BibleVerse, SermonProjectionSlide, SermonVerseRef } from '../../bridge/records/program'
import { escapeHtml, renderSermonVerseHtml } from '../program/scripture-html'
import { lastNumberOf } from '../program/verse-numbers'
import { findNamedBook } from '../scripture/reference'
import { bibleAPI } from '../system/bible'
import { toSimplified } from '../texts/traditional'
import { generateStableSlideId } from './projection-slides'

/** How much Scripture a page holds before a passage goes on with the next one. */
export const VERSE_CHARS_PER_PAGE = 350

/** The same translation, in the edition that comes with the program. */
const BUNDLED_VERSION = 'CUVSO'

/** Passages that have been looked up, with the Bible in which each was found. */
export type KnownPassages = Map<
  string,
  { readonly versionId: string; readonly verses: readonly BibleVerse[] }
>

const keyOf = ({ book, chapter, verseStart, verseEnd }: SermonVerseRef) =>
  JSON.stringify([book, chapter, verseStart, verseEnd])

/**
 * Looks up what verse pages refer to. A page whose verses aren't found stays as it is. Whoever calls this often keeps
 * `known`, and asks only for what is new.
 */
export async function resolveProjectionVerses(
  pages: readonly SermonProjectionSlide[],
  known: KnownPassages = new Map(),
): Promise<SermonProjectionSlide[]> {
  for (const { projectionType, verseRef } of pages) {
    if (projectionType !== 'verse' || !verseRef || verseRef.resolvedText || known.has(keyOf(verseRef)))
      continue
    for (const versionId of new Set([verseRef.versionId ?? BUNDLED_VERSION, BUNDLED_VERSION])) {
      const verses = await findVerses(verseRef, versionId)
      if (verses.length === 0) continue
      known.set(keyOf(verseRef), { versionId, verses })
      break
    }
  }
  return fillKnownVerses(pages, known)
}

/** Gives verse pages the words that have been looked up already. */
export function fillKnownVerses(
  pages: readonly SermonProjectionSlide[],
  known: KnownPassages,
): SermonProjectionSlide[] {
  return pages.flatMap((page) => {
    const { projectionType, verseRef } = page
    const found =
      projectionType === 'verse' && verseRef && !verseRef.resolvedText && known.get(keyOf(verseRef))
    if (!found) return [page]
    const { versionId, verses } = found
    return splitVerseSlide({ ...page, ...quote({ ...verseRef, versionId }, verses) }, verses)
  })
}

async function findVerses(reference: SermonVerseRef, version: string): Promise<BibleVerse[]> {
  const { book, chapter, verseStart, verseEnd = verseStart } = reference
  const ask = (book: string) => bibleAPI.getVerses({ version, book, chapter, verseStart, verseEnd })
  try {
    let found = await ask(book)
    if (!found?.length) {
      // “约 3:16” is what most people write.
      const name = findNamedBook(toSimplified(book), await bibleAPI.getBooks(version))?.BookName
      if (name && name !== book) found = await ask(name)
    }
    return (found ?? []).map(({ Verse, LastVerse, Scripture, ParagraphStart }) => ({
      Verse,
      ...(LastVerse && { LastVerse }),
      Scripture,
      ...(ParagraphStart && { ParagraphStart }),
    }))
  } catch {
    // The page still names the passage, which people can look up.
    return []
  }
}

function quote(reference: SermonVerseRef, resolvedVerses: readonly BibleVerse[]) {
  const resolvedText = resolvedVerses.map(({ Scripture }) => Scripture).join(' ')
  return {
    content: renderSermonVerseHtml(resolvedVerses),
    verseRef: { ...reference, resolvedText, resolvedVerses },
  }
}

/** Divides a long passage between its verses, never within one. Its first page stays the page it was. */
export function splitVerseSlide(
  page: SermonProjectionSlide,
  verses: readonly BibleVerse[],
): readonly SermonProjectionSlide[] {
  const { verseRef } = page
  const parts = fillPages(verses)
  if (!verseRef || parts.length <= 1) return [page]

  const { book, chapter } = verseRef
  return parts.map((part, index) => {
    const [verseStart, verseEnd] = [part[0].Verse, lastNumberOf(part[part.length - 1])]
    const range = verseStart === verseEnd ? verseStart : `${verseStart}-${verseEnd}`
    const position = page.pmPos ?? page.sourceLineStart ?? 0
    return {
      ...page,
      ...quote({ ...verseRef, verseStart, verseEnd }, part),
      id: index === 0 ? page.id : generateStableSlideId('verse', position, `${book}${chapter}_p${index}`),
      title: escapeHtml(`${book} ${chapter}:${range} (${index + 1}/${parts.length})`),
      splitPageIndex: index,
      splitPageTotal: parts.length,
    }
  })
}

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
  return html.replace(/<[^>]+>/g, '').length
}
