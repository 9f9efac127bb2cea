/**
 * Chromium's display ids may have more digits than a number keeps, and the last ones tell two projectors of one model
 * apart. The first ones can go: they name the maker.
 */
export function readDisplayId(id: string): number {
  const number = Number(id)
  return Number.isSafeInteger(number) ? number : Number(BigInt.asUintN(53, BigInt(id)))
}
