export interface BookRow {
  readonly bookId: number
  readonly bookName: string
  readonly bookAbbName: string | null
  readonly chapterCount: number
}

export interface VerseRow {
  readonly Book: number
  readonly Chapter: number
  readonly Verse: number
  readonly Scripture: string
  /** only in versions that join verses */
  readonly LastVerse?: number | null
  /** only in versions that know their paragraphs */
  readonly ParagraphStart?: number | null
}

export const shortNameOf = ({ bookAbbName, bookName }: BookRow) =>
  bookAbbName || (([...bookName][0] ?? '') as string)

/** Some versions carry translators' marks inside the text. */
export const removeMarks = (scripture: string) => scripture.replace(/<m>.*?<\/m>/g, '')

/** Where the printed text joins several verses, either number means all of them. */
export const holdsVerse = ({ Verse, LastVerse }: VerseRow, number: number) =>
  Verse <= number && number <= (LastVerse ?? Verse)
