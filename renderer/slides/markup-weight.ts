/** More than the largest table of a sermon has, and drawn in a moment. */
const MOST_NODES = 50_000

/** They have no content, whether they are ended or not. */
const EMPTY = /^(?:br|hr|img|wbr|col|input)$/i
/** One ends where the next begins. */
const IN_A_ROW = /^(?:p|li|td|th|tr|tbody|thead|option)$/i

/**
 * Whether a browser would take long to read a text as markup. Tags inside one another, thousands deep, or some that
 * nothing ends and that it repeats in every line below, hold up each window that draws them.
 */
export function isHeavyMarkup(markup: string): boolean {
  const open: string[] = []
  let nodes = 0
  for (const [, end, name] of markup.matchAll(/<(\/?)([a-z][^\s<>/]*)/gi)) {
    // An end in the wrong place ends nothing for certain.
    if (end) {
      if (open.at(-1) === name) open.pop()
      continue
    }
    nodes += 1 + open.length
    if (nodes > MOST_NODES) return true
    if (!EMPTY.test(name) && !(IN_A_ROW.test(name) && open.at(-1) === name)) open.push(name)
  }
  return false
}
