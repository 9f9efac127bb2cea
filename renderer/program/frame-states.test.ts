import { expect, test } from 'vitest'
import { getBibleLogicalCursor, stepBibleFrames, storeBibleFrames } from './frame-states'
import { bible, screens } from './samples.fixture'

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

test('outputs that have drifted apart leave out no screen, and the item ends when all are at their end', () => {
  let slide = bible('a', { hall: screens(6, 3), stage: screens(5, 1) })
  const seen = [places(slide)]
  while (getBibleLogicalCursor(slide) < 5) {
    slide = stepBibleFrames(slide, 1)
    seen.push(places(slide))
  }
  expect(seen).toEqual([
    [3, 1],
    [4, 2],
    [5, 3],
    [5, 4],
  ])
  expect(places(stepBibleFrames(bible('b', { hall: screens(6, 5), stage: screens(2, 1) }), -1))).toEqual([
    4, 1,
  ])
})
