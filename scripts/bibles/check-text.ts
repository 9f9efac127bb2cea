/*
 * Checks a written Bible text against the canon in two independent ways: one lists what is wrong
 * in the verses that are there, the other sums up which verses are not. Both read entries that may
 * span several verses, from verse to lastVerse, and change nothing.
 */
import { Converter } from 'opencc-js'
import { canon } from '../../bridge/canon'
import type { WrittenBible } from './plain-text'

/** The converter would exchange them, though Simplified texts have them, too. */
const IN_BOTH_SCRIPTS = new Set('藉著乾繸坏覆鐏')

/**
 * What is wrong with the form of a Simplified Chinese text: letters that don't belong there, and verses that the
 * chapter doesn't have.
 */
export function findFaults({ verses }: WrittenBible): string[] {
  const toSimplified = Converter({ from: 't', to: 'cn' })
  return verses.flatMap(({ book, chapter, verse, lastVerse, text }) => {
    const { verseCounts, chinese } = canon[book - 1]
    const place = `${chinese.shortName} ${chapter}:${verse}`
    // Split into whole characters, as the text is below, so that rare letters count as one. The
    // comparison by position needs a conversion that keeps their number.
    const simplified = [...toSimplified(text)]
    const traditional = [...text].filter(
      (letter, index) => letter !== simplified[index] && !IN_BOTH_SCRIPTS.has(letter),
    )
    // A check that finds nothing yields false and is filtered out. A chapter that the book doesn't
    // have counts as having 0 verses, so its verses are reported, too.
    return [
      lastVerse > (verseCounts[chapter - 1] ?? 0) && `${place} is more than the chapter has`,
      /[a-z]/i.test(text) && `${place} has Latin letters`,
      traditional.length > 0 && `${place} has Traditional letters: ${traditional.join('')}`,
    ].filter((fault) => typeof fault === 'string')
  })
}

/** What the text still lacks, in as few words as possible: "利, 民 1-3, 太 5:4 5:7-9". */
export function findGaps({ verses }: WrittenBible): string {
  // An entry for 太 5:7-9 adds "40 5:7", "40 5:8" and "40 5:9"; verses written twice count once.
  const written = new Set<string>()
  for (const { book, chapter, verse, lastVerse } of verses) {
    for (let number = verse; number <= lastVerse; number++) written.add(`${book} ${chapter}:${number}`)
  }
  return canon
    .map(({ number: book, chinese, verseCounts }) => {
      const missing = verseCounts.map((count, index) =>
        numbersUpTo(count).filter((verse) => !written.has(`${book} ${index + 1}:${verse}`)),
      )
      const whole = numbersUpTo(verseCounts.length).filter(
        (chapter) => missing[chapter - 1].length === verseCounts[chapter - 1],
      )
      if (whole.length === verseCounts.length) return chinese.shortName
      // Chapters that lack everything are left out here, as they are already named by their number
      // alone.
      const single = missing.flatMap((gaps, index) =>
        whole.includes(index + 1) ? [] : asRanges(gaps).map((range) => `${index + 1}:${range}`),
      )
      const gaps = [...asRanges(whole), ...single]
      return gaps.length > 0 ? `${chinese.shortName} ${gaps.join(' ')}` : ''
    })
    .filter(Boolean)
    .join(', ')
}

const numbersUpTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

/**
 * Expects ascending numbers: 4, 7, 8, 9 become "4" and "7-9". An empty list gives no ranges.
 */
function asRanges(numbers: readonly number[]): string[] {
  const ranges: [first: number, last: number][] = []
  for (const number of numbers) {
    const range = ranges.at(-1)
    if (range?.[1] === number - 1) range[1] = number
    else ranges.push([number, number])
  }
  return ranges.map(([first, last]) => (first === last ? `${first}` : `${first}-${last}`))
}
