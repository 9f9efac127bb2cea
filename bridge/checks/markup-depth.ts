const MAX_DEPTH = 300
const MAX_SEARCH = 10_000_000
/** "1 < 2" in a manuscript with photos inside is no attack, and read to its end in a moment. */
const FEW = 20

/** They need no end, so they don't nest by standing one after another. */
const SIDE_BY_SIDE = /^(?:br|hr|img|wbr|col|p|li|td|th|tr|tbody|thead|option)$/i

/** Whether a browser can draw a text as markup in no time. Thousands of tags inside one another freeze the window. */
export function isShallowMarkup(text: string): boolean {
  // For each "<" without an end, whoever looks for tags reads on to the end of the text.
  const rest = text.slice(text.lastIndexOf('>') + 1)
  const unended = rest.split('<').length - 1
  if (unended > FEW && unended * rest.length > MAX_SEARCH) return false
  const start = /<(\/?)([a-z][a-z0-9]*)/gi
  let depth = 0
  for (let tag = start.exec(text); tag; tag = start.exec(text)) {
    const end = text.indexOf('>', start.lastIndex)
    if (end < 0) return true
    start.lastIndex = end + 1
    const [, isEnd, name] = tag
    if (text[end - 1] === '/' || SIDE_BY_SIDE.test(name)) continue
    depth = isEnd ? Math.max(0, depth - 1) : depth + 1
    if (depth > MAX_DEPTH) return false
  }
  return true
}
