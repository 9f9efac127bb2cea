/*
 * Plays through what happens to the single projector window and the output windows as they open,
 * replace each other, crash, change names and lose their displays. The shell is replaced by a
 * fixture whose windows record what they were sent and how they were shown, and the tests bring
 * about page loads, crashes and first sightings by emitting events. Time is faked, so delays pass
 * only when a test advances them. The modules under test keep their state between tests, which is
 * why everything is closed after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../bridge/records'
import type { BrowserWindow as ShellWindow } from '../../shell'
import { watchDisplays } from '../displays'
import { setEditorWindow } from './current-editor'
import {
  closeAllOutputs,
  closeOutput,
  createProjectorOnDisplay,
  followOutputDisplay,
  leaveOutputDisplay,
  renameOutputs,
  replaceProjector,
  showOnOutput,
  takeOutputDisplay,
  toggleProjector,
} from './output-windows'
import {
  clearOnProjector,
  closeProjectorWindow,
  createProjectorWindow,
  leaveDisplay,
  showOnProjector,
  takeDisplay,
} from './projector-window'
import { BrowserWindow, display, displays, screen } from './shell.fixture'

// The modules under test get the same fixture that this file imports, so both see one list of
// windows and one list of displays.
vi.mock('../../shell', () => import('./shell.fixture'))
vi.mock('../page-locations', () => ({ pageFile: (page: string) => page, readBridgeScript: () => '' }))
vi.mock('../cloud/platform', () => ({ platformApiUrl: () => '' }))

const slide = { type: 'lyrics', title: '奇异恩典' } as ProjectionData
const showsSlide = ['show-slide', slide]

let editor: BrowserWindow

/** Every window but the editor, oldest first. */
const projectors = () => BrowserWindow.getAllWindows().filter((window) => window !== editor)
/**
 * Compares by identity, which works because LastPage hands back the very payload it was given when
 * there is no film in it. Only the latest message counts.
 */
const isShowing = (window: BrowserWindow) => window.webContents.received.at(-1)?.[1] === slide

/** What the editor has been told since it was last asked. */
const news = () => editor.webContents.received.splice(0).map(([, status]) => status)

/** Whether the single projector is open, whether its display is away, and which one that is. */
const reports = () => editor.webContents.received.splice(0).map(([, ...report]) => report)

function load(window: BrowserWindow): void {
  window.webContents.emit('did-finish-load')
  // Exactly the delay that pages are given to subscribe; the slide is sent again only after it.
  vi.advanceTimersByTime(150)
}

/** People have had the window before them for a while. */
async function settles(window: BrowserWindow): Promise<void> {
  window.emit('seen')
  // The async variant also runs the promise steps in between, and the old window is closed in one
  // of those. A second is enough, while 900 ms, as in a case below, are not.
  await vi.advanceTimersByTimeAsync(1000)
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // Changed in place, since the fixture's screen has to go on with the same array. Display 0 is
  // the laptop with the editor; the others lie to its right, 1920 pixels apart.
  displays.splice(0, displays.length, display(0, { internal: true }), display(1), display(2))
  editor = new BrowserWindow({})
  setEditorWindow(editor as unknown as ShellWindow)
})

afterEach(() => {
  // All windows close while the editor is still there to be told.
  closeProjectorWindow()
  closeAllOutputs()
  // The page of the single projector outlives its window and would turn up in the next test.
  clearOnProjector()
  // An editor left over would count as a projector in the next test, because projectors() leaves
  // out only the current one.
  editor.destroy()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a window gets its slide again after each load of its page', () => {
  // Neither window is open yet, so the slide is only stored. What they receive later comes from
  // the replay after each load.
  showOnOutput('stage', slide)
  showOnProjector(slide)
  createProjectorOnDisplay('stage', 1)
  createProjectorWindow()
  for (const window of projectors()) {
    load(window)
    load(window)
  }
  expect(projectors().map((window) => window.webContents.received)).toEqual([
    [showsSlide, showsSlide],
    [showsSlide, showsSlide],
  ])
})

