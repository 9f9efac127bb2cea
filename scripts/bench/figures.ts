/** One line of the table: what the program needs, what it is measured by, and how near it should come. */
export interface BenchRow {
  readonly what: string
  readonly ours: string
  readonly yardstick: string
  readonly aim: string
}

export function median(numbers: readonly number[]): number {
  return numbers.toSorted((one, other) => one - other)[Math.floor(numbers.length / 2)]
}

export const medianSeconds = (times: readonly number[]) => `${median(times).toFixed(2)} s`
