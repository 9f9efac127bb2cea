/** So many letters forgive one slip. */
const LETTERS_PER_SLIP = 4

export const countForgivenSlips = (words: string) => Math.floor([...words].length / LETTERS_PER_SLIP)

/**
 * How many letters have to be changed, added or left out before the wanted words stand somewhere in a text; null when
 * they are more than can be forgiven.
 */
export function countSlips(text: string, wanted: string): number | null {
  const letters = [...wanted]
  const forgiven = countForgivenSlips(wanted)
  // However the slips are spread, one of so many parts has none. Only around such a part the letters are compared.
  const size = letters.length / (forgiven + 1)
  let fewest = forgiven + 1
  for (let part = 0; part <= forgiven; part += 1) {
    const start = Math.floor(part * size)
    const sought = letters.slice(start, Math.floor((part + 1) * size)).join('')
    for (let at = text.indexOf(sought); at >= 0 && fewest > 1; at = text.indexOf(sought, at + 1)) {
      const from = Math.max(at - start - forgiven, 0)
      fewest = Math.min(fewest, compare(text.slice(from, at - start + letters.length + forgiven), letters))
    }
  }
  return fewest > forgiven ? null : fewest
}

/** The fewest slips between the wanted letters and any stretch of a text. */
function compare(text: string, wanted: readonly string[]): number {
  // For each end of a stretch in the text, the slips of the wanted letters so far.
  let slips = Array<number>([...text].length + 1).fill(0)
  for (const [row, letter] of wanted.entries()) {
    const next = [row + 1]
    for (const [column, other] of [...text].entries())
      next.push(Math.min(slips[column] + (letter === other ? 0 : 1), slips[column + 1] + 1, next[column] + 1))
    slips = next
  }
  return Math.min(...slips)
}
