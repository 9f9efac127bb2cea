import { toPlainWords } from '../../bridge/plain-words'
import { hasOtherWords } from '../program/other-words'
import { rememberLast } from '../program/plain-data'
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
const ADDRESS = /\]\([^)]*\)/g

/** What a sermon says, and no other one: without its notes, and without the lines that return each week. */
const readOwnWords = (manuscript: string): string =>
  readSermon(parseFrontMatter(manuscript).body)
    .replace(ADDRESS, ']')
    .split('\n')
    .map(toPlainWords)
    .filter((line) => !RETURNING.has(line))
    .join('')

/** One sentence. Of less than that everything may be corrected. */
const LEAST_LETTERS = 10

/**
 * Whether the manuscript is that of another sermon, and not the same one corrected. Of a sermon that was deleted, or gave
 * way to an empty template, nothing is left either.
 */
export const isOtherSermon = rememberLast((before: string, now: string): boolean => {
  if (before === now) return false
  const [old, current] = [before, now].map(readOwnWords)
  const isEnough = ({ length }: string) => length >= LEAST_LETTERS
  return isEnough(old) && (current === '' || (isEnough(current) && hasOtherWords(old, current)))
})
