import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setImmediate } from 'node:timers/promises'
import type { Response } from 'express'

/** Letters. So many keep nobody waiting, also with thirty texts on their way. */
const MOST_AT_ONCE = 200_000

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
    await pipeline(Readable.from(this.inTurns()), response).catch(() => response.destroy())
  }

  /** A fast line takes everything at once, and would leave nobody a turn. */
  private async *inTurns() {
    let sent = 0
    for (const piece of this.pieces) {
      yield piece
      sent += piece.length
      if (sent < MOST_AT_ONCE) continue
      await setImmediate()
      sent = 0
    }
  }
}
