import { toPlainWords } from '../../bridge/plain-words'
import type { BibleBook } from '../../bridge/records'

/** The books in their order, by the first letters of their Chinese names' syllables. */
const initials = `
  csj caejj lwj msj smj ysyj ssj ldj smejs smejx lwjs lwjx ldzs ldzx yslj nxmj ystj
  ybj sp zy cds yg
  ysys ylms ylmag yxjs dyls
  hxas yes amss abdys yns mjs nhs hbgs xfys hgs sjlys mljs
  mtfy mkfy ljfy yhfy stxz
  lms gldqs gldhs jlts yfss flbs glxs tslnjqs tslnjhs tmtqs tmths tds flms
  xbls ygs bdqs bdhs yhys yhes yhss yds qsl`

/** By book number. */
export const BOOK_PINYIN: Readonly<Record<number, string | undefined>> = Object.fromEntries(
  initials
    .trim()
    .split(/\s+/)
    .map((letters, index) => [index + 1, letters]),
)

/**
 * The books that somebody types the beginning of: by the syllables of their Chinese names, and where these don't lead
 * anywhere, by the letters of the names that an English Bible has. "joh" finds 1 John, too.
 */
export function findTypedBooks(books: readonly BibleBook[], typed: string): readonly BibleBook[] {
  if (!typed) return []
  const byInitials = books.filter(({ BookNumber }) => BOOK_PINYIN[BookNumber]?.startsWith(typed))
  if (byInitials.length > 0) return byInitials
  return books.filter(({ BookName }) => toPlainWords(BookName).replace(/^\d/, '').startsWith(typed))
}
