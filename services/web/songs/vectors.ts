import { createHash } from 'node:crypto'
import { Converter } from 'opencc-js'
import { readMeanings } from './meanings'

/** The first places are for meanings, one each; the others are shared by everything else that is said. */
const MEANING_PLACES = 128
const WORD_PLACES = 128
export const DIMENSIONS = MEANING_PLACES + WORD_PLACES

/** How much the meanings count beside the very words. */
const MEANING_SHARE = 0.7
const LONGEST_CHINESE_WORD = 6
const LONGEST_ENGLISH_PHRASE = 4
const SHARE_OF_SINGLE_CHARACTERS = 0.3

/** Words that say nothing about a song. */
const FILLERS = new Set(
  `a an and as at be been but by can do for from had has have he her him his i if in into is it its let may me my no
  nor not o of oh on or our shall she so song songs that the thee their them then there these they thine this thou
  thy to tis until up upon us was we were what when where which who will with would you your about`
    .split(/\s+/)
    .map(stem),
)
const FILLING_CHARACTERS = new Set('的了在是我你他她它们这那有和与就都也不要把被给向从到一首歌关于适合唱')

let toSimplified: ((text: string) => string) | undefined

/** One form for what people write in different ways: small letters, Simplified characters, words without endings. */
function normalise(text: string): string {
  const small = text.toLowerCase().replaceAll(/['’]/g, '')
  // Building the converter takes a quarter of a second, and English needs none.
  if (/\p{Script=Han}/u.test(small)) toSimplified ??= Converter({ from: 't', to: 'cn' })
  return (toSimplified?.(small) ?? small).replaceAll(/[a-z]+/g, stem).trim()
}

/** "Praising" and "praises" are one word here; what is left of it need not be one. */
function stem(word: string): string {
  return word
    .replace(/(?<=..)ie[sd]$/, 'y')
    .replace(/([^s])s$/, '$1')
    .replace(/(?<=...)(?:ing|edst|eth|est|ed|ly)$/, '')
    .replace(/(?<=...)e$/, '')
}

const { meaningsOf, weights, table } = readMeanings(normalise)
if (weights.length > MEANING_PLACES) throw new Error('There are more meanings than places for them')

/** To be raised when the vectors are made in another way. */
const RECIPE = 1

/** Vectors of different models can't be compared, so whoever keeps some fetches them anew when this changes. */
export const MODEL = `meanings-${RECIPE}-${createHash('sha256').update(table).digest('hex').slice(0, 8)}`

/**
 * Turns a text into numbers so that texts which mean the same lie close together, as far as that goes without a
 * language model: known words count for what they mean, all others for themselves.
 */
export function makeVector(text: string): number[] {
  const meanings = new Float64Array(MEANING_PLACES)
  const words = new Float64Array(WORD_PLACES)

  for (const run of normalise(text).match(/\p{Script=Han}+|[a-z]+(?: [a-z]+)*/gu) ?? []) {
    const isChinese = /\p{Script=Han}/u.test(run)
    const parts = isChinese ? [...run] : run.split(' ')
    addMeanings(meanings, parts, isChinese)
    for (const word of isChinese ? pairsOf(parts) : parts.filter((part) => !FILLERS.has(part))) {
      words[placeOf(word)] += 1
    }
  }

  const meaningLength = dampen(meanings)
  const wordLength = dampen(words)
  if (!meaningLength && !wordLength) return []
  // A text without known words still has all its weight.
  const meaningShare = !wordLength ? 1 : meaningLength ? MEANING_SHARE : 0
  const scale = (values: Float64Array, length: number, share: number) =>
    Array.from(values, (value) => (length ? round((value / length) * Math.sqrt(share)) : 0))
  return [...scale(meanings, meaningLength, meaningShare), ...scale(words, wordLength, 1 - meaningShare)]
}

/** Adds what the known words mean. The longest word counts, not those that its parts would make. */
function addMeanings(meanings: Float64Array, parts: readonly string[], isChinese: boolean): void {
  const glue = isChinese ? '' : ' '
  const longest = isChinese ? LONGEST_CHINESE_WORD : LONGEST_ENGLISH_PHRASE
  let start = 0
  while (start < parts.length) {
    let end = Math.min(start + longest, parts.length)
    const read = () => meaningsOf.get(parts.slice(start, end).join(glue))
    let known = read()
    while (!known && end > start + 1) {
      end -= 1
      known = read()
    }
    // A single character is part of many words that mean something else.
    const share = isChinese && end === start + 1 ? SHARE_OF_SINGLE_CHARACTERS : 1
    for (const meaning of known ?? []) meanings[meaning] += weights[meaning] * share
    start = end
  }
}

/** Chinese has no spaces between its words, and most have two characters. */
const pairsOf = (characters: readonly string[]) =>
  characters
    .slice(1)
    .map((character, index) => [characters[index], character])
    .filter((pair) => !pair.some((character) => FILLING_CHARACTERS.has(character)))
    .map((pair) => pair.join(''))

/** What is said ten times isn't ten times as important. Answers the length of the whole. */
function dampen(values: Float64Array): number {
  let sum = 0
  for (const [place, value] of values.entries()) {
    values[place] = Math.log1p(value)
    sum += values[place] ** 2
  }
  return Math.sqrt(sum)
}

function placeOf(word: string): number {
  let hash = 2166136261
  for (let index = 0; index < word.length; index += 1) {
    hash = Math.imul(hash ^ word.charCodeAt(index), 16777619)
  }
  return (hash >>> 0) % WORD_PLACES
}

/** Four digits are plenty, and the vectors travel as text. */
const round = (value: number) => Math.round(value * 10_000) / 10_000
