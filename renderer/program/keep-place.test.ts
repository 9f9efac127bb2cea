import { expect, test } from 'vitest'
import { DEFAULT_OUTPUT } from '../../bridge/records/program'
import { bible, held, openProgram, passage, song } from './samples.fixture'
import { performUndo } from './undo'

const CHORUS = 'c'

test.each([
  ['verses before it are left out', ['1', CHORUS, '2', CHORUS, '3'], 4, ['2', CHORUS, '3'], 2],
  ['a verse comes before it', ['1', '2', '3'], 1, ['0', '1', '2', '3'], 2],
  ['the verses are sung in another order', ['1', '2', '3', '4'], 3, ['4', '1', '2'], 0],
  ['a word in it is corrected', ['1', '2', '3'], 1, ['1', 'two', '3'], 1],
  ['only one of two like choruses is corrected', ['1', CHORUS, '2', CHORUS], 1, ['1', 'C', '2', CHORUS], 1],
  ['the song is sung from its beginning again', ['1', '2'], 1, ['1', '2', '1', '2'], 1],
])('the section on the screens stays there when %s', (_name, before, shown, sections, place) => {
  const store = openProgram({ program: [song('s', before, shown)] })
  const words = () => held().getCurrentProjectionData()?.content
  store.setOnAir(true, true)
  store.startEditing('s')
  store.updateEditingDraft({ title: 'Song s', sections })
  expect(words()).toBe(sections[place])

  store.updateSlide('s', { sections })
  store.stopEditing()
  expect(held().program).toMatchObject([{ sections, currentSection: place }])
  expect(words()).toBe(sections[place])

  performUndo()
  expect(held().program).toMatchObject([{ sections: before, currentSection: shown }])
})

test('the last section gives way to the one before it when it goes', () => {
  openProgram({ program: [song('s', ['1', '2', '3'], 2)] }).updateSlide('s', { sections: ['1', '2'] })
  expect(held().getCurrentProjectionData()).toMatchObject({ content: '2', slideIndex: 1, totalSlides: 2 })
})

test('a passage stays on the screens when one before it is taken out, and when that is undone', () => {
  const [first, second, third] = [passage(1, 1), passage(2, 1), passage(3, 1)]
  // One screen for each passage.
  const measured = (count: number) =>
    Array.from({ length: count }, (_, passageIndex) => ({
      passageIndex,
      startVerseIndex: 0,
      endVerseIndex: 0,
    }))
  const shown = () => held().getCurrentProjectionData()?.title
  const store = openProgram({ program: [{ ...bible('b'), passages: [first, second, third] }] })
  store.initBibleFrames('b', DEFAULT_OUTPUT, measured(3))
  store.setBibleFrame('b', DEFAULT_OUTPUT, 1)
  const before = shown()
  expect(before).toContain(second.reference)

  store.updateSlide('b', { passages: [second, third] })
  store.initBibleFrames('b', DEFAULT_OUTPUT, measured(2))
  expect(shown()).toBe(before)
  performUndo()
  expect(shown()).toBe(before)
})
