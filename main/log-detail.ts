/**
 * What only helps whoever works on the program: the steps of the background work, with SELVANE_DEBUG set. The log of
 * everybody else is for people.
 */
export function logDetail(...values: unknown[]): void {
  if (process.env.SELVANE_DEBUG) console.log(...values)
}
