// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { BibleSlide, Slide } from '../../../bridge/records/program'
import {
  bible,
  deck,
  held,
  notice,
  openProgram,
  output,
  passage,
  screens,
  sermon,
  song,
} from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { useNumberBuffer, usePreviewKeys } from '../keyboard/use-preview-keys'
import { keepOutputsInPlace } from '../outputs/keep-in-place'
import { projectCurrent } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { openWindows } from '../outputs/windows.fixture'
import { useDisplayedStyle } from './displayed'
import { handleOverviewItemClick } from './pick-page'
import { useBibleFrames } from './use-bible-frames'

/**
 * Stands in for the sending of a page and resolves at once; the tests count its calls and read the
 * page from its argument.
 */
const projectSlide = vi.fn(async (_page: { content: string; slideIndex?: number }) => {})
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal('openOutputs', { takePlan: async () => {} })
vi.stubGlobal('church', { projectSlide, onEscape: () => {} })
// Idle work is accepted but not run, so no test gets measurements from quiet moments unless it
// puts its own queue here.
vi.stubGlobal('requestIdleCallback', () => 0)
vi.stubGlobal('cancelIdleCallback', () => {})
Object.defineProperty(document, 'fonts', { value: { check: () => true } })

let root: Root
/**
 * Preview writes these two while rendering, so that tests can read what the hooks gave from
 * outside React.
 */
const digits = { shown: '' }
const look = { fontSize: 0 }

/**
 * Runs the real hooks for keys, Bible screens and style in one component that draws nothing.
 */
function Preview() {
  usePreviewKeys()
  useBibleFrames()
  digits.shown = useNumberBuffer()
  look.fontSize = useDisplayedStyle().text.fontSize
  return null
}

beforeEach(() => {
  // Comes before the mount, so that timers started by the hooks already run on the fake clock.
  vi.useFakeTimers()
  useProjectorStore.setState({ ...openWindows('__default__'), syncEnabled: false, syncRunning: false })
  root = createRoot(document.createElement('div'))
  act(() => root.render(<Preview />))
})
afterEach(() => {
  // Unmounts while the fake clock is still in place, so the hooks clear their timers on the clock
  // that made them.
  act(() => root.unmount())
  vi.useRealTimers()
})

/** Opens a programme, shows what is chosen and forgets what was sent for it. */
async function open(program: Slide[], fields: Parameters<typeof openProgram>[0] = {}) {
  await act(async () => {
    openProgram({ program, ...fields })
    await projectCurrent()
  })
  await settle()
}

/** Lets the projection come to rest and tells how often it was sent. */
async function settle(): Promise<number> {
  // The async variant also lets promises go on between timers, which sending needs; the 10 ms pass
  // on the fake clock only.
  await act(() => vi.advanceTimersByTimeAsync(10))
  // The count has to be read before the mock is cleared. Clearing forgets the calls but keeps the
  // implementation, so each settle counts only what was sent since the last one.
  const { length } = projectSlide.mock.calls
  projectSlide.mockClear()
  return length
}

async function press(keys: string): Promise<number> {
  // Keys are parted by spaces, which is why the space bar has a sign of its own. Signs outside the
  // table go through as they are: "1 3 ↵" presses 1, 3 and Enter. Each press has its own act, so
  // the next one meets the state that it left.
  for (const key of keys.split(' ')) {
    const name = { '→': 'ArrowRight', '←': 'ArrowLeft', '↵': 'Enter', '␣': ' ' }[key] ?? key
    act(() => {
      window.dispatchEvent(new KeyboardEvent('keydown', { key: name }))
    })
  }
  return settle()
}

/**
 * The current screen of each output, in the order in which the outputs are stored.
 */
const frames = (slide: Slide) =>
  Object.values((slide as BibleSlide).framesByProfile ?? {}).map((state) => state.currentFrame)

