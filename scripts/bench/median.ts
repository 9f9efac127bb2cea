/**
 * Takes the middle of a sorted copy: 1, 2, 3, 4 give 3.
 */
export function median(numbers: readonly number[]): number {
  return numbers.toSorted((one, other) => one - other)[Math.floor(numbers.length / 2)]
}
