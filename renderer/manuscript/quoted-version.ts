import { toPlainWords } from '../../bridge/plain-words'
import type { BibleVersion } from '../../bridge/records'
import type { SermonProjectionSlide, SermonVerseRef } from '../../bridge/records/program'
import { getDefaultVersion } from '../scripture/use-bible'
import { type Language, languageOf } from './language'
import { OWN_VERSION } from './quoted-reference'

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

const namesOf = ({ id, name }: BibleVersion) => [id, name, name.replace(/[(（].*/, '')].map(toPlainWords)

/**
 * The versions on this computer that may have the words, the best first. Of one that the quotation names no other can take
 * the place; else it is the preacher's own, or one in the language of the reference.
 */
export function listVersionsFor(
  { versionId = OWN_VERSION }: SermonVerseRef,
  language: Language | undefined,
  versions: readonly BibleVersion[],
): readonly string[] {
  const here = versions.filter(({ downloaded }) => downloaded)
  const own = getDefaultVersion(here) || BUNDLED_VERSION
  const isSuitable = (version: BibleVersion) =>
    language ? version.language === language : version.language !== 'en'
  const suitable = here.filter(isSuitable).toSorted((a, b) => Number(b.id === own) - Number(a.id === own))
  if (versionId === OWN_VERSION) {
    return [...new Set([...suitable.map(({ id }) => id), own, BUNDLED_VERSION])]
  }
  const isNamed = (version: BibleVersion) => namesOf(version).includes(toPlainWords(versionId))
  return [...new Set([...suitable, ...here])].filter(isNamed).map(({ id }) => id)
}