/**
 * Reduces the current item to the one value that its keys move: a section, a page, a list of
 * screens per output, or for a sermon the page with the number of points revealed on it. Other
 * kinds give their index in the programme.
 */
function place(): unknown {
  const { program, currentIndex } = held()
  const slide = program[currentIndex]
  switch (slide?.type) {
    case 'lyrics':
      return slide.currentSection
    case 'ppt':
      return slide.currentPage
    case 'bible':
      return frames(slide)
    case 'sermon':
      return [
        slide.currentProjectionIndex,
        slide._revealedCountByProjection?.[slide.currentProjectionIndex] ?? 0,
      ]
    default:
      return currentIndex
  }
}

/**
 * Outputs with 5, 3 and 4 screens. Typing 5 asks for index 4, which is cut to 4, 2 and 3; a step
 * back from the furthest asks for 3 and gives 3, 2 and 3.
 */
const psalm = () => ({ ...bible('b', { a: screens(5), b: screens(3), c: screens(4) }), passages: [] })
/**
 * Four pages, the second with two points and the third hidden. The first space goes to index 1,
 * the next two reveal a point each, and the fourth passes over index 2 to index 3.
 */
const talk = () =>
  sermon('s', [{}, { projectionType: 'points', items: ['one', 'two'] }, { hidden: true }, {}])

describe('the keys', () => {
  // The last number is how often a page is sent, which can differ from whether the place moved: a
  // deck at its end sends its page again, a song at its last section doesn't.
  test.each<[name: string, slide: Slide, keys: string, place: unknown, sent: number]>([
    ['right goes to the next section', song('a', ['x', 'y']), '→', 1, 1],
    ['right at the last section sends nothing', song('a', ['x', 'y'], 1), '→', 1, 0],
    ['left finds back from past the end', song('a', ['x', 'y'], 7), '←', 1, 1],
    ['a page at the end is sent again', deck('d', 2, 1), '→', 1, 1],
    ['a number counts from 1', song('a', ['x', 'y', 'z']), '0 2 ↵', 1, 1],
    ['a number past the end is ignored', deck('d', 12, 3), '1 3 ↵', 3, 0],
    ['zero is ignored', deck('d', 12, 3), '0 ↵', 3, 0],
    ['the last page can be typed', deck('d', 12), '1 2 ↵', 11, 1],
    ['outputs with fewer screens stay on their last', psalm(), '5 ↵', [4, 2, 3], 1],
    ['and all step back together', psalm(), '5 ↵ ←', [3, 2, 3], 2],
    ['space reveals the points', talk(), '␣ ␣', [1, 1], 2],
    ['and then leaves hidden pages out', talk(), '␣ ␣ ␣ ␣', [3, 0], 4],
    ['a hidden page can be typed', talk(), '3 ↵', [2, 0], 1],
    ['an announcement has no pages', notice('n'), '→ ␣ 2 ↵', 0, 0],
  ])('%s', async (_name, slide, keys, expected, sent) => {
    await open([slide])
    // The elements are evaluated in order, so the place is read only after the keys have been
    // worked off.
    expect([await press(keys), place()]).toEqual([sent, expected])
    expect(digits.shown).toBe('')
  })

  test('turn the page on the wall while an item is edited; a number waits until that is over', async () => {
    // The arrow moves the song and sends a page, while the 3 stays in the buffer. Enter then
    // empties the buffer, but the place stays at 1 and nothing is sent.
    await open([song('a', ['x', 'y', 'z'])], { editingSlideId: 'a' })
    expect([await press('→ 3'), place(), digits.shown]).toEqual([1, 1, '3'])
    expect([await press('↵'), place(), digits.shown]).toEqual([0, 1, ''])
  })

  test('walk through the whole programme in the overview', async () => {
    // An index of -1 means that no item is chosen yet, so the first step right lands on the song's
    // first section instead of passing to its second.
    await open([song('a', ['x', 'y']), notice('n')], { overviewMode: true, currentIndex: -1 })
    const stops = []
    for (const key of ['→', '→', '→', '←', '←']) {
      await press(key)
      stops.push([held().currentIndex, (held().program[0] as { currentSection: number }).currentSection])
    }
    // Going back from the announcement returns to the song's last section, not its first.
    expect(stops).toEqual([
      [0, 0],
      [0, 1],
      [1, 0],
      [0, 1],
      [0, 0],
    ])
  })
})

