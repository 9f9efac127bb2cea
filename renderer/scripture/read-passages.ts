import type { BiblePassage } from '../../bridge/records'
import { bibleAPI } from '../system/bible'
import { createPassage } from './build-passage'
import type { OwnVersion } from './named-version'
import type { ParsedReference } from './reference'

/** The verses that a reference names, as far as the version has them. */
export const readVerses = ({ bookName, chapter, verses }: ParsedReference, version: string) =>
  verses.length > 0
    ? bibleAPI.getVersesByList(version, bookName, chapter, verses)
    : bibleAPI.getChapterVerses(version, bookName, chapter)

interface ReadPassages {
  readonly passages: readonly BiblePassage[]
  /** the references of which the version has no verse */
  readonly missing: readonly string[]
}

export async function readPassages(
  references: readonly ParsedReference[],
  version: OwnVersion,
): Promise<ReadPassages> {
  const passages: BiblePassage[] = []
  const missing: string[] = []
  for (const reference of references) {
    const found = await readVerses(reference, version.id)
    if (found.length > 0) passages.push(createPassage(reference, found, version))
    else missing.push(reference.reference)
  }
  return { passages, missing }
}
