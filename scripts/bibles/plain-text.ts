import { Converter } from 'opencc-js'
import { canon } from '../../bridge/canon'
import type { BibleText, BookEntry, VerseEntry } from '../../main/library/bible-writer'

const languages = ['zh', 'zh-Hant', 'en'] as const
type Language = (typeof languages)[number]

export interface TextFile {
  readonly name: string
  readonly text: string
}

/** A verse of a text file. Where the printed text joins verses, "创 1:2-3 …" gives both with the number of the first. */
interface WrittenVerse extends VerseEntry {
  readonly lastVerse: number
}

export interface WrittenBible extends BibleText {
  readonly verses: readonly WrittenVerse[]
}

/**
 * Reads a version written as plain text, in one file or a file for each book: a few lines such as "name: …" and
 * "language: …", then one verse a line, "创 1:1 起初，神创造天地。". Empty lines and lines that begin with "#" are for
 * the reader. A verse that begins with "¶" begins a paragraph.
 */
export function readPlainText(...files: readonly TextFile[]): WrittenBible {
  const settings = new Map<string, string>()
  const verses: WrittenVerse[] = []
  const places = new Set<string>()

  for (const { name, text } of files) {
    for (const [index, line] of text.split(/\r?\n/).entries()) {
      if (!line.trim() || line.startsWith('#')) continue
      const setting = /^(name|english|language):(.*)$/.exec(line)
      if (setting) {
        settings.set(setting[1], setting[2].trim())
        continue
      }
      const refuse = (reason: string) => new Error(`${name}, line ${index + 1} ${reason}: ${line}`)
      const verse = readVerse(line)
      if (!verse) throw refuse('is no verse')
      for (let number = verse.verse; number <= verse.lastVerse; number++) {
        const place = `${verse.book} ${verse.chapter}:${number}`
        if (places.has(place)) throw refuse('repeats a verse')
        places.add(place)
      }
      verses.push(verse)
    }
  }

  const name = settings.get('name')
  const language = (settings.get('language') ?? 'zh') as Language
  if (!languages.includes(language))
    throw new Error(`the language is none of ${languages.join(', ')}: ${language}`)
  return {
    info: { chineseName: name, englishName: settings.get('english') ?? name, language },
    books: listBooks(language, verses),
    verses,
  }
}

/** All books, also those without a verse in this text. */
export function listBooks(language: Language, verses: readonly VerseEntry[]): BookEntry[] {
  const lastChapters = new Map<number, number>()
  for (const { book, chapter } of verses) {
    lastChapters.set(book, Math.max(chapter, lastChapters.get(book) ?? 0))
  }
  const convert = language === 'zh-Hant' ? Converter({ from: 'cn', to: 'tw' }) : (name: string) => name
  return canon.map(({ number, verseCounts, chinese, english }) => {
    const { name, shortName } = language === 'en' ? english : chinese
    return {
      number,
      name: convert(name),
      shortName: convert(shortName),
      // Some versions count the chapters of a few books otherwise.
      chapterCount: Math.max(verseCounts.length, lastChapters.get(number) ?? 0),
    }
  })
}

function readVerse(line: string): WrittenVerse | null {
  const parts = /^(.*?\D)\s*(\d+)[:：](\d+)(?:-(\d+))?\s+(¶?)\s*(.+)$/.exec(line.trim())
  if (!parts) return null
  const [, bookText, chapter, verse, lastVerse, paragraphMark, text] = parts
  const book = findBookNumber(bookText.trim())
  if (!book) return null
  return {
    book,
    chapter: Number(chapter),
    verse: Number(verse),
    lastVerse: Number(lastVerse ?? verse),
    text: text.trim(),
    ...(paragraphMark && { startsParagraph: true }),
  }
}
/** Every name under which a verse may give its book; Traditional ones are found through their Simplified form. */
const bookNumbers = new Map(
  canon.flatMap(({ number, chinese, english }) =>
    [chinese.name, chinese.shortName, english.name, english.shortName].map((name) => [name, number] as const),
  ),
)

let toSimplified: ((text: string) => string) | undefined

function findBookNumber(name: string): number | undefined {
  const known = bookNumbers.get(name)
  if (known) return known
  // Only made for a text that needs it: loading the characters takes a moment.
  toSimplified ??= Converter({ from: 'tw', to: 'cn' })
  return bookNumbers.get(toSimplified(name))
}
