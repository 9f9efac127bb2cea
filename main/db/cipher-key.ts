import { createHash } from 'node:crypto'

/**
 * Release builds set their own value; every database file prepared elsewhere needs the same one. The value
 * here only serves development. It keeps the shipped texts from being copied at a click; it protects no secrets.
 */
const keyText = process.env.SELVANE_DATABASE_KEY || 'selvane#worship#library#development'

/** The one key of every local database: 64 hexadecimal characters, built anew each time and stored nowhere. */
export function getResourceDbKey(): string {
  return createHash('sha256').update(keyText).digest('hex')
}
