import { toPlainWords } from '../../../bridge/plain-words'
import { hasOtherWords } from '../other-words'
import { parseFrontMatter } from './manuscript'
import { readSermon } from './preparation'
import { outlines } from './template-outlines'

/** Headings that many preachers have each week, beside those of the templates. */
const USUAL_HEADINGS =
  '前言|读经|经文|应用|结论|回应祷告|Introduction|Application|Conclusion|Prayer|Closing Prayer'

const RETURNING = new Set(
  [USUAL_HEADINGS.split('|'), ...Object.values(outlines).map((outline) => outline.split('\n'))]
    .flat()
    .map(toPlainWords),
)

/** Where a picture lies. One that is part of the text takes millions of letters. */
const ADDRESS = /\]\([^)]*(\)?)/g

/** What a sermon says, and no other one: without its notes, and without the lines that return each week. */
const readOwnLines = (manuscript: string): readonly string[] =>
  readSermon(parseFrontMatter(manuscript).body)
    .replace(ADDRESS, (address, end) => (end ? ']' : address))
    .split('\n')
    .map(toPlainWords)
    .filter((line) => !RETURNING.has(line))

/** One sentence. Of less than that everything may be corrected. */
const LEAST_LETTERS = 10

/** One text is held against several of before, and each of those often: every step of the history has one. */
const answers = new Map<string, boolean>()
let answeredFor = ''

/**
 * Whether the manuscript is that of another sermon, and not the same one corrected. Of a sermon that was deleted, or gave
 * way to an empty template, nothing is left either.
 */
export function isOtherSermon(before: string, now: string): boolean {
  if (now !== answeredFor) answers.clear()
  answeredFor = now
  const answer = answers.get(before) ?? compare(before, now)
  answers.set(before, answer)
  return answer
}

function compare(before: string, now: string): boolean {
  if (before === now) return false
  const [oldLines, lines] = [before, now].map(readOwnLines)
  const [old, current] = [oldLines, lines].map((text) => text.join(''))
  if (old.length < LEAST_LETTERS) return false
  if (current.length < LEAST_LETTERS) return current === ''
  // Asked after every few words: most of them stand where they stood, which is quickly seen.
  const known = new Set(oldLines)
  const kept = lines.filter((line) => known.has(line)).join('')
  return kept.length * 2 < current.length && hasOtherWords(old, current)
}
