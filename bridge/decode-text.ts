/** What no text has. New lines that are read with their bytes in the wrong order become such signs. */
const NO_TEXT = /[^\P{C}\p{Cf}\p{Co}\s]/u

const MARKS = { 'utf-16le': [0xff, 0xfe], 'utf-16be': [0xfe, 0xff] } as const
const ORDERS = ['utf-16le', 'utf-16be'] as const

/**
 * The text of a file from any computer, without the mark with which some begin it. Nothing for a picture or a slide deck,
 * which would become a page of signs without end.
 */
export function decodeText(bytes: Uint8Array): string | undefined {
  const marked = ORDERS.find((order) => MARKS[order].every((byte, index) => bytes[index] === byte))
  if (marked) {
    const text = new TextDecoder(marked).decode(bytes)
    return text.includes('\0') ? undefined : text
  }
  // Only two bytes for each letter leave some empty.
  if (bytes.includes(0))
    return ORDERS.map((order) => decodeStrictly(bytes, order)).find((text) => text && !NO_TEXT.test(text))
  // Older Chinese Windows editors write in the system's own encoding.
  return decodeStrictly(bytes, 'utf-8') ?? new TextDecoder('gb18030').decode(bytes)
}

function decodeStrictly(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}
