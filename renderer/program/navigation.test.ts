import { beforeEach, describe, expect, test } from 'vitest'
import type { Slide } from '../../bridge/records/program'
import { getPlace } from './cursors'
import { hallAt } from './hall'
import { bible, deck, held, notice, openProgram, screens, sermon, song } from './samples.fixture'
import { useProgramStore } from './store'
import { performUndo } from './undo'

/** Where the programme stands: the item, and the place inside it. */
function position(): string {
  const { program, currentIndex } = held()
  return `${currentIndex}:${place(program[currentIndex])}`
}

function place(slide: Slide | undefined): string {
  switch (slide?.type) {
    case 'lyrics':
      return String(slide.currentSection)
    case 'ppt':
      return String(slide.currentPage)
    case 'bible':
      return Object.values(slide.framesByProfile ?? {})
        .map((state) => state.currentFrame)
        .join('/')
    case 'sermon':
      return `${slide.currentProjectionIndex}+${slide._revealedCountByProjection?.[slide.currentProjectionIndex] ?? '-'}`
    default:
      return ''
  }
}

function walk(step: () => boolean): string[] {
  const positions = [position()]
  while (step()) positions.push(position())
  return positions
}

const points = { projectionType: 'points', items: ['a', 'b', 'c'] } as const

describe('stepping on to the end and back', () => {
  test.each<[string, Slide[], string[], string[]]>([
    [
      'keeps the place where a song was left',
      [song('a', ['1', '2'], 1), song('b', ['1', '2', '3'], 1), notice('c')],
      ['0:1', '1:1', '1:2', '2:'],
      ['2:', '1:2', '1:1', '1:0', '0:1', '0:0'],
    ],
    [
      'passes through empty and unmeasured items',
      [song('a', []), bible('b'), deck('c', 1), bible('d', { x: screens(1) })],
      ['0:0', '1:', '2:0', '3:0'],
      ['3:0', '2:0', '1:', '0:0'],
    ],
    [
      'moves all outputs of a Bible item together',
      [bible('a', { wide: screens(3), narrow: screens(5) })],
      ['0:0/0', '0:1/1', '0:2/2', '0:2/3', '0:2/4'],
      ['0:2/4', '0:2/3', '0:2/2', '0:1/1', '0:0/0'],
    ],
    [
      'reveals points one by one and skips hidden pages',
      [sermon('a', [{}, points, { hidden: true }, { projectionType: 'heading' }])],
      ['0:0+-', '0:1+0', '0:1+1', '0:1+2', '0:1+3', '0:3+-'],
      ['0:3+-', '0:1+0', '0:0+-'],
    ],
    [
      'enters a sermon at a page that the hall may see',
      [notice('a'), sermon('b', [{ hidden: true }, points, {}]), notice('c')],
      ['0:', '1:1+0', '1:1+1', '1:1+2', '1:1+3', '1:2+-', '2:'],
      ['2:', '1:2+-', '1:1+0', '0:'],
    ],
    [
      'passes a sermon without visible pages',
      [notice('a'), sermon('b', [{ hidden: true }]), notice('c')],
      ['0:', '1:0+-', '2:'],
      ['2:', '1:0+-', '0:'],
    ],
  ])('%s', (_name, program, there, back) => {
    const { navigateNext, navigatePrev } = openProgram({ program })
    expect(walk(navigateNext)).toEqual(there)
    expect(walk(navigatePrev)).toEqual(back)
    expect(held().isDirty).toBe(false)
    expect(useProgramStore.temporal.getState().pastStates).toHaveLength(0)
  })
})

