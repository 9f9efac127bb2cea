import MarkdownIt from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'

/** How a manuscript is read to go on with it: what its writing surface has no form for keeps its text. */
export const manuscriptParser = new MarkdownIt({ html: false })
  .use(cjkFriendly)
  // Of these the reader would take text away: indents, "~~", and lines such as "[^1]: 注释" that nothing refers to.
  .disable(['code', 'strikethrough', 'reference'])

// Addresses are written as they are read, whatever they lead to; only a page that shows them has to care.
manuscriptParser.validateLink = () => true
manuscriptParser.normalizeLink = (address) => address
manuscriptParser.normalizeLinkText = (address) => address

/** A link in a manuscript is read as its words and, where they don't say it, the address. */
export function describeAddress(address: string, words: string): string {
  const written = address.replace(/^mailto:/, '')
  return written && !words.includes(written) ? ` (${written})` : ''
}

/** Blanks to fill in are runs of underscores, and no emphasis: "v.__-__". */
manuscriptParser.inline.ruler.before('emphasis', 'blanks', (state, silent) => {
  const blanks = /^__+/.exec(state.src.slice(state.pos, state.posMax))
  if (!blanks) return false
  if (!silent) state.pending += blanks[0]
  state.pos += blanks[0].length
  return true
})

/** Nor is a line of nothing but blanks a rule. */
manuscriptParser.block.ruler.at(
  'hr',
  (state, line, _end, silent) => {
    const text = state.src.slice(state.bMarks[line] + state.tShift[line], state.eMarks[line])
    const isRule = /^(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,})$/.test(text)
    if (!isRule || state.sCount[line] - state.blkIndent >= 4) return false
    if (silent) return true
    state.line = line + 1
    state.push('hr', 'hr', 0)
    return true
  },
  { alt: ['paragraph', 'blockquote', 'list'] },
)
