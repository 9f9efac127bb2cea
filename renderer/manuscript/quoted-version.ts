import { toPlainWords } from '../../bridge/plain-words'
import type { BibleVersion } from '../../bridge/records'
import type { SermonProjectionSlide, SermonVerseRef } from '../../bridge/records/program'
import { namesOf } from '../scripture/named-version'
import { getDefaultVersion, getUsualVersion } from '../scripture/own-version'
import { type Language, languageOf } from './language'
import { isSameBook, OWN_VERSION } from './quoted-reference'

/** The edition that comes with the program. */
const BUNDLED_VERSION = 'CUVSO'

/** What the sermon is written in, its quotations left aside. */
const languageOfSermon = (pages: readonly SermonProjectionSlide[]) =>
  languageOf(
    pages
      .filter(({ projectionType }) => projectionType !== 'verse' && projectionType !== 'custom')
      .flatMap(({ title, items = [] }) => [title, ...items])
      .join(' '),
  )

/** The language that a quotation is wanted in: that of its reference, else that of the sermon around it. */
export function readLanguages(pages: readonly SermonProjectionSlide[]) {
  let ofSermon: Language | undefined
  return ({ written, book }: SermonVerseRef): Language | undefined => {
    const language = languageOf(written ?? book)
    if (language) return language
    ofSermon ??= languageOfSermon(pages)
    return ofSermon === 'en' ? undefined : ofSermon
  }
}

/** Whether a page that was made before has the Bible's words for the same reference, and no version was named there. */
const quotes =
  ({ book, chapter, verseStart, written }: SermonVerseRef) =>
  ({ verseRef: quoted }: SermonProjectionSlide): boolean =>
    quoted?.resolvedVerses !== undefined &&
    quoted.versionName === undefined &&
    (quoted.written === undefined || quoted.written === written) &&
    quoted.chapter === chapter &&
    quoted.verseStart === verseStart &&
    isSameBook(quoted.book, book)

/**
 * The versions on this computer that may have the words, the best first. Of one that the quotation names no other can take
 * the place; else it is the preacher's own, or one in the language of the reference. `earlier` are the sermon's pages so far.
 */
export function listVersionsFor(
  reference: SermonVerseRef,
  language: Language | undefined,
  versions: readonly BibleVersion[],
  earlier: readonly SermonProjectionSlide[] = [],
): readonly string[] {
  const { versionId = OWN_VERSION } = reference
  const here = versions.filter(({ downloaded }) => downloaded)
  const usual = getUsualVersion(here) || BUNDLED_VERSION
  // The one that was chosen may be in another language than the sermon.
  const preferred = [usual, getDefaultVersion(here)]
  const isSuitable = (version: BibleVersion) =>
    language ? version.language === language : version.language !== 'en'
  const rankOf = ({ id }: BibleVersion) => preferred.lastIndexOf(id)
  const suitable = here.filter(isSuitable).toSorted((a, b) => rankOf(b) - rankOf(a))
  if (versionId === OWN_VERSION) {
    const ids = suitable.map(({ id }) => id)
    // Another choice since then changes no words that stand already.
    const kept = earlier.filter(quotes(reference)).flatMap(({ verseRef }) => verseRef?.versionId ?? [])
    return [...new Set([...kept.filter((id) => ids.includes(id)), ...ids, usual, BUNDLED_VERSION])]
  }
  const isNamed = (version: BibleVersion) => namesOf(version).includes(toPlainWords(versionId))
  return [...new Set([...suitable, ...here])].filter(isNamed).map(({ id }) => id)
}
