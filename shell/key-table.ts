import type { KeyInput, KeyRow } from './types'

/** A row as the page's script gets it. */
interface KeyRowText {
  readonly id: number
  readonly key: string
  readonly mod?: KeyRow['mod']
  readonly shift?: KeyRow['shift']
  readonly alt?: KeyRow['alt']
  readonly repeat?: boolean
}

let lastId = 0

/**
 * Rows of one window or of the whole program. The page's script holds the table and decides at once, before the
 * page sees the key; only the press itself is reported here.
 */
export class KeyTable {
  #rows: { id: number; row: KeyRow }[] = []

  set(rows: readonly KeyRow[]): void {
    this.#rows = rows.map((row) => ({ id: ++lastId, row }))
  }

  toTexts(): KeyRowText[] {
    return this.#rows.map(({ id, row: { key, mod, shift, alt, repeat } }) => ({
      id,
      key,
      mod,
      shift,
      alt,
      repeat,
    }))
  }

  /** Nothing happens for a row that was replaced while the key was on its way. */
  press(id: number, input: KeyInput): void {
    this.#rows.find((entry) => entry.id === id)?.row.press(input)
  }
}

/** Keys that work in every window of the program; a window's own table comes first. */
export const sharedKeys = new KeyTable()
