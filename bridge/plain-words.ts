/// <reference path="./characters.d.ts" />
import characters from 'opencc-js/dict/TSCharacters'

/** People write the one for the other, whatever script they use. */
const ALSO_WRITTEN = '祢你|妳你|祂他|牠它|著着|藉借|唯惟|甚什'

const otherForms = new Map(
  [...characters.split('|'), ...ALSO_WRITTEN.split('|')].map((entry) => {
    const [letter, plain] = [...entry.replaceAll(' ', '')]
    return [letter, plain]
  }),
)
const LETTER_WITH_OTHER_FORM = new RegExp(`[${[...otherForms.keys()].join('')}]`, 'gu')
const NO_LETTERS = /[^\p{L}\p{N}]+/gu

/**
 * A text as it is compared when somebody searches: without marks, blanks and accents, in small letters and Simplified
 * characters. "Holy, Holy!" and "holy holy" are the same, and so are "奇異恩典" and "奇异恩典".
 */
export const toPlainWords = (text: string): string =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(NO_LETTERS, '')
    .replace(LETTER_WITH_OTHER_FORM, (letter) => otherForms.get(letter) ?? letter)

/** The same for a search with "%" for any letters and "_" for any one, as databases understand them. */
export const toPlainPattern = (wanted: string): string =>
  wanted
    .split(/([%_])/)
    .map((part, index) => (index % 2 === 1 ? part : toPlainWords(part)))
    .join('')

/**
 * Where the wanted words stand in a text that is given letter by letter: the first letter and the one behind the last.
 * Marks and blanks between them belong to the place. What has no letters is looked for as it is.
 */
export function findWords(letters: readonly string[], wanted: string): [start: number, end: number][] {
  const words = toPlainWords(wanted)
  const forms = words ? letters.map(toPlainWords) : letters
  // The letter in which each character of the compared text lies.
  const places = forms.flatMap((form, index) => Array<number>(form.length).fill(index))
  const [text, sought] = [forms.join(''), words || wanted]
  const found: [number, number][] = []
  if (!sought) return found
  for (let at = text.indexOf(sought); at >= 0; at = text.indexOf(sought, at + sought.length)) {
    found.push([places[at], places[at + sought.length - 1] + 1])
  }
  return found
}
