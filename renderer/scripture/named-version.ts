import { toPlainWords } from '../../bridge/plain-words'
import type { BibleBook, BibleVersion } from '../../bridge/records'
import { bibleAPI } from '../system/bible'
import { type ParsedReference, splitReferences } from './reference'
import { readWrittenReferences } from './written-references'

/** A version with the words of a passage. */
export type OwnVersion = Pick<BibleVersion, 'id' | 'name'>

/** As they are compared: "KJV", "King James Version", and "和合本（简体）" also without its script. */
export const namesOf = ({ id, name }: OwnVersion) => [id, name, name.replace(/[(（].*/, '')].map(toPlainWords)

const LONGEST_NAME = 80

/** "John 3:16 KJV" as its place and a version that is on this computer. `own` counts first where several have the name. */
export function splitVersion(
  text: string,
  versions: readonly BibleVersion[],
  own = '',
): { readonly place: string; readonly version?: BibleVersion } {
  const here = versions.filter(({ downloaded }) => downloaded)
  const first = here.filter(({ id }) => id === own)
  const places = [...text.matchAll(/(?<![a-z])\p{L}/giu)].map(({ index }) => index)
  for (const start of places) {
    const name = text.length - start <= LONGEST_NAME && toPlainWords(text.slice(start))
    const version = name && [...first, ...here].find((version) => namesOf(version).includes(name))
    const place = text.slice(0, start).replace(/[\s(（[【,，]+$/, '')
    if (version && /\d/.test(place)) return { place, version }
  }
  return { place: text }
}

interface Written {
  readonly version: OwnVersion
  readonly references: readonly ParsedReference[]
  /** the pieces that name no reference */
  readonly unread: readonly string[]
}

interface Library {
  readonly versions: readonly BibleVersion[]
  readonly own: OwnVersion
  /** of one's own version */
  readonly books: readonly BibleBook[]
}

/** What somebody has typed, by the versions that it names; without a name it is one's own. */
export async function readWritten(input: string, { versions, own, books }: Library): Promise<Written[]> {
  const groups: { version: OwnVersion; places: string[] }[] = []
  for (const piece of splitReferences(input)) {
    const { place, version = own } = splitVersion(piece, versions, own.id)
    const last = groups.at(-1)
    // "罗 8:28; 12:1": a place may be read on from the one before it.
    if (last?.version.id === version.id) last.places.push(place)
    else groups.push({ version, places: [place] })
  }
  return Promise.all(
    groups.map(async ({ version, places }) => ({
      version,
      ...readWrittenReferences(
        places.join(';'),
        version.id === own.id ? books : await bibleAPI.getBooks(version.id),
      ),
    })),
  )
}
