import type { SermonMeta, SermonProjectionSlide, SermonProjectionType } from '../../bridge/records/program'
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

/** Whether a heading only says once more what the title page before it has just said. */
export const repeatsTitle = (heading: string, { title }: SermonMeta, pagesBefore: number): boolean =>
  pagesBefore === 1 && Boolean(title) && heading.trim() === title.trim()
