import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import { DEFAULT_OUTPUT, type Slide } from '../../../bridge/records/program'
import { Dice } from '../../../scripts/torture/dice'
import { bible, deck, held, notice, openProgram, screens, sermon, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { performUndo } from '../../program/undo'
import { handleSectionClick, jumpTo, leafToSermonPage } from '../preview/pick-page'
import { beginRun, keepFilmsOnAir, useRoomSound } from './films-on-air'
import { keepOutputsInPlace } from './keep-in-place'
import { clearAll, projectCurrent, projectSoon, showOnNewWindows } from './on-air'
import { useProjectorStore } from './projector-store'
import { goToEnd, turnPage } from './turn-page'

/** Churches rehearse and then hold the service, begin with last week's file, and leave their screens open in between. */

let wall: string[] = []
const show = async ({ type, title, content }: ProjectionData) => {
  const verse = /verse 3:\d/.exec(content)?.[0]
  wall.push(type === 'ppt' ? `${title} ${content}` : (verse ?? content))
}
vi.stubGlobal('church', { projectSlide: show, clearProjector: async () => {}, broadcastVideoState: () => {} })
vi.stubGlobal('openOutputs', {
  takePlan: async () => {},
  keepFilms: () => {},
  recoverFilms: async () => ({ films: {} }),
})
vi.stubGlobal('sync', {
  updateProjectorState: async () => {},
  updateProjectorStateForProfile: async () => {},
})

const SERVICE: readonly Slide[] = [
  notice('welcome', { content: 'welcome' }),
  song('hymn', ['hymn 1', 'hymn 2', 'hymn 3']),
  bible('psalm', { [DEFAULT_OUTPUT]: screens(3) }),
  sermon('sermon', [{ content: 'sermon 1' }, { content: 'sermon 2' }, { content: 'sermon 3' }]),
  deck('deck', 2),
  song('last', ['last 1', 'last 2']),
]
const PAGES = [
  'welcome',
  ...['hymn 1', 'hymn 2', 'hymn 3'],
  ...['verse 3:1', 'verse 3:2', 'verse 3:3'],
  ...['sermon 1', 'sermon 2', 'sermon 3'],
  ...['Deck deck page-0.png', 'Deck deck page-1.png'],
  ...['last 1', 'last 2'],
]

let stops: (() => void)[]
beforeEach(() => {
  vi.useFakeTimers()
  wall = []
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  useRoomSound.setState({ isInRoom: false })
  openProgram({ program: SERVICE })
  stops = [keepOutputsInPlace(), keepFilmsOnAir()]
})
afterEach(() => {
  for (const stop of stops) stop()
  vi.useRealTimers()
})

const waits = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * 60_000 + 100)
const letPhonesCome = (isRunning: boolean, ...followed: string[]) =>
  useProjectorStore.getState().setSyncRunning(isRunning, followed)

/** The main process opens the window, and asks for its page. */
async function pressesF5(): Promise<void> {
  const { statuses, updateInstanceStatus } = useProjectorStore.getState()
  const isOpen = statuses[DEFAULT_OUTPUT]?.isOpen
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: !isOpen })
  if (!isOpen) await projectCurrent()
  await waits(0)
}

async function press(by: 'operator' | 'hall', direction: 1 | -1 = 1, times = 1): Promise<void> {
  for (let time = 0; time < times; time++) {
    turnPage({ by, direction })
    await waits(0)
  }
}

const chooses = async (id: string) => {
  held().setCurrentIndex(held().program.findIndex((slide) => slide.id === id))
  await waits(0)
}

/** With one key from here to the end. */
async function holdService(): Promise<string[]> {
  wall = []
  await pressesF5()
  await press('hall', 1, 20)
  return wall.filter((page, index) => page !== wall[index - 1])
}

