import type { BibleBook } from '../../bridge/records'
import { type ParsedReference, parseReference } from './bible/reference'

/**
 * Reads several references, one a line or parted by semicolons; commas part the verses of one reference.
 * Pieces that name no passage are left out.
 */
export function parseMultipleReferences(input: string, books: readonly BibleBook[]): ParsedReference[] {
  return input.split(/[\r\n;；]/).flatMap((piece) => parseReference(piece, books) ?? [])
}