describe('where an item begins', () => {
  const showChosen = () => held().setHall(hallAt(held()))
  const show = (index: number) => {
    held().setCurrentIndex(index)
    showChosen()
  }

  test.each<[string, Slide, string]>([
    ['a song', song('a', ['1', '2', '3'], 2), '1:0'],
    ['a deck', deck('a', 3, 2), '1:0'],
    ['a reading', bible('a', { wide: screens(2, 1), narrow: screens(3, 2) }), '1:0/0'],
    [
      'a sermon',
      {
        ...sermon('a', [{ hidden: true }, {}, points, { hidden: true }]),
        ...{ currentProjectionIndex: 2, _revealedCountByProjection: { 2: 3 } },
      },
      '1:1+-',
    ],
  ])(
    '%s that is left at its last page is at its first, and a step back shows its end',
    (_name, slide, first) => {
      openProgram({ program: [notice('n'), slide, notice('m')], currentIndex: 1, hasViewers: true })
      showChosen()
      held().setCurrentIndex(2)
      // It is still before people.
      expect(getPlace(held().program[1])).toBe(getPlace(slide))
      showChosen()
      held().setCurrentIndex(1)
      expect(position()).toBe(first)
      held().setCurrentIndex(2)
      held().navigatePrev()
      expect(getPlace(held().program[1])).toBe(getPlace(slide))
      held().setCurrentIndex(0)
      held().navigateNext()
      expect(position()).toBe(first)
    },
  )

  const twoVerses = song('a', ['奇异恩典 何等甘甜', '我罪已得赦免'], 1)
  const another = ['耶和华是我的牧者', '我必不至缺乏']

  test.each<[string, () => void, place: number, afterAStepBack: number]>([
    ['sung to its end', () => show(2), 0, 1],
    [
      'sung once more, and left half-way',
      () => {
        held().updateSlide('a', { sections: ['1', '2', '3', '4'] })
        held().setCurrentSection('a', 3)
        for (const item of [1, 2, 1]) show(item)
        held().setCurrentSection('a', 1)
        for (const item of [1, 2]) show(item)
      },
      1,
      1,
    ],
    [
      'sung to its end, and begun once more',
      () => {
        for (const item of [2, 1, 2]) show(item)
      },
      0,
      0,
    ],
    [
      'given another verse since',
      () => {
        show(2)
        held().updateSlide('a', { sections: [...twoVerses.sections, '靠主恩典'] })
      },
      0,
      2,
    ],
    [
      'replaced by another one since',
      () => {
        show(2)
        held().updateSlide('a', { sections: another })
      },
      0,
      0,
    ],
    [
      'left out at its end, and brought back since',
      () => {
        held().removeSlide('a')
        show(1)
        performUndo()
        show(2)
      },
      0,
      0,
    ],
    [
      'corrected, or looked into, at its end',
      () => {
        useProgramStore.setState({ hall: null })
        held().startEditing('m')
        held().stopEditing()
      },
      1,
      1,
    ],
  ])('a song that was %s', (_name, leave, place, afterAStepBack) => {
    const placeOfSong = () => getPlace(held().program[1])
    openProgram({ program: [notice('n'), twoVerses, notice('m')], currentIndex: 1, hasViewers: true })
    showChosen()
    leave()
    expect(placeOfSong()).toBe(place)
    held().navigatePrev()
    expect(placeOfSong()).toBe(afterAStepBack)
  })

  test('a run begins at beginnings, but for what is chosen, and goes on where it was after a slip of the hand', () => {
    const songs = ['a', 'b', 'c'].map((id) => song(id, ['1', '2', '3'], 1))
    const places = () => held().program.map((slide) => getPlace(slide))
    openProgram({ program: songs, hasViewers: true })
    showChosen()
    held().setCurrentIndex(1)
    const last = held()
    held().leaveHall()
    expect(places()).toEqual([1, 1, 0])
    held().beginRun([], false, last)
    expect(places()).toEqual([1, 1, 1])
    held().beginRun([], false)
    expect(places()).toEqual([0, 1, 0])
    expect(held().isDirty).toBe(false)
    expect(useProgramStore.temporal.getState().pastStates).toHaveLength(0)
  })
})

test.each([-1, 3])('nothing moves without a current item (index %i)', (currentIndex) => {
  const { navigateNext, navigatePrev } = openProgram({ program: [notice('a')], currentIndex })
  expect([navigateNext(), navigatePrev()]).toEqual([false, false])
})

test('from a hidden page that was picked by hand, steps go to its visible neighbours', () => {
  const pages = [{}, { hidden: true }, { hidden: true, ...points }, {}]
  const { navigateNext, navigatePrev, setSermonProjectionIndex } = openProgram({
    program: [sermon('a', pages)],
  })
  setSermonProjectionIndex('a', 2)
  navigateNext()
  expect(position()).toBe('0:3+-')
  setSermonProjectionIndex('a', 2)
  navigatePrev()
  expect(position()).toBe('0:0+-')
  setSermonProjectionIndex('a', 1)
  held().setCurrentIndex(0)
  expect(position()).toBe('0:1+-')
})

test('a song shortened behind its cursor comes back with its last section', () => {
  const { navigatePrev } = openProgram({ program: [song('a', ['1', '2'], 4)] })
  navigatePrev()
  expect(position()).toBe('0:1')
})

describe('cursor actions', () => {
  beforeEach(() => {
    const program = [bible('b', { x: screens(3), y: screens(5) }), sermon('s', [points, {}]), deck('d', 3)]
    openProgram({ program })
  })

  test.each([
    [99, '0:2/2'],
    [-1, '0:0/0'],
  ])('Bible screen %i of an output is one that it has, and the others follow it', (index, expected) => {
    held().setBibleFrame('b', 'x', index)
    expect(position()).toBe(expected)
  })

  test('measuring again keeps the screen as far as there are screens, and a new output joins the others', () => {
    held().setBibleFrame('b', 'x', 4)
    held().initBibleFrames('b', 'y', screens(2).frames)
    held().initBibleFrames('b', 'new', screens(4).frames)
    expect(held().program[0]).toMatchObject({
      framesByProfile: {
        x: { currentFrame: 2 },
        y: { currentFrame: 1, dirty: false },
        new: { currentFrame: 2 },
      },
    })
  })

  test('coming to an item starts its points anew, other cursors stay', () => {
    openProgram({ program: [sermon('s', [points, {}]), notice('a'), deck('d', 3, 1)] })
    held().navigateNext()
    held().setCurrentIndex(1)
    held().setCurrentIndex(0)
    expect(position()).toBe('0:0+0')
    held().setCurrentIndex(2)
    expect(position()).toBe('2:1')
  })
})
