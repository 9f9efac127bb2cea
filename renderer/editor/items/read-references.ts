import type { BibleBook, BiblePassage } from '../../../bridge/records'
import { createPassage } from '../../scripture/build-passage'
import { type ParsedReference, parseMultipleReferences, splitReferences } from '../../scripture/reference'
import { bibleAPI } from '../../system/bible'
import { toSimplified } from '../../texts/traditional'

/** Finds the references as they are typed, or else in Simplified characters, whichever the version understands. */
export function findReferences(input: string, books: readonly BibleBook[]): readonly ParsedReference[] {
  const asTyped = parseMultipleReferences(input, books)
  if (asTyped.length === splitReferences(input).length) return asTyped
  const converted = parseMultipleReferences(toSimplified(input), books)
  return converted.length > asTyped.length ? converted : asTyped
}

/** The passages that the version has. */
export async function readPassages(
  references: readonly ParsedReference[],
  version: string,
): Promise<readonly BiblePassage[]> {
  const passages: BiblePassage[] = []
  for (const reference of references) {
    const { bookName, chapter, verses } = reference
    const found =
      verses.length > 0
        ? await bibleAPI.getVersesByList(version, bookName, chapter, verses)
        : await bibleAPI.getChapterVerses(version, bookName, chapter)
    if (found.length > 0) passages.push(createPassage(reference, found))
  }
  return passages
}
