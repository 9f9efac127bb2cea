import type {
  SermonMeta,
  SermonProjectionSlide,
  SermonProjectionType,
  SermonVerseRef,
} from '../../bridge/records/program'
import { escapeHtml } from '../program/scripture-html'

/** How much of a page's text counts for its id. */
const HASHED_LENGTH = 64

/**
 * The same id for the same text at the same place, so that pages made anew find what the operator gave them.
 * The hint is plain text, before anything in it is escaped.
 */
export function generateStableSlideId(
  projectionType: SermonProjectionType,
  position: number,
  contentHint: string,
): string {
  let hash = 0
  for (let index = 0; index < Math.min(contentHint.length, HASHED_LENGTH); index++) {
    hash = (Math.imul(31, hash) + contentHint.charCodeAt(index)) >>> 0
  }
  return `sp_${projectionType}_${position}_${hash.toString(36)}`
}

/** The page that begins a sermon: its title, who speaks and when. */
export function makeTitlePage({ title, author, date }: SermonMeta): SermonProjectionSlide {
  const subtitle = [author, date].filter(Boolean).join(' | ')
  return {
    id: generateStableSlideId('title', 0, title),
    projectionType: 'title',
    title: escapeHtml(title),
    ...(subtitle && { subtitle: escapeHtml(subtitle) }),
    sourceLineStart: 0,
    sourceLineEnd: 0,
  }
}

/** The Bible that sermons quote from. */
export const QUOTED_VERSION = 'CUVS'

/** Words may lead up to the book, as in “如：约翰福音 3:16”, but no other verses. */
const VERSES = /^((?:(?!\d\s*[:：]).)+?)\s*(\d+)\s*[:：]\s*(\d+)(?:\s*[-–—]\s*(\d+))?$/
const CHAPTER = /^(.+?)\s+(\d+)$/

/** Reads a line that is a reference and nothing else. Whether the book exists only its look-up tells. */
export function parseVerseReference(text: string): SermonVerseRef | null {
  const line = text.trim()
  const [, book, chapter, verseStart = '1', verseEnd] = VERSES.exec(line) ?? CHAPTER.exec(line) ?? []
  if (!book) return null
  return {
    book: book.trim(),
    chapter: Number(chapter),
    verseStart: Number(verseStart),
    ...(verseEnd && { verseEnd: Number(verseEnd) }),
    versionId: QUOTED_VERSION,
  }
}
