import { Converter } from 'opencc-js'
import type { BibleText } from '../../main/library/bible-writer'
import { listBooks } from './plain-text'

/** Where the dictionary takes a word of the Bible for another one: what it writes, and what the Bible has. */
const corrections: readonly (readonly [wrong: string, right: string])[] = []

/** The same version in Traditional characters. */
export function toTraditionalVersion({ verses }: BibleText, name: string, englishName: string): BibleText {
  const convert = Converter({ from: 'cn', to: 't' })
  const correct = (text: string) =>
    corrections.reduce((corrected, [wrong, right]) => corrected.replaceAll(wrong, right), text)
  return {
    info: { chineseName: name, englishName, language: 'zh-Hant' },
    books: listBooks('zh-Hant', verses),
    verses: verses.map((verse) => ({ ...verse, text: correct(convert(verse.text)) })),
  }
}
