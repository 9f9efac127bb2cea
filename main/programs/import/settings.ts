/** A number from the environment, or the usual one when it is missing, no number or not above 0. */
export function positiveSetting(name: string, usual: number): number {
  const value = Number(process.env[name])
  return Number.isFinite(value) && value > 0 ? value : usual
}
