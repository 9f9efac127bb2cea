/** So many letters forgive one slip: a letter too many, too few or another one. */
const LETTERS_PER_SLIP = 4
/** More would find what nobody meant. */
const MOST_SLIPS = 3

/** The fewest slips with which the wanted words stand somewhere in a text; null when they are too many to forgive. */
export function countSlips(text: string, wanted: string): number | null {
  const forgiven = Math.min(Math.floor(wanted.length / LETTERS_PER_SLIP), MOST_SLIPS)
  const length = wanted.length / (forgiven + 1)
  let fewest = forgiven + 1
  // However the slips are spread, one of these parts has none, and the others stand around it.
  for (let part = 0; part <= forgiven; part += 1) {
    const start = Math.floor(part * length)
    const sought = wanted.slice(start, Math.floor((part + 1) * length))
    for (let at = text.indexOf(sought); at >= 0; at = text.indexOf(sought, at + 1)) {
      const begin = at - start - forgiven
      const around = text.slice(Math.max(begin, 0), begin + wanted.length + 2 * forgiven)
      fewest = Math.min(fewest, compare(around, wanted))
    }
  }
  return fewest > forgiven ? null : fewest
}

/** The slips between the wanted words and the stretch of a text that is most like them. */
function compare(text: string, wanted: string): number {
  // For each place in the text: the slips of the letters so far, when their last one stands there.
  let slips = Array<number>(text.length + 1).fill(0)
  for (let count = 1; count <= wanted.length; count += 1) {
    const next = [count]
    for (let place = 1; place <= text.length; place += 1) {
      const isOther = wanted[count - 1] !== text[place - 1]
      next.push(Math.min(slips[place - 1] + Number(isOther), slips[place] + 1, next[place - 1] + 1))
    }
    slips = next
  }
  return Math.min(...slips)
}