test('the overview is walked from its beginning, also after a service that has ended', async () => {
  await open([song('a', ['x', 'y'], 1), notice('n')])
  await act(projectCurrent)
  held().toggleOverviewMode()
  await press('→')
  expect(place()).toBe(1)
})

test('a number that is typed in the overview turns to that page of the item on the wall', async () => {
  await open([notice('n'), song('a', ['x', 'y', 'z'])], { currentIndex: 1 })
  // With viewers and no valid current index, jumpTo takes the item in the hall. Without viewers it
  // would count an item as chosen and look only at the current index.
  held().setWatchers({ hasViewers: true })
  await act(projectCurrent)
  held().toggleOverviewMode()
  await settle()
  expect([await press('3 ↵'), place()]).toEqual([1, 2])
})

test('an edited file shows the looks that it is given before they are saved', async () => {
  // The draft has an id of its own, so the size of 90 can only come from the draft's style being
  // preferred to that of the edited item.
  const draft = { ...deck('draft', 2), style: { text: { fontSize: 90 } } }
  await open([deck('a', 2)], { editingSlideId: 'a', creationDraft: draft })
  expect(look.fontSize).toBe(90)
})

test('a click in the overview puts that part of that item on air', async () => {
  await open([notice('n'), song('a', ['x', 'y', 'z'])], { overviewMode: true, currentIndex: -1 })
  act(() => handleOverviewItemClick(1, 2))
  // Time is moved on by hand because settle would clear the calls before the last one could be
  // read.
  await act(() => vi.advanceTimersByTimeAsync(10))
  expect(projectSlide.mock.lastCall?.[0]).toMatchObject({ content: 'z', slideIndex: 2 })
})

describe('with the live switch on', () => {
  const song1 = song('a', ['x', 'y'])
  const profiles = [{ ...output('Hall'), styleOverrides: { text: { fontSize: 90 } } }]
  // Does nothing at first, so that the cleanup can call it even if the setup fails before the real
  // one is assigned.
  let stop = () => {}
  beforeEach(async () => {
    stop = keepOutputsInPlace()
    await open([song1, notice('n')])
    await act(projectCurrent)
    act(() => useProjectorStore.setState({ syncEnabled: true }))
    // Takes away what switching on may have sent, so the cases count only their own change.
    await settle()
  })
  afterEach(() => stop())

  test.each<[name: string, change: () => void, sent: number]>([
    ['the words follow', () => held().updateSectionContent('a', 0, 'new'), 1],
    ['the looks follow', () => held().updateSlideStyle('a', { text: { fontSize: 90 } }), 1],
    ['so do those of an output that isn’t in the preview', () => useProgramStore.setState({ profiles }), 1],
    ['another item waits to be projected', () => held().setCurrentIndex(1), 0],
    ['a change of something else sends nothing', () => held().renameSlide('n', 'Tea'), 0],
  ])('%s', async (_name, change, sent) => {
    act(change)
    expect(await settle()).toBe(sent)
  })
})

test('each page is sent at once, without waiting for the screens to take the one before', async () => {
  await open([song('a', ['one', 'two', 'three', 'four'])])
  // These promises never settle, so a second page could not go out if sending waited for the
  // first.
  projectSlide.mockImplementation(() => new Promise<void>(() => {}))
  act(() => {
    for (const key of ['ArrowRight', 'ArrowRight', 'ArrowRight']) {
      window.dispatchEvent(new KeyboardEvent('keydown', { key }))
    }
    // Checked inside the act and without moving the clock: the pages must have gone out during the
    // key events themselves.
    expect(projectSlide.mock.calls.map(([page]) => page.content)).toEqual(['two', 'three', 'four'])
  })
  // Clearing alone would keep the promise that never settles for later tests; a reset takes it
  // away too.
  projectSlide.mockReset()
})

