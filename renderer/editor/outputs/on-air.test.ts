import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DisplayInfo, ProjectionData } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { held, notice, openProgram, output, song } from '../../program/samples.fixture'
import { keepOutputsInPlace } from './keep-in-place'
import { clearAll, isAnotherOnAir, isOnScreens, keepPageOnAir, projectCurrent } from './on-air'
import { useProjectorStore } from './projector-store'
import { moveOutput } from './use-projector'

const projectSlide = vi.fn(async (_page: ProjectionData) => {})
const clearProjector = vi.fn(async () => {})
vi.stubGlobal('church', { projectSlide, clearProjector })

let stop: () => void

beforeEach(async () => {
  vi.useFakeTimers()
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), isOpen: true }, true)
  openProgram({ program: [song('a', ['one', 'two'], 1), notice('b')] })
  stop = keepOutputsInPlace()
  await projectCurrent()
  vi.clearAllMocks()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

/** The words that the screen gets after a change. */
async function shownAfter(change: () => void | Promise<void>): Promise<string[]> {
  await change()
  await vi.runAllTimersAsync()
  return projectSlide.mock.calls.map(([page]) => page.content)
}

const type = (word: string) => {
  held().startEditing('a')
  held().updateEditingDraft({ title: 'Song a', sections: ['one', word] })
}

test.each<[string, () => void | Promise<void>, string[]]>([
  ['half-typed words stay with the operator', () => type('tw'), []],
  [
    'a finished edit reaches the screen',
    () => {
      type('too')
      held().updateSlide('a', { sections: ['one', 'too'] })
      held().stopEditing()
    },
    ['too'],
  ],
  [
    'it does so while another item is looked at, which stays off the screen',
    () => {
      held().setCurrentIndex(1)
      held().updateSectionContent('a', 1, 'too')
    },
    ['too'],
  ],
  ['what lies over the page waits', () => held().addSlideWidget('a', { type: 'marquee' } as never), []],
  ['an edit of another item says nothing new', () => held().updateSlide('b', { title: 'Tea' }), []],
  [
    'a screen that was cleared stays dark',
    async () => {
      await clearAll()
      held().updateSectionContent('a', 1, 'too')
    },
    [],
  ],
])('%s', async (_name, change, expected) => {
  expect(await shownAfter(change)).toEqual(expected)
})

test('with the live switch on, a cancelled edit leaves nothing on the screen', async () => {
  useProjectorStore.getState().setSyncEnabled(true)
  type('tw')
  await projectCurrent()
  expect(projectSlide.mock.lastCall?.[0].content).toBe('tw')
  expect((await shownAfter(() => held().cancelEditing())).at(-1)).toBe('two')
})

test('after a look at an output of another shape, the built-in one fills the display again', async () => {
  openProgram({
    program: [notice('a')],
    profiles: [{ ...output('Stage'), canvasWidth: 1024, canvasHeight: 768 }],
  })
  const display = { id: 2, logicalWidth: 1280, logicalHeight: 720 } as DisplayInfo
  useProjectorStore.setState({ projectorPlace: 2, availableDisplays: [display] })
  const canvasOf = async (outputId: string | null) => {
    held().setActiveProfile(outputId)
    await projectCurrent()
    const page = projectSlide.mock.lastCall?.[0]
    return [page?.canvasWidth, page?.canvasHeight]
  }
  expect([await canvasOf('Stage'), await canvasOf(null)]).toEqual([
    [1024, 768],
    [1280, 720],
  ])
})

test('another programme takes the screen, and an empty one clears it for the next', async () => {
  const open = (program: Parameters<typeof openProgram>[0]['program']) => () => void openProgram({ program })
  expect(await shownAfter(open([song('c', ['three'])]))).toEqual(['three'])
  await shownAfter(open([]))
  expect(clearProjector).toHaveBeenCalledOnce()
  expect((await shownAfter(open([song('d', ['four'])]))).at(-1)).toBe('four')
})

test('a programme that nobody here has asked for stays off the screen until somebody projects it', async () => {
  const { mark, program } = held()
  const arrive = () => {
    // The same service, with a word put right.
    openProgram({ program: [notice('b'), song('a', ['won', 'too'])], profiles: [output('Stage')] })
    keepPageOnAir()
  }
  expect(await shownAfter(arrive)).toEqual([])
  // Nor does a film in it steer the one that is running there.
  expect([isOnScreens('a'), isAnotherOnAir('a')]).toEqual([false, true])
  // Taken back, the old one is where it was for the hall, whatever the operator was looking at.
  const takeBack = () => void openProgram({ mark, program, currentIndex: 1 })
  expect(await shownAfter(takeBack)).toEqual([])

  await shownAfter(arrive)
  held().setCurrentIndex(1)
  expect(await shownAfter(projectCurrent)).toEqual(['won'])

  // From then on it is one like any other.
  const { mark: visitor, program: guests } = held()
  await shownAfter(() => void openProgram({ program: [song('c', ['three'])] }))
  const comeBack = () => void openProgram({ mark: visitor, program: guests, currentIndex: 1 })
  expect((await shownAfter(comeBack)).slice(-2)).toEqual(['three', 'won'])
})

test('a window that moves to another display takes along its page, whatever has come from a phone', async () => {
  const projectSlideTo = vi.fn(async (_output: string, _page: ProjectionData) => {})
  vi.stubGlobal('church', {
    ...{ projectSlide, projectSlideTo, clearProjector },
    closeProjectorInstance: async () => {},
    openProjectorOnDisplay: async () => {},
  })
  useProjectorStore.setState({ isOpen: false, instances: { [DEFAULT_OUTPUT]: true } })
  openProgram({ program: [song('a', ['won', 'too'])] })
  keepPageOnAir()
  await vi.runAllTimersAsync()
  projectSlideTo.mockClear()
  await shownAfter(() => moveOutput(DEFAULT_OUTPUT, 2))
  expect(projectSlideTo.mock.calls.map(([, page]) => page.content)).toEqual(['two'])
})
