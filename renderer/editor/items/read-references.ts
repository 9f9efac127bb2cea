import type { BibleBook, BiblePassage } from '../../../bridge/records'
import { createPassage } from '../../scripture/build-passage'
import { type ParsedReference, parseReference, splitReferences } from '../../scripture/reference'
import { bibleAPI } from '../../system/bible'
import { toSimplified } from '../../texts/traditional'

/**
 * Finds the references as they are typed, or else in Simplified characters, whichever the version understands. A chapter
 * that its book doesn't have is found too, so that it can be named.
 */
export function findReferences(input: string, books: readonly BibleBook[]): readonly ParsedReference[] {
  const read = (piece: string) => parseReference(piece, books) ?? readMissingChapter(piece, books)
  const find = (piece: string) => read(piece) ?? read(toSimplified(piece))
  return splitReferences(input)
    .flatMap((piece) => splitAtBooks(piece, (text) => find(text) !== null))
    .flatMap((piece) => find(piece) ?? [])
}

/** Commas part verses, but also whole references, as in the example beside the field: "创 1:1,3, 约 3:16, 太 2". */
function splitAtBooks(piece: string, isReference: (text: string) => boolean): readonly string[] {
  const references: string[] = []
  for (const part of piece.split(/[,，]/)) {
    if (references.length === 0 || isReference(part)) references.push(part)
    else references.push(`${references.pop()},${part}`)
  }
  return references
}

function readMissingChapter(piece: string, books: readonly BibleBook[]): ParsedReference | null {
  const place = /\s\d+\s*$/.test(piece) ? parseReference(`${piece}:1`, books) : null
  return place && { ...place, verses: [], reference: `${place.bookName} ${place.chapter}` }
}

interface ReadPassages {
  readonly passages: readonly BiblePassage[]
  /** the references of which the version has no verse */
  readonly missing: readonly string[]
}

export async function readPassages(
  references: readonly ParsedReference[],
  version: string,
): Promise<ReadPassages> {
  const passages: BiblePassage[] = []
  const missing: string[] = []
  for (const reference of references) {
    const { bookName, chapter, verses } = reference
    const found =
      verses.length > 0
        ? await bibleAPI.getVersesByList(version, bookName, chapter, verses)
        : await bibleAPI.getChapterVerses(version, bookName, chapter)
    if (found.length > 0) passages.push(createPassage(reference, found))
    else missing.push(reference.reference)
  }
  return { passages, missing }
}
