/** One line of the table: what the program needs, what it is measured by, and how near it should come. */
export interface BenchRow {
  readonly what: string
  readonly ours: string
  readonly yardstick: string
  readonly aim: string
}

const isShort = process.env.SELVANE_SHORT_BENCH === '1'

/** How often or how much is measured. The short form only shows that it still can be, and its figures mean nothing. */
export const amount = (usual: number, inShort = 1): number => (isShort ? inShort : usual)

export function median(numbers: readonly number[]): number {
  return numbers.toSorted((one, other) => one - other)[Math.floor(numbers.length / 2)]
}

export const medianSeconds = (times: readonly number[]) => `${median(times).toFixed(2)} s`
