import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../bridge/records'
import { DEFAULT_OUTPUT as HALL } from '../../bridge/records/program'
import type { BrowserWindow as ShellWindow } from '../../shell'
import { watchDisplays } from '../displays'
import { setDataFolders } from '../own-folders'
import { setEditorWindow } from './current-editor'
import { readDisplayMemory } from './display-memory'
import {
  clearOnOutput,
  closeAllScreens,
  closeScreen,
  followCables,
  followDisplay,
  openAllScreens,
  openHall,
  openScreenOn,
  putOnDisplay,
  reportAnew,
  showOnOutput,
  takeOutputPlan,
  toggleProjector,
} from './screens'
import { BrowserWindow, display, displays, screen } from './shell.fixture'

// Vitest hoists these mocks above the imports, so `screens` and this file get the same fixture
// module and share its windows and displays.
vi.mock('../../shell', () => import('./shell.fixture'))
vi.mock('../page-locations', () => ({ pageFile: (page: string) => page, readBridgeScript: () => '' }))
vi.mock('../cloud/platform', () => ({ platformApiUrl: () => '' }))

const userData = mkdtempSync(join(tmpdir(), 'selvane-screens-'))
// Display choices are really written and read back, so they go to a temporary folder that one run
// shares between its tests.
setDataFolders({ userData })
afterAll(() => rmSync(userData, { recursive: true }))

/**
 * `isShowing` compares by reference: a spread copy with another title counts as a different page,
 * which several tests rely on.
 */
const slide = { type: 'lyrics', title: '奇异恩典' } as ProjectionData
const showsSlide = ['show-slide', slide]

let editor: BrowserWindow

/** Every window but the editor, oldest first. */
const projectors = () => BrowserWindow.getAllWindows().filter((window) => window !== editor)
/**
 * Judges by the last message alone; a window that has received nothing gives undefined and counts
 * as not showing.
 */
const isShowing = (window: BrowserWindow) => window.webContents.received.at(-1)?.[1] === slide

/** What the editor has been told of the outputs since it was last asked. */
const news = () =>
  editor.webContents.received
    .splice(0)
    .flatMap(([channel, status]) =>
      channel === 'projector-instance-status' ? [status as { profileId: string }] : [],
    )
/**
 * Empties the editor's whole record before it filters, so news about other ids is lost as well and
 * a second call sees just what came later.
 */
const newsOf = (...ids: string[]) => news().filter(({ profileId }) => ids.includes(profileId))

/**
 * An imported binding can't be reassigned, so the shared array is emptied and refilled in place.
 * The order of the ids is kept, and 0 is the built-in display.
 */
const plug = (...ids: number[]) => {
  displays.splice(0, displays.length, ...ids.map((id) => display(id, { internal: id === 0 })))
  followCables()
}

/**
 * `named` maps output ids to display ids. A different `mark` makes it another programme, to which
 * open windows are handed over.
 */
const plan = (named: Record<string, number>, mark = 'today') => ({
  mark,
  outputs: [HALL, ...Object.keys(named)].map((id) => ({ id, isForSingers: false })),
  named,
})

/**
 * The page is sent a moment after loading, not with the event; without moving the clock on,
 * nothing would have arrived.
 */
function load(window: BrowserWindow): void {
  window.webContents.emit('did-finish-load')
  vi.advanceTimersByTime(150)
}

// The clock is faked before anything opens, so that reload and return timers can be moved by hand.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  displays.splice(0, displays.length, display(0, { internal: true }), display(1), display(2))
  editor = new BrowserWindow({})
  setEditorWindow(editor as unknown as ShellWindow)
  // The keys make stage, hall and foyer known outputs, while the emptied `named` leaves them
  // without a display. The call after it discards the news this caused.
  takeOutputPlan({ ...plan({ stage: 1, hall: 1, foyer: 1 }), named: {} })
  news()
})

