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
  [
    'verses around a chorus are corrected',
    ['1', CHORUS, '2', CHORUS, '3', CHORUS],
    3,
    ['one', CHORUS, '2', CHORUS, 'three', CHORUS],
    3,
  ],
  [
    'the chorus is corrected here, and the next verse',
    ['1', CHORUS, '2', CHORUS, '3'],
    1,
    ['1', 'C', 'two', CHORUS, '3'],
    1,
  ],
  [
    'a verse comes before it and it is corrected',
    ['Come', CHORUS, 'Come and sing', CHORUS],
    2,
    ['Come', CHORUS, 'Hear me', 'Come and ring', CHORUS],
    3,
  ],
  ['it is parted in two', ['1', 'Come and sing', '3'], 1, ['1', 'Come', 'and sing', '3'], 1],
  ['the song is sung from its beginning again', ['1', '2'], 1, ['1', '2', '1', '2'], 1],
])('the section on the screens stays there when %s', (_name, before, shown, sections, place) => {
  const store = openProgram({ program: [song('s', before, shown)] })
  const words = () => held().getCurrentProjectionData()?.content
  store.setWatchers({ isOnAir: true, isFollowed: true })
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

test('the section stays while the whole song is cut out and typed anew', () => {
  const store = openProgram({ program: [song('s', ['1', '2'], 1)] })
  store.setWatchers({ isOnAir: true, isFollowed: true })
  store.startEditing('s')
  store.updateEditingDraft({ title: 'Song s', sections: [] })
  expect(held().getCurrentProjectionData()?.content).toBe('2')
})

test('a verse that is to be sung twice turns no page on the screens', () => {
  const store = openProgram({ program: [song('s', ['1', '2'], 1)] })
  store.setWatchers({ isOnAir: true })
  store.duplicateSection('s', 0)
  expect(held().program).toMatchObject([{ sections: ['1', '1', '2'], currentSection: 2 }])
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
