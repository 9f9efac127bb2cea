import type { BibleVerse } from './program'

export interface BibleVersion {
  /** the version code */
  readonly id: string
  readonly name: string
  readonly language: string
  readonly downloaded: boolean
}

/** A version as the download list shows it. */
export interface AvailableBible {
  readonly code: string
  readonly chineseName: string
  readonly englishName: string
  readonly language: string
  readonly scope?: string
  readonly bookCount?: number
  /** of the download, in bytes */
  readonly size?: number
  readonly downloaded: boolean
  /** shipped with the app; can't be deleted */
  readonly bundled: boolean
}

export interface BibleBook {
  readonly BookNumber: number
  readonly BookName: string
  readonly BookAbbName: string
  readonly ChapterCount: number
}

/** A verse with its place in the Bible. */
export interface ScriptureVerse extends BibleVerse {
  /** book number */
  readonly Book: number
  readonly Chapter: number
}

export interface BibleVerseQuery {
  readonly version: string
  /** full name */
  readonly book: string
  readonly chapter: number
  readonly verseStart: number
  readonly verseEnd: number
}

export interface BibleSearchResult {
  /** counted for the first page only, else 0 */
  readonly total: number
  readonly results: readonly BibleSearchHit[]
}

export interface BibleSearchHit {
  readonly bookNumber: number
  readonly bookName: string
  readonly bookAbbName: string
  readonly chapter: number
  readonly verse: number
  /** the last number, where the printed text joins several verses */
  readonly lastVerse?: number
  readonly scripture: string
}
