/*
 * Hashes the seed with a running count into a number from 0 to just under 1; an added draw shifts
 * all that follow.
 */
import { createHash } from 'node:crypto'

/** The same seed plays the same game again. */
export class Dice {
  private count = 0

  constructor(readonly seed: number) {}

  roll(): number {
    return (
      createHash('sha1')
        .update(`${this.seed} ${this.count++}`)
        .digest()
        .readUInt32BE() /
      2 ** 32
    )
  }

  below(limit: number): number {
    return Math.floor(this.roll() * limit)
  }

  pick<T>(choices: readonly T[]): T {
    return choices[this.below(choices.length)]
  }
}
