import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Response } from 'express'

/**
 * JSON that is kept as it came, so that nobody reads megabytes only to write them again. Pieces are sent one after
 * another, and others have their turn in between.
 */
export class JsonText {
  private readonly pieces: readonly string[]
  constructor(...pieces: readonly string[]) {
    this.pieces = pieces
  }

  static of(value: unknown): string {
    return value instanceof JsonText ? value.pieces.join('') : JSON.stringify(value)
  }

  async send(response: Response): Promise<void> {
    response.type('json')
    // Whoever hangs up has seen enough.
    await pipeline(Readable.from(this.pieces), response).catch(() => response.destroy())
  }
}
