import { beforeEach, describe, expect, test } from 'vitest'
import type { SermonSlide, Slide } from '../../bridge/records/program'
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

describe('what people have seen', () => {
  const showChosen = () => held().setHall(hallAt(held()))
  const begin = (slide: Slide, hasViewers = true) => {
    openProgram({ program: [notice('n'), slide, notice('m')], currentIndex: 1, hasViewers })
    showChosen()
    held().setCurrentIndex(2)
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
  ])('%s begins anew after its end, but not before their eyes, nor by a step back', (_name, slide, first) => {
    begin(slide)
    held().setCurrentIndex(1)
    expect(getPlace(held().program[1])).toBe(getPlace(slide))
    held().setCurrentIndex(2)
    showChosen()
    held().navigatePrev()
    expect(getPlace(held().program[1])).toBe(getPlace(slide))
    held().setCurrentIndex(0)
    held().navigateNext()
    expect(position()).toBe(first)
  })

  test.each<[string, Slide, boolean, () => void, string]>([
    ['left half-way, it goes on there', song('a', ['1', '2', '3'], 1), true, () => {}, '1:1'],
    ['nobody was there to see it', song('a', ['1', '2'], 1), false, () => {}, '1:1'],
    [
      'it got another verse since',
      song('a', ['1', '2'], 1),
      true,
      () => held().updateSlide('a', { sections: ['1', '2', '3'] }),
      '1:0',
    ],
    [
      'another song stands there, at a page that was picked',
      song('a', ['奇异恩典 何等甘甜', '我罪已得赦免'], 1),
      true,
      () => {
        held().updateSlide('a', { sections: ['耶和华是我的牧者', '我必不至缺乏'] })
        held().setCurrentSection('a', 1)
      },
      '1:1',
    ],
    [
      'it was left out and is back',
      song('a', ['1', '2'], 1),
      true,
      () => {
        held().removeSlide('a')
        performUndo()
      },
      '1:0',
    ],
    [
      'it comes after a place that isn’t filled',
      song('a', ['1', '2'], 1),
      true,
      () => {
        useProgramStore.setState({ program: held().program.with(0, notice('n', { placeholder: true })) })
        held().setCurrentIndex(0)
        useProgramStore.setState({ currentIndex: 1 })
      },
      '1:0',
    ],
  ])('%s', (_name, slide, hasViewers, change, expected) => {
    begin(slide, hasViewers)
    showChosen()
    change()
    if (held().currentIndex !== 1) held().setCurrentIndex(1)
    expect(position()).toBe(expected)
  })
})

test.each<[string, () => void, string]>([
  ['looked through', () => {}, '0:0'],
  ['looked through, and put to a page by hand', () => held().setCurrentSection('a', 1), '0:1'],
])('before the service, a song that was %s is found at the page that is wanted', (_name, pick, expected) => {
  openProgram({ program: [song('a', ['1', '2', '3']), notice('b')] })
  held().navigateNext()
  held().navigateNext()
  pick()
  held().setCurrentIndex(1)
  held().setCurrentIndex(0)
  expect(position()).toBe(expected)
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
    held().markBibleFramesDirty('b', 'y')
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

  test.each([
    [0, 10, 3],
    [0, -2, 0],
    [1, 2, 0],
  ])('on page %i a reveal count of %i is stored as %i', (page, count, expected) => {
    held().setSermonRevealCount('s', page, count)
    expect((held().program[1] as SermonSlide)._revealedCountByProjection).toEqual({ [page]: expected })
  })

  test('coming to an item starts its points anew, other cursors stay', () => {
    held().setSermonRevealCount('s', 0, 2)
    held().setCurrentPPTPage('d', 2)
    held().setCurrentIndex(1)
    expect(position()).toBe('1:0+0')
    held().setCurrentIndex(2)
    held().nextPPTPage()
    held().nextImagePage()
    expect(position()).toBe('2:2')
  })
})
