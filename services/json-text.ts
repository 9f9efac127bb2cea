import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setImmediate } from 'node:timers/promises'
import type { Response } from 'express'

/** Letters. So many keep nobody waiting, also with thirty texts on their way. */
const MOST_AT_ONCE = 200_000

/** A text, or one that is read piece by piece while it is sent. */
type Part = string | Iterable<string>

/**
 * JSON that is kept as it came, so that nobody reads megabytes only to write them again. Pieces are sent one after
 * another, and others have their turn in between.
 */
export class JsonText {
  private readonly parts: readonly Part[]
  constructor(...parts: readonly Part[]) {
    this.parts = parts
  }

  /** of what is at hand already, in letters */
  get length(): number {
    return this.parts.reduce((sum, part) => sum + (typeof part === 'string' ? part.length : 0), 0)
  }

  private *pieces(): Generator<string> {
    for (const part of this.parts) {
      if (typeof part === 'string') yield part
      else yield* part
    }
  }

  static of(value: unknown): string {
    return value instanceof JsonText ? [...value.pieces()].join('') : JSON.stringify(value)
  }

  async send(response: Response): Promise<void> {
    response.type('json')
    // Whoever hangs up has seen enough.
    await pipeline(Readable.from(this.inTurns(), { highWaterMark: 1 }), response).catch(() =>
      response.destroy(),
    )
  }

  /** A fast line takes everything at once, and would leave nobody a turn. */
  private async *inTurns() {
    let sent = 0
    for (const piece of this.pieces()) {
      yield piece
      sent += piece.length
      if (sent < MOST_AT_ONCE) continue
      await setImmediate()
      sent = 0
    }
  }
}
