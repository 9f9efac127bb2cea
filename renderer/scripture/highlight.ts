import { escapeHtml, renderScriptureHtml } from '../program/scripture-html'

const TAGS = /(<[^>]+>)/

/** Verse markup in which every occurrence of the keyword is marked. Tags and entities stay whole. */
export function highlightKeyword(scripture: string, keyword: string): string {
  const markup = renderScriptureHtml(scripture)
  const wanted = escapeHtml(keyword.trim())
  if (!wanted) return markup
  const pattern = new RegExp(`(${wanted.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')})|&#?\\w+;`, 'gi')
  return markup
    .split(TAGS)
    .map((part) => {
      if (TAGS.test(part)) return part
      return part
        .replaceAll('<', '&lt;')
        .replace(pattern, (text, found) =>
          found ? `<mark class="bible-search-highlight">${found}</mark>` : text,
        )
    })
    .join('')
}
