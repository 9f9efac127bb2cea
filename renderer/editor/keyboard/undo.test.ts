/*
 * Checks that undo and redo step through edits of the content only, while the place in the
 * service, the active output and the open edit adapt to what is left. Each test opens a program,
 * changes it through the store's actions, steps back with `performUndo` and compares the state
 * from `held()`.
 */
import { expect, test } from 'vitest'
import {
  bible,
  deck,
  held,
  openProgram,
  screens,
  sermon,
  song,
  steer,
  video,
} from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { performRedo, performUndo } from '../../program/undo'

test('taking back an edit leaves the service where it stands', () => {
  const points = { projectionType: 'points', items: ['a', 'b'] } as const
  const store = openProgram({
    program: [song('a', ['1', '2', '3']), deck('d', 3, 1), video('v'), sermon('s', [points]), bible('b')],
  })
  store.initBibleFrames('b', 'x', screens(3).frames)
  for (const id of ['a', 'd', 'v', 's', 'b']) store.renameSlide(id, 'New')
  // The order a, d, v, s, b becomes d, v, s, b, a, so the index 4 set below means item `a`. After
  // the undo the same item has to be current at index 0.
  store.moveSlide(0, 4)

  store.setCurrentSection('a', 2)
  steer('v', { currentTime: 7, isPlaying: true })
  store.setBibleFrame('b', 'x', 2)
  store.setCurrentIndex(4)
  const place = () => {
    const { program, currentIndex } = held()
    const item = (id: string) => program.find((slide) => slide.id === id)
    return [program[currentIndex].id, item('a'), item('d'), item('v'), item('b')]
  }
  const stands = [
    'a',
    { currentSection: 2 },
    { currentPage: 1 },
    { playbackState: { currentTime: 7, isPlaying: true } },
    { framesByProfile: { x: { currentFrame: 2 } } },
  ]
  expect(place()).toMatchObject(stands)

  while (performUndo());
  expect(
    held()
      .program.map(({ id }) => id)
      .join(''),
  ).toBe('advsb')
  expect(held().program.some(({ title }) => title === 'New')).toBe(false)
  expect(place()).toMatchObject(stands)

  // Keeping the place is no edit of its own: everything can still be done again.
  while (performRedo());
  expect(held().program.every(({ title }) => title === 'New')).toBe(true)
  expect(place()).toMatchObject(stands)
  // Five renames and one move. Choosing a section, a frame or the current item and steering the
  // video add no step.
  expect(useProgramStore.temporal.getState().pastStates).toHaveLength(6)
})

test('a section that the undone song no longer has gives way to its last one', () => {
  const store = openProgram({ program: [song('a', ['1'])] })
  store.updateSlide('a', { sections: ['1', '2'] })
  // Index 1 exists only in the edited song; with one section left, the undo has to bring it down
  // to 0.
  store.setCurrentSection('a', 1)
  performUndo()
  expect(held().program).toMatchObject([{ sections: ['1'], currentSection: 0 }])
})

test('an output whose adding is taken back is no longer the one at hand', () => {
  openProgram({ program: [bible('b')] })
  held().addProfile({ name: 'Stage', canvasWidth: 1024, canvasHeight: 768 })
  held().setActiveProfile(held().profiles[0].id)
  // This single undo has to remove the output itself, so making it active must not count as a
  // step.
  performUndo()
  expect(held()).toMatchObject({ profiles: [], activeProfileId: null })
})

test('an edit ends with its item when the adding of the item is taken back', () => {
  const store = openProgram({ program: [] })
  store.addSlide({ type: 'announcement', title: 'a', content: '' })
  store.startEditing(held().program[0].id)
  // `startEditing` must not add a step either, and the id it stored would point to no item once
  // the slide is gone.
  performUndo()
  expect(held()).toMatchObject({ program: [], editingSlideId: null })
})

test('taking back an output that was just made returns to the built-in one', () => {
  const store = openProgram({ program: [] })
  store.addProfile({ name: 'Hall', canvasWidth: 1920, canvasHeight: 1080 })
  store.setActiveProfile(held().profiles[0].id)
  performUndo()
  expect(held().activeProfileId).toBeNull()
})
