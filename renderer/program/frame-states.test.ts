/*
 * Checks how a reading keeps its place when its verses are divided into screens anew, and how
 * several outputs move through it together. `framesOf` and `framesFrom` divide six verses, counted
 * from 0, in different ways; `storeBibleFrames` puts a new division into an output, and
 * `showBibleStop` turns to a place. The results are compared as lists of current screens, one
 * number for each output.
 */
import { describe, expect, test } from 'vitest'
import type { BibleSlide } from '../../bridge/records/program'
import {
  countBibleStops,
  hasUnseenVerses,
  showBibleStop,
  storeBibleFrames,
  takeBibleVerses,
} from './frame-states'
import { stepInside } from './navigation'
import { bible } from './samples.fixture'

const places = ({ framesByProfile = {} }: ReturnType<typeof bible>) =>
  Object.values(framesByProfile).map((state) => state.currentFrame)

/** A screen for every so many verses of six. */
const framesOf = (verses: number) =>
  Array.from({ length: 6 / verses }, (_, index) => ({
    passageIndex: 0,
    startVerseIndex: index * verses,
    endVerseIndex: (index + 1) * verses - 1,
  }))

// With three verses to a screen, screen 1 begins with verse 3, which is screen 3 when each verse
// has its own. The other way round, verse 5 lies on screen 1 of the larger ones.
test.each([
  ['larger', 3, 1, 1, 3],
  ['smaller', 1, 5, 3, 1],
])('%s text keeps the first verse on show', (_name, versesBefore, before, versesNow, now) => {
  const slide = bible('a', { hall: { frames: framesOf(versesBefore), currentFrame: before, dirty: true } })
  expect(places(storeBibleFrames(slide, 'hall', framesOf(versesNow)))).toEqual([now])
})

test('however many sizes are tried, the verse that was turned to stays on show', () => {
  const slide = bible('a', { hall: { frames: framesOf(1), currentFrame: 4, dirty: true } })
  const tried = (start: typeof slide, ...sizes: number[]) =>
    sizes.reduce((now, verses) => storeBibleFrames(now, 'hall', framesOf(verses)), start)
  // Verse 4 has to be remembered apart from the screen. If each size started from the first verse
  // on show, the screen with all six would lead to verse 0.
  expect(places(tried(slide, 3, 2, 6, 1))).toEqual([4])
  // From the next page on it is that page's verse.
  expect(places(tried(showBibleStop(tried(slide, 3), 0), 2, 1))).toEqual([0])
  // Undone, too, the change of size leaves it there.
  const past = bible('a', { hall: { frames: framesOf(2), currentFrame: 0, dirty: false } })
  // The earlier state had two verses to a screen and stood at the first. It takes over verse 4
  // from the later one, which lies on its screen 2.
  expect(places(takeBibleVerses(past, tried(slide, 1)))).toEqual([2])
})

test('a verse that is taken out gives way to one before it, which then stays', () => {
  const slide = bible('a', { hall: { frames: framesOf(1), currentFrame: 4, dirty: true } })
  const shortened = storeBibleFrames(slide, 'hall', framesOf(1).slice(0, 2))
  // Verse 4 is gone, so verse 1, the last one left, takes its place. When the verses come back,
  // the reading doesn't jump to 4 again.
  expect([shortened, storeBibleFrames(shortened, 'hall', framesOf(1))].map(places)).toEqual([[1], [1]])
})

test('the output with the most screens leads, and every other shows its first verse', () => {
  const state = (verses: number) => ({ frames: framesOf(verses), currentFrame: 0, dirty: false })
  // The output `closed` has the most screens, six, but isn't among the outputs handed in. So it
  // doesn't set the number of stops, yet it moves along.
  const slide = bible('a', { hall: state(3), stage: state(2), closed: state(1) })
  const walk = (outputs: string[]) => {
    const steps = [...Array(countBibleStops(slide, outputs)).keys()]
    return steps.map((step) => places(showBibleStop(slide, step, outputs)).join(''))
  }
  expect([walk(['hall', 'stage']), walk(['hall'])]).toEqual([
    ['000', '012', '124'],
    ['000', '113'],
  ])
})

describe('two outputs of other shapes', () => {
  // A screen ends just before the next begins, and the last at verse 5: 0 and 4 give the verses 0
  // to 3 and 4 to 5.
  const framesFrom = (...starts: number[]) =>
    starts.map((startVerseIndex, index) => ({
      ...{ passageIndex: 0, startVerseIndex },
      endVerseIndex: (starts[index + 1] ?? 6) - 1,
    }))
  const state = (...starts: number[]) => ({ frames: framesFrom(...starts), currentFrame: 0, dirty: false })
  const step = (slide: BibleSlide) => stepInside(slide, 1) as BibleSlide | undefined

  test('the keys stop at every screen of each', () => {
    const walk: string[] = []
    const start = bible('a', { hall: state(0, 4), stage: state(0, 1, 2) })
    // Ends when `stepInside` has no further place. The first three stops turn the stage while the
    // hall still shows verses 0 to 3; the last turns the hall to verse 4.
    for (let slide: BibleSlide | undefined = start; slide; slide = step(slide)) {
      walk.push(places(slide).join(''))
    }
    expect(walk).toEqual(['00', '01', '02', '12'])
  })

  test('one that gets other letters goes on with the others, and shows what its people haven’t seen', () => {
    const shown = showBibleStop(bible('a', { hall: state(0, 3), stage: state(0, 1, 2) }), 2)
    expect(places(shown)).toEqual([0, 2])
    // The hall has shown verses 0 to 2 and the stage stands at verse 2, so the hall's new division
    // opens where verse 2 lies.
    const restyled = (...starts: number[]) => storeBibleFrames(shown, 'hall', framesFrom(...starts))
    expect(places(restyled(0, 2, 4))).toEqual([1, 2])
    // On a single screen the hall suddenly has verses 3 to 5 before it, which it hasn't seen.
    // Divided at 0, 2 and 3 it shows verse 2 alone, which it has, and nothing has to wait.
    const isWaiting = (slide: BibleSlide) => hasUnseenVerses(slide, shown, 1, ['hall', 'stage'])
    // Now all of it stands on one screen, and the next key would leave the passage.
    expect([restyled(0), restyled(0, 2, 3)].map(isWaiting)).toEqual([true, false])
  })
})
