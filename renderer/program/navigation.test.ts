import { beforeEach, describe, expect, test } from 'vitest'
import type { SermonSlide, Slide } from '../../bridge/records/program'
import { bible, deck, held, notice, openProgram, screens, sermon, song } from './samples.fixture'
import { useProgramStore } from './store'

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