describe('the screens of a passage', () => {
  /** This page has no layout: each line is five times as high as its letters. */
  beforeEach(() => {
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
      // Measured text lies in a shadow root, and its letter size is read from the style of the
      // host. Without a host or a size the height is 0.
      const { host } = this.getRootNode() as ShadowRoot
      const height = 5 * Number.parseFloat((host as HTMLElement | undefined)?.style.fontSize ?? '0')
      // Paragraphs are stacked by their index: at 96 px each is 480 high, so the third begins at
      // 960. Other elements begin at 0.
      const top = this.tagName === 'P' ? height * [...this.parentElement!.children].indexOf(this) : 0
      return { top, bottom: top + height, height } as DOMRect
    })
  })
  afterEach(() => void vi.mocked(Element.prototype.getBoundingClientRect).mockRestore())

  const reading = (verseCount: number) => ({ ...bible('b'), passages: [passage(3, verseCount)] })
  const counts = () =>
    Object.entries((held().program[0] as BibleSlide).framesByProfile ?? {}).map(([key, { frames }]) => [
      key,
      frames.length,
    ])

  // At 96 px each verse fills a screen of its own in the large output, so six verses give 6 and
  // three give 3. Without that size the three fit on 2. The undo takes back only the last change,
  // the size, and leaves the shortened passage as it is.
  test('are cut for every output, and anew when its words or looks change', async () => {
    const large = output('large', { styleOverrides: { text: { fontSize: 96 } } })
    await open([reading(6)], { profiles: [large] })
    expect(Object.fromEntries(counts())).toEqual({ __default__: 2, large: 6 })

    act(() => held().updateSlide('b', { passages: reading(3).passages }))
    expect(Object.fromEntries(counts())).toEqual({ __default__: 1, large: 3 })

    act(() => held().updateProfileStyleOverrides('large', undefined))
    expect(Object.fromEntries(counts())).toEqual({ __default__: 1, large: 2 })

    act(() => useProgramStore.temporal.getState().undo())
    expect(Object.fromEntries(counts())).toEqual({ __default__: 1, large: 3 })
  })

  test('are cut for the whole service in quiet moments, also behind places that are still empty', async () => {
    const moments: (() => void)[] = []
    // push returns the new length, which serves as the handle: handle 1 belongs to index 0.
    // Cancelling deletes the entry but leaves a hole, so later handles still point to their own
    // work, and the loop has to skip what is undefined.
    vi.stubGlobal('requestIdleCallback', (work: () => void) => moments.push(work))
    vi.stubGlobal('cancelIdleCallback', (moment: number) => delete moments[moment - 1])
    const place = (id: string) => ({ ...bible(id), passages: [], placeholder: true })
    const items = [place('p'), notice('n'), place('q'), reading(6), { ...reading(3), id: 'c' }]
    await open([notice('a'), ...items], { profiles: [output('large')] })
    const measure = vi.spyOn(document.body, 'append')
    // The list grows as long as something is left.
    for (const work of moments) act(() => work?.())
    const measured = held().program.flatMap((slide) =>
      slide.type === 'bible' ? [Object.keys(slide.framesByProfile ?? {})] : [],
    )
    // Places without verses get no screens and don't hold up the passages behind them;
    // announcements are left out of the list.
    expect(measured).toEqual([[], [], ['__default__', 'large'], ['__default__', 'large']])
    // Two passages for two outputs make four measurements, so none is done twice.
    expect(measure).toHaveBeenCalledTimes(4)
  })
})