test.each<[string, () => Promise<unknown>]>([
  [
    'the phone service was on, and the order was looked through before anybody came',
    async () => {
      letPhonesCome(true)
      await press('operator', 1, 20)
    },
  ],
  [
    'a preacher has practised on his phone',
    async () => {
      letPhonesCome(true, DEFAULT_OUTPUT)
      await projectCurrent()
      await press('hall', 1, 9)
      letPhonesCome(true)
    },
  ],
  [
    'everything was rehearsed on the screens',
    async () => {
      await holdService()
      await pressesF5()
    },
  ],
  [
    'a band has practised half of two songs',
    async () => {
      await pressesF5()
      for (const id of ['last', 'hymn', 'welcome']) {
        await chooses(id)
        projectSoon()
        await press('operator')
      }
      await pressesF5()
      await waits(2)
    },
  ],
  [
    'somebody follows on a phone since the rehearsal, and the overview is open',
    async () => {
      await holdService()
      letPhonesCome(true, DEFAULT_OUTPUT)
      await pressesF5()
      await waits(2)
      await chooses('welcome')
      held().toggleOverviewMode()
    },
  ],
])(
  'the service shows each page once, from the first to the last, also where %s',
  async (_before, rehearse) => {
    await rehearse()
    if (!held().overviewMode) await chooses('welcome')
    expect(await holdService()).toEqual(PAGES)
    expect(held().isDirty).toBe(false)
  },
)

test.each([1, 2, 3, 4, 5])(
  'the service shows each page once, whatever was done before it (game %i)',
  async (seed) => {
    const dice = new Dice(seed)
    const any = () => dice.pick(held().program).id
    const deeds: Record<string, () => unknown> = {
      'a key': () => press(dice.pick(['operator', 'hall'] as const), dice.pick([1, 1, 1, -1] as const)),
      'many keys': () => press('operator', 1, dice.below(12)),
      'a key that stays inside': () => turnPage({ by: 'operator', direction: 1, staysInside: true }),
      'a number': () => jumpTo(1 + dice.below(3)),
      'either end': () => goToEnd(dice.pick([1, -1] as const)),
      'a click': () => chooses(any()),
      'the button of an item': () => chooses(any()).then(projectSoon),
      'the overview': () => held().toggleOverviewMode(),
      'a look into a form': () => {
        held().startEditing(any())
        leafToSermonPage({ id: 'sermon' }, dice.below(3))
        held().stopEditing()
      },
      'an item that is left out by mistake': async () => {
        held().removeSlide(any())
        await press('hall', 1, dice.below(4))
        performUndo()
      },
      'a black wall': clearAll,
      F5: pressesF5,
      phones: () => letPhonesCome(dice.below(3) > 0, ...(dice.below(2) > 0 ? [DEFAULT_OUTPUT] : [])),
      'from the start': () => held().resetToStart(),
      'a while': () => waits(dice.below(3)),
    }
    const played: string[] = []
    for (let service = 0; service < 20; service++) {
      for (let deed = 0; deed < 15; deed++) {
        const [what, play] = dice.pick(Object.entries(deeds))
        played.push(what)
        await play()
        await waits(0)
      }
      if (useProjectorStore.getState().isAnyOpen()) await pressesF5()
      await waits(2)
      if (held().overviewMode) held().toggleOverviewMode()
      await chooses('hymn')
      await chooses('welcome')
      played.push('THE SERVICE')
      expect(await holdService(), `${seed}: ${played.slice(-17).join(', then ')}`).toEqual(PAGES)
    }
  },
)

const soon = notice('soon', { placeholder: true })

test.each<[string, () => void, string[]]>([
  [
    'a place that isn’t filled is chosen',
    () => useProgramStore.setState({ program: [soon, ...SERVICE.slice(1)] }),
    PAGES.slice(1),
  ],
  [
    'another file was opened, and the overview',
    () => {
      held().loadProgram({ ...held().getProgram(), program: [song('next', ['next 1', 'next 2'])] })
      held().toggleOverviewMode()
    },
    ['next 1', 'next 2'],
  ],
])('F5 shows no page that is left from before, where %s', async (_case, prepare, pages) => {
  letPhonesCome(true, DEFAULT_OUTPUT)
  await holdService()
  await pressesF5()
  await waits(2)
  await chooses('welcome')
  prepare()
  expect(await holdService()).toEqual(pages)
})

