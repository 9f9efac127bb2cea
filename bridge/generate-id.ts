const ID_DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz'

/** A short random identifier for items, profiles and widgets. */
export function generateId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(9)), (byte) => ID_DIGITS[byte % 36]).join('')
}
