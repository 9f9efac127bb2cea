/**
 * Tells JSON that takes minutes to read, or more memory than there is: long texts don't, but very many things do, and
 * things within things. Everybody else would have to wait for it. Runs in another thread, too, where nothing of this file
 * is known.
 */
export function isPlain(text: Buffer): boolean {
  // No service comes near either.
  const DEEPEST = 500
  const MOST_VALUES = 3_000_000
  const [QUOTE, BACKSLASH, COMMA] = Buffer.from('"\\,')
  const [OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('[]{}')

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
