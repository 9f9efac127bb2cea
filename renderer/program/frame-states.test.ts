import { expect, test } from 'vitest'
import { countBibleStops, showBibleStop, storeBibleFrames, takeBibleVerses } from './frame-states'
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
  expect(places(tried(slide, 3, 2, 6, 1))).toEqual([4])
  // From the next page on it is that page's verse.
  expect(places(tried(showBibleStop(tried(slide, 3), 0), 2, 1))).toEqual([0])
  // Undone, too, the change of size leaves it there.
  const past = bible('a', { hall: { frames: framesOf(2), currentFrame: 0, dirty: false } })
  expect(places(takeBibleVerses(past, tried(slide, 1)))).toEqual([2])
})

test('a verse that is taken out gives way to one before it, which then stays', () => {
  const slide = bible('a', { hall: { frames: framesOf(1), currentFrame: 4, dirty: true } })
  const shortened = storeBibleFrames(slide, 'hall', framesOf(1).slice(0, 2))
  expect([shortened, storeBibleFrames(shortened, 'hall', framesOf(1))].map(places)).toEqual([[1], [1]])
})

test('the output with the most screens leads, and every other shows its first verse', () => {
  const state = (verses: number) => ({ frames: framesOf(verses), currentFrame: 0, dirty: false })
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

test('the keys stop at every screen of each output, also where canvases of other shapes part the verses otherwise', () => {
  const state = (...starts: number[]) => {
    const frames = starts.map((startVerseIndex, index) => ({
      ...{ passageIndex: 0, startVerseIndex },
      endVerseIndex: (starts[index + 1] ?? 6) - 1,
    }))
    return { frames, currentFrame: 0, dirty: false }
  }
  let slide = bible('a', { hall: state(0, 4), stage: state(0, 1, 2) })
  const walk = [places(slide).join('')]
  for (let next = stepInside(slide, 1); next?.type === 'bible'; next = stepInside(slide, 1)) {
    slide = next
    walk.push(places(slide).join(''))
  }
  expect(walk).toEqual(['00', '01', '02', '12'])
})
