import { say } from '../say'
import { DamagedProgram } from './damaged-program'

/** A service of many hours with long sermons stays far below each of these. */
export const MAX_JSON_BYTES = 64 * 1024 * 1024
const MAX_DEPTH = 100
const MAX_VALUES = 2_000_000

/** Reads text that somebody else may have written to bring a reader to its knees. Throws `DamagedProgram` then. */
export function parseForeignJson(text: string): unknown {
  if (text.length > MAX_JSON_BYTES) throw new DamagedProgram(say('program-too-large'))
  refuseCostly(text)
  try {
    // Some editors begin their files with an unseen mark.
    return JSON.parse(text.replace(/^\ufeff/, ''))
  } catch (cause) {
    throw new DamagedProgram(say('program-damaged'), { cause })
  }
}

/** Brackets and short values cost a parser a thousand times what they cost a file. */
function refuseCostly(text: string): void {
  let depth = 0
  let values = 0
  for (let at = 0; at < text.length; at++) {
    const character = text.charCodeAt(at)
    if (character === QUOTE) {
      at = endOfString(text, at)
    } else if (character === OPEN_LIST || character === OPEN_RECORD) {
      depth += 1
      values += 1
      if (depth > MAX_DEPTH) throw new DamagedProgram(say('program-too-deep'))
    } else if (character === CLOSE_LIST || character === CLOSE_RECORD) {
      depth -= 1
    } else if (character === COMMA) {
      values += 1
    }
    if (values > MAX_VALUES) throw new DamagedProgram(say('program-too-large'))
  }
}

const [QUOTE, BACKSLASH, OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD, COMMA] = [...'"\\[]{},'].map(
  (character) => character.charCodeAt(0),
)

function endOfString(text: string, start: number): number {
  let end = text.indexOf('"', start + 1)
  while (end > 0 && isEscaped(text, end)) end = text.indexOf('"', end + 1)
  return end < 0 ? text.length : end
}

function isEscaped(text: string, at: number): boolean {
  let backslashes = 0
  while (text.charCodeAt(at - 1 - backslashes) === BACKSLASH) backslashes += 1
  return backslashes % 2 === 1
}