// Screens close while the clock is still fake, so no pending return reaches real time. The hall's
// page survives closing, unlike that of other outputs, and has to be cleared separately.
afterEach(() => {
  closeAllScreens()
  for (const id of [HALL, 'hall', 'stage', 'foyer']) putOnDisplay(id)
  clearOnOutput(HALL)
  editor.destroy()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// Pages are set before the windows open, so each message counted here comes from a load: two
// loads, two messages.
test('a window gets its slide again after each load of its page', () => {
  showOnOutput('stage', slide)
  showOnOutput(HALL, slide)
  openScreenOn('stage', 1)
  openHall()
  for (const window of projectors()) {
    load(window)
    load(window)
  }
  expect(projectors().map((window) => window.webContents.received)).toEqual([
    [showsSlide, showsSlide],
    [showsSlide, showsSlide],
  ])
})

// Windows are in order of opening: stage on display 1 leaves the focus alone, while the hall's and
// foyer, which lies over the editor on display 0, take it.
test('full screen is taken once the page is ready, and the keyboard only by F5 or where the editor is covered', () => {
  openScreenOn('stage', 1)
  openHall()
  openScreenOn('foyer', 0)
  for (const window of projectors()) {
    expect(window.shown).toEqual([])
    window.emit('ready-to-show')
  }
  expect(projectors().map((window) => window.shown)).toEqual([
    ['full screen', 'shown beside the focus'],
    ['full screen', 'shown'],
    ['full screen', 'shown'],
  ])
})

// The framed sizes follow `centreIn`: a free area 1920 by 1040 gives 1536 by 832, with margins of
// (1920 - 1536) / 2 = 192 and (1040 - 832) / 2 = 104. On display 1 the left edge moves by 1920,
// hence 1920 + 192.
test.each<[string, number[], Parameters<typeof openHall>[0], object]>([
  ['on top of everything', [0, 1], {}, { x: 1920, frame: false, alwaysOnTop: true }],
  ['in a frame on the only display', [0], {}, { x: 192, y: 104, width: 1536, height: 832, frame: true }],
  ['over the only display', [0], { fullscreenOnPrimary: true }, { x: 0, frame: false, alwaysOnTop: false }],
  [
    'in a frame where it is asked for',
    [0, 1],
    { windowed: true, displayId: 1 },
    { x: 1920 + 192, frame: true },
  ],
  ['on the display that is asked for', [0, 1, 2], { displayId: 2 }, { x: 2 * 1920, frame: false }],
])('the hall’s window opens %s', (_where, ids, options, expected) => {
  plug(...ids)
  openHall(options)
  // Matching against an array of one also proves that no second window opened.
  expect(projectors().map((window) => window.options)).toMatchObject([expected])
})

test('an output that opens where another is takes over its window with its own page, and gives it back', () => {
  takeOutputPlan(plan({ stage: 1, hall: 1 }))
  openScreenOn('hall', 1)
  const [window] = projectors()
  news()
  showOnOutput('stage', slide)
  openScreenOn('stage', 1)
  expect(projectors()).toEqual([window])
  expect(isShowing(window)).toBe(true)
  expect(newsOf('hall', 'stage')).toEqual([
    { profileId: 'stage', isOpen: true, displayId: 1, look: 'stage' },
    { profileId: 'hall', isOpen: false, displayTaken: true, displayId: 1 },
  ])
  // “Open all” brings a page for each output.
  showOnOutput('hall', { ...slide, title: '上一页' })
  // Both outputs belong on display 1, yet stage keeps the window it took. The hall has a page of
  // its own by now, a different object from `slide`.
  openAllScreens()
  closeScreen('stage')
  expect(projectors()[0]).toBe(window)
  // The window goes on with the picture people already see, not with the hall's own page.
  expect(isShowing(window)).toBe(true)
  // The editor never takes the display for dark.
  expect(newsOf('hall', 'stage')).toEqual([
    { profileId: 'hall', isOpen: true, displayId: 1, look: 'hall' },
    { profileId: 'stage', isOpen: false, displayId: 1 },
  ])
})

test('all outputs open beside F5’s page, which stays', () => {
  takeOutputPlan(plan({ stage: 1 }))
  toggleProjector()
  const [window] = projectors()
  // Display 1 is promised to stage, so F5 picks display 2, whose left edge is at 2 * 1920 = 3840.
  expect(window.options.x).toBe(2 * 1920)
  openAllScreens()
  expect(projectors().map(({ options }) => options.x)).toEqual([2 * 1920, 1920])
  expect(projectors()[0]).toBe(window)
})

test('an open output stays where it is', () => {
  openScreenOn('stage', 1)
  openScreenOn('stage', 2)
  expect(projectors().map(({ options }) => options.x)).toEqual([1920])
})

test('an open output takes its window along to the display that is chosen for it', () => {
  openScreenOn('stage', 1)
  putOnDisplay('stage', 2)
  // The existing window is moved first and then made full screen again, as `fillDisplay` does.
  expect(projectors().map(({ shown }) => shown)).toEqual([['at 3840', 'full screen']])
  expect(readDisplayMemory()).toMatchObject({ seen: [0, 1, 2], chosen: { stage: 2 } })
})

test('an output that is put over the editor lets it come to the front again', () => {
  openScreenOn('stage', 1)
  showOnOutput('stage', slide)
  putOnDisplay('stage', 0)
  // Options are fixed when a window is built, so x 0 and `alwaysOnTop` false show that a new one
  // replaced the old. That is why it needs a load before it has the slide.
  const [cover, ...others] = projectors()
  load(cover)
  expect([cover.options, others]).toMatchObject([{ x: 0, alwaysOnTop: false }, []])
  expect(isShowing(cover)).toBe(true)
})

test('an output that was closed opens without the slide it had', () => {
  openScreenOn('stage', 1)
  showOnOutput('stage', slide)
  closeScreen('stage')
  openScreenOn('stage', 1)
  load(projectors()[0])
  expect(projectors()[0].webContents.received).toEqual([])
})

test('F5 closes every screen; the next one starts with the hall’s last slide until the editor sends its own', () => {
  showOnOutput(HALL, slide)
  showOnOutput('stage', slide)
  openScreenOn('stage', 1)
  // Stage is open, so this first press closes; the second finds nothing open and starts the hall's
  // page, asking the editor for the current one.
  toggleProjector()
  expect(projectors()).toEqual([])
  toggleProjector()
  expect(editor.webContents.received.pop()).toEqual(['shortcut-project-current'])
  load(projectors()[0])
  expect(isShowing(projectors()[0])).toBe(true)

  vi.advanceTimersByTime(1000)
  toggleProjector()
  openScreenOn('stage', 1)
  load(projectors()[0])
  // Stage's slide was dropped when F5 closed it, whereas the hall's was kept.
  expect(projectors()[0].webContents.received).toEqual([])
})

test('unplugging a display closes its output, which returns with its cable on the page that is on by then', () => {
  openScreenOn('stage', 1)
  openScreenOn('foyer', 2)
  news()
  plug(0, 2)
  expect(newsOf('stage', 'foyer')).toEqual([
    { profileId: 'stage', isOpen: false, displayDisconnected: true, displayId: 1 },
  ])
  expect(projectors().map(({ options }) => options.x)).toEqual([2 * 1920])

  // There is no window at this point; the page is remembered for the return. Plugging in display 7
  // changes nothing, as stage waits for display 1.
  showOnOutput('stage', slide)
  plug(0, 2, 7)
  expect(projectors()).toHaveLength(1)
  plug(0, 2, 7, 1)
  const returned = projectors()[1]
  load(returned)
  expect([returned.options.x, isShowing(returned)]).toEqual([1920, true])
  expect(newsOf('stage')).toEqual([{ profileId: 'stage', isOpen: true, displayId: 1, look: 'stage' }])
})

// With no display 9 both requests stay pending; closing foyer withdraws its own, so just stage
// opens when the display arrives.
test('an output whose display isn’t there waits for it, unless it is closed meanwhile', () => {
  openScreenOn('stage', 9)
  openScreenOn('foyer', 9)
  expect(projectors()).toEqual([])
  closeScreen('foyer')
  plug(0, 1, 2, 9)
  expect(projectors().map(({ options }) => options.title)).toEqual(['投影 - stage'])
})

test('outputs follow a display that moves because one beside it has gone', () => {
  openScreenOn('stage', 2)
  // Display 1 reports unchanged bounds and isn't stage's, so this call must leave no trace in
  // `shown`.
  followDisplay(display(1))
  followDisplay({ ...display(2), bounds: display(1).bounds })
  expect(projectors()[0].shown).toEqual(['at 1920', 'full screen'])
})

test('open windows go on with another programme, and keep their pages until it has some', () => {
  takeOutputPlan(plan({ stage: 1, hall: 2 }))
  openAllScreens()
  showOnOutput('stage', slide)
  const windows = projectors()
  news()
  // The window on display 1 passes from stage to hall. Display 2 has no output in the new plan, so
  // its window goes on under an id made from the display, with the look of the default output.
  takeOutputPlan(plan({ hall: 1 }, 'next'))
  expect(projectors()).toEqual(windows)
  expect(windows.map(({ shown }) => shown)).toEqual([['投影 - hall'], ['投影 - __display_2']])
  expect(newsOf('stage', 'hall', '__display_2')).toEqual([
    { profileId: 'hall', isOpen: true, displayId: 1, look: 'hall' },
    { profileId: '__display_2', isOpen: true, displayId: 2, look: HALL },
    { profileId: 'stage', isOpen: false },
  ])
  // The slide was sent to stage; that the returned window shows it proves the page was handed over
  // along with the window.
  windows[0].webContents.crash()
  vi.advanceTimersByTime(1000)
  const returned = projectors().find(({ options }) => options.title === '投影 - hall')!
  load(returned)
  expect(isShowing(returned)).toBe(true)
})

// No load is simulated here, so the slide must have been sent by the handover itself. The copy
// titled otherwise would fail the comparison by reference.
test('a screen that becomes the hall’s with another programme goes on with what people see, not with an earlier F5’s page', () => {
  takeOutputPlan(plan({ [HALL]: 2, stage: 2 }))
  showOnOutput(HALL, { ...slide, title: '昨天' })
  toggleProjector()
  closeAllScreens()
  showOnOutput('stage', slide)
  openScreenOn('stage', 2)
  const [window] = projectors()
  takeOutputPlan(plan({ [HALL]: 2 }, 'next'))
  expect(projectors()).toEqual([window])
  expect([window.shown, isShowing(window)]).toEqual([['投影显示'], true])
})

test('a display switched on after F5 takes the page over from the operator’s only one, and the editor knows it by then', () => {
  plug(0)
  openHall({ fullscreenOnPrimary: true })
  displays.push(display(1), display(2))
  news()
  watchDisplays()
  // Both displays are already in the list when the first event fires. That event moves the window;
  // the second finds it placed and adds no further move.
  for (const added of displays.slice(1)) screen.emit('display-added', {}, added)
  // `watchDisplays` listens on the shared `screen`, and its listeners would otherwise react in
  // later tests.
  screen.removeAllListeners()
  expect(projectors().map(({ shown }) => shown)).toEqual([['at 1920', 'full screen']])
  const channels = editor.webContents.received.map(([channel]) => channel)
  expect(channels).toEqual(['display-changed', 'projector-instance-status', 'display-changed'])
})

test('an editor that is moved during a service takes no display from those who watch', () => {
  takeOutputPlan(plan({ stage: 1 }))
  openAllScreens()
  // The editor now lies on stage's display, which would count against opening there but must not
  // close what is already on.
  vi.spyOn(editor, 'getBounds').mockReturnValue(display(1).bounds)
  followCables()
  expect(projectors()).toHaveLength(2)
})

test('a crashed output goes at once and comes back with what was projected meanwhile, beside the keyboard', () => {
  openScreenOn('stage', 1)
  news()
  projectors()[0].webContents.crash()
  expect(projectors()).toEqual([])
  // The editor's page may have gone, too: the next one knows that the service goes on.
  reportAnew()
  // Sent during the pause, when no window exists; the load after the return has to deliver it.
  showOnOutput('stage', slide)
  vi.advanceTimersByTime(1000)
  const [returned] = projectors()
  load(returned)
  returned.emit('ready-to-show')
  expect([returned.options.x, isShowing(returned)]).toEqual([1920, true])
  expect(returned.shown).toEqual(['full screen', 'shown beside the focus'])
  expect(newsOf('stage')).toEqual([
    { profileId: 'stage', isOpen: false, crashed: true },
    { profileId: 'stage', isOpen: false, crashed: true },
    { profileId: 'stage', isOpen: true, displayId: 1, look: 'stage' },
  ])
})

// The return is pending for about a second, so 5000 ms would reveal a timer that closing had
// failed to cancel.
test.each([
  ['closes it', () => closeScreen('stage')],
  ['presses F5', toggleProjector],
  ['unplugs its display', () => plug(0, 2)],
  ['closes the editor', closeAllScreens],
])('a crashed output stays away when the operator %s in the meantime', (_case, close) => {
  openScreenOn('stage', 1)
  projectors()[0].webContents.crash()
  close()
  vi.advanceTimersByTime(5000)
  expect(projectors()).toEqual([])
})

test('an output that keeps crashing returns more slowly, or at once when the operator closes and opens it', () => {
  openScreenOn('stage', 1)
  const crashOnceMore = () => {
    projectors()[0].webContents.crash()
    vi.advanceTimersByTime(1000)
  }
  // The first three crashes are each followed by a return within 1000 ms, or the next round would
  // find no window to crash. After the fourth the pause is longer, so none is there yet.
  for (let crashes = 0; crashes < 4; crashes++) crashOnceMore()
  expect(projectors()).toEqual([])
  vi.advanceTimersByTime(5000)
  crashOnceMore()
  closeScreen('stage')
  openScreenOn('stage', 1)
  // Long enough for the cancelled return to have come as well: a leftover timer would make two
  // windows.
  vi.advanceTimersByTime(10_000)
  expect(projectors()).toHaveLength(1)
})

// `ScreenWindow` ignores the reason "clean-exit", so the window stays and the editor hears
// nothing.
test('a page ended on purpose is no crash', () => {
  openScreenOn('stage', 1)
  news()
  projectors()[0].webContents.crash('clean-exit')
  expect(projectors()).toHaveLength(1)
  expect(news()).toEqual([])
})
