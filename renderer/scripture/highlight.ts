import { findWords } from '../../bridge/plain-words'
import { renderScriptureHtml } from '../program/scripture-html'

const TAGS = /(<[^>]+>)/
/** An entity is the one letter that it shows. */
const LETTERS = /&#?\w+;|./gsu
const SHOWN: Readonly<Record<string, string>> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"' }
const ENTITY = /^&.+;$/

/** Verse markup in which every occurrence of the keyword is marked. Tags and entities stay whole. */
export function highlightKeyword(scripture: string, keyword: string): string {
  const wanted = keyword.trim()
  return renderScriptureHtml(scripture)
    .split(TAGS)
    .map((part) => (TAGS.test(part) ? part : markWords(part.replaceAll('<', '&lt;'), wanted)))
    .join('')
}

function markWords(text: string, wanted: string): string {
  const letters = text.match(LETTERS) ?? []
  const shown = letters.map((letter) => SHOWN[letter] ?? letter.replace(ENTITY, ' '))
  for (const [start, end] of findWords(shown, wanted)) {
    letters[start] = `<mark class="bible-search-highlight">${letters[start]}`
    letters[end - 1] += '</mark>'
  }
  return letters.join('')
}
