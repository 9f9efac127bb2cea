import type { BibleVerse } from '../../bridge/records/program'
import { unescapeHtml } from '../program/scripture-html'
import { verseLabel } from '../program/verse-numbers'

/** The plain text of what stands on a page. Nothing for words with a look of their own. */
function readWords(content: string): string | undefined {
  const text = content.replace(/<\/?p>|<br>/g, '')
  return text.includes('<') ? undefined : unescapeHtml(text)
}

/**
 * Whether a quotation has the very words of these verses, letter by letter, and if so, whether their numbers stand before
 * them. Blanks and new lines between two verses make no difference.
 */
export function compareWords(
  content: string,
  verses: readonly BibleVerse[],
): 'with numbers' | 'without numbers' | 'other words' {
  let rest = readWords(content)?.trimStart()
  if (rest === undefined) return 'other words'
  let numbers = 0
  for (const verse of verses) {
    const [number, label] = /^(\d+(?:-\d+)?)[.．]?\s*/.exec(rest) ?? []
    if (number && label === verseLabel(verse)) {
      numbers++
      rest = rest.slice(number.length)
    }
    const words = verse.Scripture.replace(/<[^<>]*>/g, '').trim()
    if (!rest.startsWith(words)) return 'other words'
    rest = rest.slice(words.length).trimStart()
  }
  if (rest || (numbers > 0 && numbers < verses.length)) return 'other words'
  return numbers > 0 ? 'with numbers' : 'without numbers'
}
