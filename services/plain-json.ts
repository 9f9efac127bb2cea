import type { IncomingMessage } from 'node:http'

/** No service comes near either. */
const DEEPEST = 500
const MOST_VALUES = 3_000_000

const [QUOTE, BACKSLASH, COMMA] = Buffer.from('"\\,')
const [OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('[]{}')

/**
 * Refuses JSON that takes minutes to read, or more memory than there is: long texts don't, but very many things do, and
 * things within things. Everybody else would have to wait for it.
 */
export function requirePlainJson(
  _request: IncomingMessage,
  _response: unknown,
  text: Buffer,
  encoding: string,
): void {
  // Other encodings hide what is counted here, and no program uses them.
  if (encoding !== 'utf-8' || !isPlain(text)) {
    // The reader gives failures a status of its own, but leaves this word.
    throw Object.assign(new Error('The JSON holds too much'), { type: 'entity.too.large' })
  }
}

export function isPlain(text: Buffer): boolean {
  let depth = 0
  let values = 0
  let isInText = false
  for (let at = 0; at < text.length; at++) {
    const byte = text[at]
    if (isInText) {
      if (byte === BACKSLASH) at += 1
      else if (byte === QUOTE) isInText = false
    } else if (byte === QUOTE) isInText = true
    else if (byte === COMMA) values += 1
    else if (byte === OPEN_LIST || byte === OPEN_RECORD) {
      values += 1
      depth += 1
      if (depth > DEEPEST) return false
    } else if (byte === CLOSE_LIST || byte === CLOSE_RECORD) depth -= 1
  }
  return values <= MOST_VALUES
}
