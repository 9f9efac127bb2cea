import type { BibleBook, BiblePassage } from '../../../bridge/records'
import { createPassage } from '../../scripture/build-passage'
import { type ParsedReference, parseReference, splitReferences } from '../../scripture/reference'
import { bibleAPI } from '../../system/bible'
import { toSimplified } from '../../texts/traditional'

/**
 * Finds the references in the forms that people write, in whatever characters the version understands. A chapter that
 * its book doesn't have is found too, so that it can be named.
 */
export function findReferences(input: string, books: readonly BibleBook[]): readonly ParsedReference[] {
  const read = (text: string) => parseReference(text, books) ?? readMissingChapter(text, books)
  const find = (piece: string) => read(writeShort(piece)) ?? read(writeShort(toSimplified(piece)))
  return splitReferences(input)
    .flatMap((piece) => splitAtBooks(piece, (text) => find(text) !== null))
    .flatMap((piece) => find(piece) ?? [])
}

/** A comma parts verses, unless a whole reference follows it: "创 1:1,3, 太 2" are two. */
function splitAtBooks(piece: string, isReference: (text: string) => boolean): readonly string[] {
  const references: string[] = []
  for (const part of piece.split(/[,，、]/)) {
    if (references.length === 0 || isReference(part)) references.push(part)
    else references.push(`${references.pop()},${part}`)
  }
  return references
}

const NUMERAL = '第?([\\d零一二三四五六七八九十百廿卅]+)\\s*'
const CHAPTER = new RegExp(`\\s*${NUMERAL}[章篇]`)
const VERSE = new RegExp(`${NUMERAL}[节節]`, 'g')

/** Turns "诗篇23", "约翰福音三章16节", "John 3.16" and "（约３：１６上）" into the form that `parseReference` reads. */
function writeShort(text: string): string {
  return (
    text
      .normalize('NFKC')
      .replace(/[()[\]《》〈〉【】〔〕「」]/g, ' ')
      .replace(VERSE, (_, numeral) => `${readNumeral(numeral)}`)
      .replace(CHAPTER, (_, numeral) => ` ${readNumeral(numeral)}:`)
      .replace(/(\d)\.(\d)/, '$1:$2')
      // "‐" is what a word processor's hyphen that breaks no line becomes.
      .replace(/(\d)\s*[~‐−至到]\s*(\d)/g, '$1-$2')
      .replace(/(\d)[a-c上中下](?!\p{L})/gu, '$1')
      .replace(/:\s*$/, '')
      // What stands before it, as in "读经：", and the version behind it.
      .replace(/^\D*:\s*(?=[^\d\s])/, '')
      .replace(/(\d)[^\d:]+$/, '$1')
      .replace(/^([^:]*[^\d\s:])(\d+)\s*$/, '$1 $2')
  )
}

/** 119 for "119", "一百一十九" and "一一九". */
function readNumeral(numeral: string): number {
  const units: Readonly<Record<string, number>> = { 十: 10, 廿: 20, 卅: 30, 百: 100 }
  let sum = 0
  let digits = 0
  for (const character of numeral) {
    const unit = units[character]
    if (unit) {
      sum += unit * (digits || 1)
      digits = 0
    } else {
      const digit = '零一二三四五六七八九'.indexOf(character)
      digits = digits * 10 + (digit >= 0 ? digit : Number(character))
    }
  }
  return sum + digits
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