test('full screen is taken once the page is ready, and never the focus of an operator with a display of his own', () => {
  createProjectorOnDisplay('stage', 1)
  createProjectorWindow()
  // Now the laptop is the only display, and the output that opens on it has to share it with the
  // editor. It may take the focus; the one on display 1 may not.
  displays.splice(1)
  createProjectorOnDisplay('foyer', 0)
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

test('an output that takes the place of the single projector covers it with its page, not with black', async () => {
  createProjectorWindow({ displayId: 1 })
  for (const [output, displayId] of [
    ['hall', 1],
    ['stage', 2],
  ] as const) {
    showOnOutput(output, slide)
    createProjectorOnDisplay(output, displayId)
  }
  const [, hall, stage] = projectors()
  // Both outputs have a page, but only the hall's display is filled already. That one waits until
  // its page has appeared, while the stage has nothing to cover and is shown at once.
  for (const window of [hall, stage]) window.emit('ready-to-show')
  const isShown = ['full screen', 'shown beside the focus']
  expect([hall.shown, stage.shown]).toEqual([[], isShown])
  hall.webContents.emit('appeared')
  await vi.waitFor(() => expect(hall.shown).toEqual(isShown))
})

const others = {
  'another output': () => createProjectorOnDisplay('hall', 1),
  'the single window': () => createProjectorWindow({ displayId: 1 }),
}
/**
 * What happens to the newcomer, and which window is left on the display after it. Each case runs
 * once over another output and once over the single window.
 */
const cases: [string, (newcomer: BrowserWindow) => unknown, 'both' | 'newcomer' | 'other'][] = [
  ['is seen there', settles, 'newcomer'],
  ['never shows anything', () => vi.advanceTimersByTimeAsync(60_000), 'both'],
  [
    'is closed at once',
    async (newcomer) => {
      newcomer.emit('seen')
      await vi.advanceTimersByTimeAsync(900)
      // 900 ms are too short to count as seen. The output is no longer listed when the waiting
      // ends, so the old window stays.
      closeOutput('stage')
    },
    'other',
  ],
  [
    'crashes as soon as it is seen',
    async (newcomer) => {
      newcomer.emit('seen')
      newcomer.webContents.crash()
      // The window is back by now, but nobody has seen the new one, so the old one stays beside
      // it.
      await vi.advanceTimersByTimeAsync(5000)
    },
    'both',
  ],
  [
    'crashes, and is seen when it is back',
    async (newcomer) => {
      newcomer.webContents.crash()
      await vi.advanceTimersByTimeAsync(1000)
      // The wait belongs to the output and not to one window, so the window that came back can end
      // it.
      await settles(projectors()[1])
    },
    'newcomer',
  ],
  [
    'goes on with another programme',
    async (newcomer) => {
      // The newcomer takes over the name of the older output while it waits. Outputs are compared
      // as objects and their names read afresh, so the right one is closed.
      renameOutputs({ stage: 'hall', hall: 'foyer' })
      await settles(newcomer)
    },
    'newcomer',
  ],
  [
    'loses the display, and has it again',
    async () => {
      leaveOutputDisplay(1)
      leaveDisplay(1)
      // Lets the waiting replacement finish while the display is away. The older window is given
      // up then, and only the newcomer returns with the cable.
      await vi.advanceTimersByTimeAsync(0)
      takeDisplay(displays[1])
      takeOutputDisplay(1)
    },
    'newcomer',
  ],
  [
    'is closed with everything before F5 opens the next',
    async (newcomer) => {
      vi.advanceTimersByTime(500)
      newcomer.emit('seen')
      // The first press closes everything and the second opens the single window on display 1. The
      // replacement that is still waiting finds its output gone and must not close this new
      // window, which counts as the newcomer here.
      toggleProjector()
      toggleProjector()
      await vi.advanceTimersByTimeAsync(5000)
    },
    'newcomer',
  ],
]
test.each(
  cases.flatMap(([name, act, expected]) =>
    Object.entries(others).map(([other, open]) => [other, name, open, act, expected] as const),
  ),
)('who is on the display when an output opens over %s and %s', async (_other, _name, open, act, expected) => {
  open()
  // Taken before the output opens, so that it can be told from all later windows, also from one
  // that returns after a crash.
  const [other] = projectors()
  createProjectorOnDisplay('stage', 1)
  await act(projectors()[1])
  const left = projectors().map((window) => (window === other ? 'other' : 'newcomer'))
  expect(left).toEqual(expected === 'both' ? ['other', 'newcomer'] : [expected])
})

test('the editor is told which output had to make room', async () => {
  createProjectorOnDisplay('hall', 1)
  createProjectorOnDisplay('stage', 1)
  // Drops the reports of the two openings. The newcomer was reported as open then and isn't again
  // when the other goes.
  news()
  await settles(projectors()[1])
  expect(news()).toEqual([{ profileId: 'hall', isOpen: false, displayTaken: true }])
})

test('an output that has moved to another display meanwhile stays there', async () => {
  createProjectorOnDisplay('hall', 1)
  createProjectorOnDisplay('stage', 1)
  const [, stage] = projectors()
  closeOutput('hall')
  // This makes a new output of the same name. The stage has noted the old one as the one to
  // replace, and that is no longer listed, so the new one is left alone.
  createProjectorOnDisplay('hall', 2)
  await settles(stage)
  expect(projectors()).toHaveLength(2)
})

test.each<[string, () => unknown, boolean]>([
  ['all are seen', () => Promise.all(projectors().slice(1).map(settles)), false],
  ['one isn’t seen yet', () => settles(projectors()[1]), true],
  [
    'one is closed at once',
    async () => {
      await settles(projectors()[1])
      closeOutput('stage')
    },
    true,
  ],
  [
    'one takes the place of another',
    async () => {
      // The stage's own window goes, but its display is still filled by the foyer, and that is
      // what counts. The windows are now the single one, hall, stage and foyer.
      createProjectorOnDisplay('foyer', 2)
      await Promise.all([projectors()[1], projectors()[3]].map(settles))
    },
    false,
  ],
])('the single window makes room for the programme’s own outputs when %s', async (_name, act, isLeft) => {
  // The single window gets a display of its own, so that only replaceProjector can close it and
  // not an output opening over it.
  displays.push(display(3))
  createProjectorWindow({ displayId: 3 })
  const [single] = projectors()
  createProjectorOnDisplay('hall', 1)
  createProjectorOnDisplay('stage', 2)
  // Not awaited: it waits for windows that are seen only in the next step.
  void replaceProjector(['hall', 'stage'])
  await act()
  await vi.advanceTimersByTimeAsync(0)
  expect(projectors().includes(single)).toBe(isLeft)
})

test('the single window stays when one of the programme’s own outputs found no display, or there are none', async () => {
  createProjectorWindow({ displayId: 2 })
  createProjectorOnDisplay('hall', 1)
  // There is no output 'stage', so one successor is missing. An empty list has to be refused on
  // its own, since a check of every entry would pass without any.
  void replaceProjector(['hall', 'stage'])
  void replaceProjector([])
  await settles(projectors()[1])
  expect(projectors()).toHaveLength(2)
})

test('an open output stays where it is', () => {
  createProjectorOnDisplay('stage', 1)
  createProjectorOnDisplay('stage', 2)
  expect(projectors()).toHaveLength(1)
  expect(news()).toEqual([{ profileId: 'stage', isOpen: true, displayId: 1 }])
})

test('an output that was closed opens without the slide it had', () => {
  createProjectorOnDisplay('stage', 1)
  showOnOutput('stage', slide)
  // Closing forgets the page, unlike the single projector, which keeps its own for the next
  // window.
  closeOutput('stage')
  createProjectorOnDisplay('stage', 1)
  load(projectors()[0])
  expect(projectors()[0].webContents.received).toEqual([])
})

test('F5 closes every projector window; the next opens the single one with its last slide until the editor sends its own', () => {
  showOnProjector(slide)
  showOnOutput('stage', slide)
  createProjectorOnDisplay('stage', 1)
  toggleProjector()
  expect(projectors()).toEqual([])
  toggleProjector()
  // Taken off first, as it carries no value and would appear as undefined in the news. The bare
  // true among them is the single projector's report that it is open.
  expect(editor.webContents.received.pop()).toEqual(['shortcut-project-current'])
  expect(news()).toEqual([
    { profileId: 'stage', isOpen: true, displayId: 1 },
    { profileId: 'stage', isOpen: false },
    true,
  ])
  load(projectors()[0])
  expect(isShowing(projectors()[0])).toBe(true)

  vi.advanceTimersByTime(1000)
  toggleProjector()
  createProjectorOnDisplay('stage', 1)
  load(projectors()[0])
  expect(projectors()[0].webContents.received).toEqual([])
})

test('replacing the single projector leaves it reported as open', () => {
  createProjectorWindow()
  createProjectorWindow({ displayId: 2 })
  expect(projectors()).toHaveLength(1)
  // The old window is reported as closed before the new one is reported as open; the other way
  // round the editor would end up believing that there is none.
  expect(news()).toEqual([true, false, true])
})

test('unplugging a display closes its outputs, which return with its cable on the page that is on by then', () => {
  createProjectorOnDisplay('stage', 1)
  createProjectorOnDisplay('foyer', 2)
  news()
  leaveOutputDisplay(1)
  const isAway = { profileId: 'stage', isOpen: false, displayDisconnected: true, displayId: 1 }
  expect(news()).toEqual([isAway])
  expect(projectors().map(({ options }) => options.x)).toEqual([2 * 1920])

  // The output has no window now, but its page is stored for the return.
  showOnOutput('stage', slide)
  takeOutputDisplay(7)
  // The foyer is open on this display already and must not get a second window. Display 7 belongs
  // to no output.
  takeOutputDisplay(2)
  expect(projectors()).toHaveLength(1)
  takeOutputDisplay(1)
  const returned = projectors()[1]
  load(returned)
  expect([returned.options.x, isShowing(returned)]).toEqual([1920, true])
  expect(news()).toEqual([{ profileId: 'stage', isOpen: true, displayId: 1 }])
})

test('an output whose display has just gone waits for it, unless it is closed meanwhile', () => {
  createProjectorOnDisplay('stage', 9)
  createProjectorOnDisplay('foyer', 9)
  expect(projectors()).toEqual([])
  // The window looks up its display when it opens and would land on the primary one if this were
  // missing.
  displays.push(display(9))
  closeOutput('foyer')
  takeOutputDisplay(9)
  expect(projectors().map(({ options }) => options.title)).toEqual(['投影 - stage'])
})

test('outputs follow a display that moves because one beside it has gone', () => {
  createProjectorOnDisplay('stage', 2)
  followOutputDisplay(display(1))
  // Display 2 has moved to where display 1 was, so the window goes from 3840 to 1920. The call
  // before is about a display that isn't its own.
  followOutputDisplay({ ...display(2), bounds: display(1).bounds })
  expect(projectors()[0].shown).toEqual(['at 1920', 'full screen'])
})

test('open windows change their names with the programme, also with each other, and keep their pages', () => {
  createProjectorOnDisplay('stage', 1)
  createProjectorOnDisplay('hall', 2)
  showOnOutput('stage', slide)
  news()
  // The new name of one is the old name of the other. All old names are given up before the first
  // new one is taken, or the stage would close the hall on its way. That is also why both closings
  // are reported first.
  renameOutputs({ stage: 'hall', hall: 'foyer' })
  expect(news()).toEqual([
    { profileId: 'stage', isOpen: false },
    { profileId: 'hall', isOpen: false },
    { profileId: 'hall', isOpen: true, displayId: 1 },
    { profileId: 'foyer', isOpen: true, displayId: 2 },
  ])
  const [first, second] = projectors()
  expect([first.shown, second.shown]).toEqual([['投影 - hall'], ['投影 - foyer']])
  first.webContents.crash()
  vi.advanceTimersByTime(1000)
  // The crashed window is gone and its replacement is the youngest, so it comes second now. It
  // opens under the new name, with the page that moved along.
  load(projectors()[1])
  expect([projectors()[1].options.title, isShowing(projectors()[1])]).toEqual(['投影 - hall', true])
  closeOutput('foyer')
  expect(second.isDestroyed()).toBe(true)
})

test('the single projector keeps off the operator’s display when its own is unplugged, and returns with the next, then to its own', () => {
  createProjectorWindow()
  // The list itself is kept, and grows with all that happens to the window later.
  const [{ shown }] = projectors()
  leaveDisplay(2)
  // Nothing happens to the window so far: it fills display 1, and neither the loss nor the arrival
  // of display 2 concerns it.
  takeDisplay(displays[2])
  expect(shown).toEqual([])
  leaveDisplay(1)
  // The operator's display is refused even while the window has none. Display 2 then stands in,
  // until display 1 returns; after that, display 2 is of no interest again.
  takeDisplay(displays[0])
  takeDisplay(displays[2])
  expect(shown).toEqual(['minimised', 'at 3840', 'full screen', 'shown beside the focus'])
  takeDisplay(displays[1])
  takeDisplay(displays[2])
  expect(shown.slice(4)).toEqual(['at 1920', 'full screen', 'shown beside the focus'])
  // While its display is away, the projector is still reported as open, with the display that it
  // waits for.
  expect(reports()).toEqual([
    [true, false, 1],
    [true, true, 1],
    [true, false, 2],
    [true, false, 1],
  ])
})

test('a display switched on after F5 takes the page over from the operator’s only one, and the editor knows it by then', () => {
  // Only the laptop is left when the window opens, so it fills the operator's display as a
  // makeshift.
  const [hall, stage] = displays.splice(1)
  createProjectorWindow({ fullscreenOnPrimary: true })
  displays.push(hall, stage)
  news()
  watchDisplays()
  // The laptop is refused as the operator's own, display 1 takes the window, and display 2 comes
  // too late. So the single status follows the second change, when the editor has already heard of
  // that display.
  for (const added of displays) screen.emit('display-added', {}, added)
  // The screen is shared by all tests, and the listeners would go on answering in the later ones.
  screen.removeAllListeners()
  expect(projectors()[0].shown).toEqual(['at 1920', 'full screen', 'shown beside the focus'])
  const channels = editor.webContents.received.map(([channel]) => channel)
  expect(channels).toEqual(['display-changed', 'display-changed', 'projector-status', 'display-changed'])
})

test('a crashed output goes at once and comes back with its slide', () => {
  showOnOutput('stage', slide)
  createProjectorOnDisplay('stage', 1)
  projectors()[0].webContents.crash()
  expect(projectors()).toEqual([])
  vi.advanceTimersByTime(1000)
  load(projectors()[0])
  expect(isShowing(projectors()[0])).toBe(true)
  expect(projectors()[0].options.x).toBe(1920)
  expect(news()).toEqual([
    { profileId: 'stage', isOpen: true, displayId: 1 },
    { profileId: 'stage', isOpen: false, crashed: true },
    { profileId: 'stage', isOpen: true, displayId: 1 },
  ])
})

test('the single projector recovers from a crash too, and starts with what was projected meanwhile', () => {
  createProjectorWindow({ displayId: 2 })
  projectors()[0].webContents.crash()
  // There is no window at this moment; the slide is only stored and reaches the one that returns.
  showOnProjector(slide)
  vi.advanceTimersByTime(1000)
  load(projectors()[0])
  expect(projectors().map((window) => window.options.x)).toEqual([2 * 1920])
  expect(isShowing(projectors()[0])).toBe(true)
  projectors()[0].emit('ready-to-show')
  // A first opening takes the focus, a return doesn't: the operator may be typing by then.
  expect(projectors()[0].shown).toEqual(['full screen', 'shown beside the focus'])
  // Only the opening is reported. The single projector counts as open throughout its crash.
  expect(news()).toEqual([true])
})

test.each([
  ['closes it', () => closeOutput('stage')],
  ['presses F5', toggleProjector],
  ['unplugs its display', () => leaveOutputDisplay(1)],
  ['closes the editor', closeAllOutputs],
])('a crashed output stays away when the operator %s in the meantime', (_case, close) => {
  createProjectorOnDisplay('stage', 1)
  projectors()[0].webContents.crash()
  // The output has no window here but still counts as open, so F5 closes it instead of opening the
  // single projector.
  close()
  vi.advanceTimersByTime(5000)
  expect(projectors()).toEqual([])
})

test('an output that keeps crashing returns more slowly, or at once when the operator opens it', () => {
  createProjectorOnDisplay('stage', 1)
  const crashOnceMore = () => {
    projectors()[0].webContents.crash()
    vi.advanceTimersByTime(1000)
  }
  // After each of the first three crashes the window is back within a second, which the next round
  // needs. After the fourth it isn't.
  for (let crashes = 0; crashes < 4; crashes++) crashOnceMore()
  expect(projectors()).toEqual([])
  expect(news().at(-1)).toEqual({ profileId: 'stage', isOpen: false, crashed: true })
  vi.advanceTimersByTime(5000)
  crashOnceMore()
  // With no window open, this gives up the old attempt to return and starts afresh. The 10 s that
  // follow show that the old one doesn't add a second window.
  createProjectorOnDisplay('stage', 1)
  vi.advanceTimersByTime(10_000)
  expect(projectors()).toHaveLength(1)
})

test('a page ended on purpose is no crash', () => {
  createProjectorOnDisplay('stage', 1)
  news()
  // The reason decides: with this one the window stays, and the editor isn't told of a crash.
  projectors()[0].webContents.crash('clean-exit')
  expect(projectors()).toHaveLength(1)
  expect(news()).toEqual([])
})