test.each([
  ['lit', async () => {}],
  ['black', clearAll],
])('a song that was practised to its end opens the service with its first verse (%s)', async (_wall, end) => {
  await chooses('hymn')
  await pressesF5()
  await press('operator', 1, 2)
  await end()
  await pressesF5()
  await waits(5)
  await chooses('welcome')
  await chooses('hymn')
  expect(await holdService()).toEqual(PAGES.slice(1))
})

test('a song that was looked through before anybody came begins with its first verse', async () => {
  letPhonesCome(true)
  await chooses('hymn')
  await press('operator', 1, 3)
  await chooses('welcome')
  await chooses('hymn')
  expect(await holdService()).toEqual(PAGES.slice(1))
})

test('a phone that has slept goes on from its page, whatever was looked at meanwhile', async () => {
  letPhonesCome(true, DEFAULT_OUTPUT)
  await chooses('hymn')
  await projectCurrent()
  await press('hall', 1, 2)
  letPhonesCome(true)
  await chooses('last')
  letPhonesCome(true, DEFAULT_OUTPUT)
  await press('hall')
  expect(held().hall?.slide?.id).toBe('psalm')
})

test('screens that were closed by mistake go on where they were', async () => {
  await pressesF5()
  await press('operator', 1, 2)
  await chooses('last')
  projectSoon()
  await pressesF5()
  await waits(0.5)
  await pressesF5()
  await chooses('hymn')
  projectSoon()
  await waits(0)
  expect(wall.at(-1)).toBe('hymn 2')
})

test('a song that was left at its end after the screens were closed by mistake begins with its first verse', async () => {
  await chooses('hymn')
  await pressesF5()
  await press('operator', 1, 2)
  await pressesF5()
  await waits(0.1)
  await chooses('last')
  await projectCurrent()
  await pressesF5()
  await chooses('hymn')
  projectSoon()
  await waits(0)
  expect(wall.at(-1)).toBe('hymn 1')
})

test('outputs that are opened again at once begin with what is chosen', async () => {
  await holdService()
  const { updateInstanceStatus } = useProjectorStore.getState()
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: false })
  held().setCurrentIndex(0)
  beginRun()
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: true })
  await showOnNewWindows([])
  wall = ['welcome']
  await press('hall', 1, 20)
  expect(wall).toEqual(PAGES)
})

test('a song that is sung once more begins where it was left, and a step back leads to its end', async () => {
  await pressesF5()
  await chooses('hymn')
  await press('operator', 1, 3)
  handleSectionClick({ id: 'hymn' }, 1)
  await waits(0)
  await chooses('welcome')
  await press('operator')
  await chooses('hymn')
  await press('operator')
  expect(wall.at(-1)).toBe('hymn 2')

  await press('operator', 1, 2)
  expect(wall.at(-1)).toBe('verse 3:1')
  await chooses('hymn')
  await press('hall', -1)
  expect(wall.at(-1)).toBe('hymn 3')
})

test.each([
  ['goes on after the last page of a rehearsal', async () => {}, ['next 1']],
  ['leaves a black wall black until the next press', clearAll, []],
])('a file whose first place is still empty %s', async (_what, prepare, seen) => {
  await holdService()
  await prepare()
  wall = []
  const program = [soon, song('next', ['next 1', 'next 2'])]
  held().loadProgram({ ...held().getProgram(), program })
  await waits(0)
  expect(wall).toEqual(seen)
  await press('hall')
  expect(wall.at(-1)).toBe(seen.length > 0 ? 'next 2' : 'next 1')
  expect(held().currentIndex).toBe(1)
})
