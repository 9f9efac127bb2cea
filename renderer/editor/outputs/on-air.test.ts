/*
 * Plays services through the real programme and projector stores and checks which pages reach the
 * screens. The main process is replaced by mocks, while keepOutputsInPlace listens to both stores
 * and answers their changes in zero timers. A test changes something, runs the timers and reads
 * the pages that projectSlide was called with. Unless a test opens something else, the hall's
 * window is open and the second page of song a, "two", is on it, with the mocks emptied after that
 * page.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { DisplayInfo, ProjectionData } from '../../../bridge/records'
import { type BibleFrame, type BibleSlide, DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { getPlace } from '../../program/cursors'
import { hallAt } from '../../program/hall'
import { generateId } from '../../program/records'
import {
  bible,
  held,
  notice,
  openProgram,
  output,
  screens,
  sermon,
  song,
  togglePage,
} from '../../program/samples.fixture'
import { parseLyricsToSections } from '../../program/sections'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { DEFAULT_STYLE } from '../../program/style'
import { performUndo } from '../../program/undo'
import { gotoBibleFrame } from '../preview/pick-page'
import { routeSectionStyle } from '../style/style-routing'
import { beginRun } from './films-on-air'
import { keepOutputsInPlace } from './keep-in-place'
import {
  clearAll,
  isForLater,
  isOnAir,
  keepPageOnAir,
  prepareWindow,
  projectCurrent,
  resumeHall,
  showOnNewWindows,
} from './on-air'
import { useProjectorStore } from './projector-store'
import { goToEnd, turnPage } from './turn-page'
import { openWindows } from './windows.fixture'

const projectSlide = vi.fn(async (_page: ProjectionData) => {})
const clearProjector = vi.fn(async () => {})
vi.stubGlobal('church', { projectSlide, clearProjector })
vi.stubGlobal('openOutputs', { takePlan: async () => {} })

let stop: () => void

beforeEach(async () => {
  vi.useFakeTimers()
  // The second argument replaces the whole state, so no window, phone or live switch of an earlier
  // test is left over.
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...openWindows('__default__') }, true)
  openProgram({ program: [song('a', ['one', 'two'], 1), notice('b')] })
  stop = keepOutputsInPlace()
  await projectCurrent()
  // Comes after the first page was projected, so that "two" is on the wall but isn't counted among
  // the pages of the test.
  vi.clearAllMocks()
})
afterEach(() => {
  // Stopping clears timers that belong to the fake clock, so it comes before the real one is back.
  stop()
  vi.useRealTimers()
})

/** The main process puts the hall's window on a display. */
const seat = (place: { readonly displayId: number; readonly look: string }) =>
  useProjectorStore.getState().updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: true, ...place })

/** Another programme comes while people watch. */
const replaceProgram = (fields: Partial<ProgramState>) =>
  useProgramStore.setState({ mark: generateId(), currentIndex: 0, profiles: [], ...fields })

/** The words that the screen gets after a change. */
async function shownAfter(change: () => void | Promise<void>): Promise<string[]> {
  // The mock isn't emptied here. A second call in the same test also returns the pages of the
  // first one, unless the test clears them in between; many expected lists below count on that.
  await change()
  await vi.runAllTimersAsync()
  return projectSlide.mock.calls.map(([page]) => page.content)
}

/**
 * Puts the new words into the draft alone. The item in the programme keeps its own until
 * updateSlide.
 */
const type = (word: string) => {
  held().startEditing('a')
  held().updateEditingDraft({ title: 'Song a', sections: ['one', word] })
}

test.each<[string, () => void | Promise<void>, string[]]>([
  ['half-typed words stay with the operator', () => type('tw'), []],
  [
    'a finished edit reaches the screen',
    () => {
      // Draft, item and end of the edit change in one go. Each change that followEdits cares about
      // restarts its timer, so the screen gets one page and not several.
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
      // Waits until the wall is dark before the correction. Otherwise the test would not tell a
      // cleared screen from one that is just being cleared.
      await clearAll()
      held().updateSectionContent('a', 1, 'too')
    },
    [],
  ],
])('%s', async (_name, change, expected) => {
  expect(await shownAfter(change)).toEqual(expected)
})

/** A key that turns, wherever the operator is. */
const turn = () => turnPage({ by: 'operator', direction: 1 })

/** The same for somebody who sees the hall alone. */
const turnFromAfar = () => turnPage({ by: 'hall', direction: 1 })

describe('the hall stays where the service stands', () => {
  // Song a stands at its second page, so "a2" is on the wall when each test here begins, unless it
  // opens another programme. From there the service goes on with "a3", "b1" and "b2".
  const songs = [song('a', ['a1', 'a2', 'a3'], 1), song('b', ['b1', 'b2']), song('c', ['c1', 'c2'])]
  beforeEach(async () => {
    openProgram({ program: songs })
    held().setWatchers({ isProjecting: true, hasViewers: true })
    await projectCurrent()
    vi.clearAllMocks()
  })

  test.each<[string, () => void, string[]]>([
    [
      'the first key on another item shows the page chosen there',
      () => held().setCurrentIndex(1),
      ['b1', 'b2'],
    ],
    ['so it does when the item on the wall was left out', () => held().removeSlide('a'), ['b1', 'b2']],
    [
      'one that was left out by mistake goes on when it is back',
      () => {
        // Both steps happen before a timer runs. With the song back in its place, the hall goes on
        // from "a2" to "a3", as if nothing had been left out.
        held().removeSlide('a')
        performUndo()
      },
      ['a3', 'b1'],
    ],
    [
      'after an edit of a later item the next key turns the page on the wall',
      () => {
        // The operator looks at song c and finishes an edit there. That must not count as choosing
        // c for the hall, so the next page is still "a3".
        held().setCurrentIndex(2)
        held().startEditing('c')
        held().updateSlide('c', { sections: ['see one', 'c2'] })
        held().stopEditing()
      },
      ['a3', 'b1'],
    ],
    [
      'one that is left out in the overview gives way to the next',
      () => {
        held().toggleOverviewMode()
        held().removeSlide('a')
      },
      ['b1', 'b2'],
    ],
    [
      'one that an undo took off the end gives way to the last',
      () => {
        // Two items are left after the removal, so index 2 lies one past the last of them. The
        // first key has to land on song c and show "c1".
        held().removeSlide('a')
        held().setCurrentIndex(2)
      },
      ['c1', 'c2'],
    ],
    ['after a look at the overview, too', () => held().toggleOverviewMode(), ['a3', 'b1']],
    ['back at the beginning, the first key shows it', () => held().resetToStart(), ['a1', 'a2']],
  ])('%s', async (_name, look, pages) => {
    // Looking around must send nothing. Two presses follow, and since the mock isn't emptied
    // between them, the last call returns both pages, such as "a3" and "b1" where the hall goes on
    // from "a2".
    expect(await shownAfter(look)).toEqual([])
    await shownAfter(turn)
    expect(await shownAfter(turn)).toEqual(pages)
  })

  test('no key shows what is half typed, also where the screens follow the typing; what comes after it is seen', async () => {
    // Written straight into the programme store. The next change in the projector store makes
    // tellWhoWatches write its own live switch over it, so nothing in this test touches that
    // store.
    held().setWatchers({ isFollowed: true })
    held().setCurrentIndex(1)
    held().startEditing('b')
    held().updateEditingDraft({ title: 'Song b', sections: ['b1 ha', 'b2'] })
    await shownAfter(turn)
    // The draft already said "b1 ha" when the key was pressed, yet the wall gets the finished
    // words "b1".
    expect((await shownAfter(turn)).at(-1)).toBe('b1')
    // Takes the place of the outer helper, which edits song a. This change comes after b is on the
    // wall, so it is followed at once, and the next key takes its page from the draft as well: "b2
    // amen".
    const type = () => held().updateEditingDraft({ title: 'Song b', sections: ['b1 hallelujah', 'b2 amen'] })
    expect((await shownAfter(type)).at(-1)).toBe('b1 hallelujah')
    expect((await shownAfter(turn)).at(-1)).toBe('b2 amen')
  })

  test('what is half typed stays on the wall when somebody shows it by hand', async () => {
    held().setWatchers({ isFollowed: true })
    held().startEditing('b')
    held().updateEditingDraft({ title: 'Song b', sections: ['b1 ha', 'b2'] })
    // Two presses lead from "a2" over "a3" to the first page of song b.
    for (const _ of [1, 2]) await shownAfter(turn)
    // Projecting by hand takes the draft as it is, unlike a key. This is the operator's own
    // decision to show half a line.
    expect((await shownAfter(projectCurrent)).at(-1)).toBe('b1 ha')
    // A new size is written to the stored song, whose words are still "b1". The page that follows
    // must join that size to the draft's words and not fall back to the stored ones.
    await shownAfter(() => held().updateSlideStyle('b', { text: { fontSize: 99 } }))
    expect(projectSlide.mock.lastCall?.[0]).toMatchObject({
      content: 'b1 ha',
      style: { text: { fontSize: 99 } },
    })
  })

  test('a reading that is corrected leaves the looks that are only tried with the operator', async () => {
    const psalm = bible('p', { [DEFAULT_OUTPUT]: screens(3) })
    openProgram({ program: [psalm] })
    held().setWatchers({ isProjecting: true, hasViewers: true })
    await projectCurrent()
    const shown = () => projectSlide.mock.lastCall?.[0]
    // Read before the size is changed to 99, so that the later comparison shows whether the tried
    // look has slipped through with the correction.
    const before = shown()?.style?.text?.fontSize
    held().updateSlideStyle('p', { text: { fontSize: 99 } })
    const [passage] = psalm.passages
    // with() makes a copy, so the sample keeps its verses. One text changes and the number of
    // verses stays the same, which lets the three screens fit again afterwards.
    const verses = passage.verses.with(0, { ...passage.verses[0], Scripture: 'corrected' })
    const correct = (now: typeof verses) => () =>
      held().updateSlide('p', { passages: [{ ...passage, verses: now }] })
    const partInto = (frames: readonly BibleFrame[]) => () =>
      held().initBibleFrames('p', DEFAULT_OUTPUT, frames)
    projectSlide.mockClear()
    // Until it is parted anew, all of it would stand on one screen.
    expect(await shownAfter(correct(verses))).toEqual([])
    // Once the screens are there again, the corrected words may go out. The size that comes with
    // them is still the old one, not 99.
    await shownAfter(partInto(screens(3).frames))
    expect(shown()?.content).toContain('corrected')
    expect([before, shown()?.style?.text?.fontSize]).toEqual([before, before])
    // One with other verses can't keep the screens that people have seen.
    await shownAfter(correct(verses.slice(0, 2)))
    // Two verses are left, with the indexes 0 and 1, and they make a single screen. The page must
    // hold verse 3:2, its last one.
    await shownAfter(partInto([{ passageIndex: 0, startVerseIndex: 0, endVerseIndex: 1 }]))
    expect(shown()?.content).toContain('verse 3:2')
  })

  test.each<[string, () => void, boolean]>([
    ['the operator’s keys', turn, false],
    ['a remote control or a phone', turnFromAfar, false],
    ['a remote control, with the live switch on', turnFromAfar, true],
  ])(
    'from the start again, people keep their page until the next press: of %s',
    async (_who, press, isLive) => {
      // Goes through the projector store, from which tellWhoWatches copies the switch into the
      // programme's isFollowed.
      useProjectorStore.getState().setSyncEnabled(isLive)
      // The programme is back at its beginning, but "a2" stays on the wall. The correction in the
      // next line still has to reach that page, although the service no longer stands there.
      expect(await shownAfter(() => held().resetToStart())).toEqual([])
      expect(await shownAfter(() => held().updateSectionContent('a', 1, 'a2!'))).toEqual(['a2!'])
      // An edit of another song that is opened and given up must not use up the restart. The first
      // press afterwards still shows "a1", and the second one turns to the corrected "a2!".
      held().startEditing('c')
      held().cancelEditing()
      vi.clearAllMocks()
      await shownAfter(press)
      expect(await shownAfter(press)).toEqual(['a1', 'a2!'])
      // With its first page before them, nobody presses in vain.
      held().resetToStart()
      await shownAfter(press)
      // The press before has put "a1" on the wall, so this restart begins with the page that
      // people already see. The next press therefore leads on to "a2!" instead of sending "a1"
      // again.
      held().resetToStart()
      vi.clearAllMocks()
      expect(await shownAfter(press)).toEqual(['a2!'])
      // A phone may still have the last song in hand.
      held().setCurrentIndex(2)
      await shownAfter(projectCurrent)
      held().resetToStart()
      vi.clearAllMocks()
      // Names the song that the phone still holds, c, though the service has gone back to its
      // start. The press must not turn within c or beyond it, but show "a1".
      const pressOnPhone = () => turnPage({ by: 'hall', direction: 1, slideId: 'c' })
      expect(await shownAfter(pressOnPhone)).toEqual(['a1'])
    },
  )

  test('a service that begins anew behind a black wall shows its first page, and not the second', async () => {
    held().setCurrentSection('a', 0)
    await shownAfter(projectCurrent)
    await clearAll()
    held().resetToStart()
    vi.clearAllMocks()
    // The first page was on the wall before it went dark, as in the restart on "a1" above. Here
    // nobody sees it, so the press has to light it up again and may not count it as read.
    expect(await shownAfter(turn)).toEqual(['a1'])
  })

  test('before anything was chosen or shown, a step back begins at the end in the overview, and nowhere else', async () => {
    // With the index at -1 no item is chosen, and the hall has no page yet, so a step has nothing
    // to start from.
    openProgram({ program: songs, currentIndex: -1, overviewMode: true })
    held().setWatchers({ isProjecting: true, hasViewers: true })
    vi.clearAllMocks()
    const stepBack = (staysInside: boolean) => () => turnPage({ by: 'operator', direction: -1, staysInside })
    expect(await shownAfter(stepBack(false))).toEqual([])
    // Stepping back from nothing lands on the last song. It shows "c1", where that song stands,
    // and not its last page "c2".
    expect(await shownAfter(stepBack(true))).toEqual(['c1'])
  })

  test('quick presses follow each other, and a black wall stays black', async () => {
    // The presses aren't waited for, so each one comes while the page before it may still be on
    // its way.
    for (let press = 0; press < 3; press++) turn()
    const pages = await shownAfter(() => {})
    // Drops repeats that follow each other. A page may be sent twice, but none may be missing or
    // out of order.
    expect(pages.filter((page, index) => page !== pages[index - 1])).toEqual(['a3', 'b1', 'b2'])
    vi.clearAllMocks()
    turn()
    // The press and the clearing come right after each other. Its page "c1" still goes out, but
    // nothing may follow it and light the wall again.
    expect(await shownAfter(clearAll)).toEqual(['c1'])
  })

  test.each([
    ['Home', -1, 0, 'a2'],
    ['End', 1, 2, 'c1'],
  ] as const)(
    '%s lights up a black wall, also where that item was on it',
    async (_key, direction, item, page) => {
      // Adds a place that isn't filled yet. End must still arrive at "c1", a page with words, and
      // not at the empty place.
      held().insertPlaceholderSlide('lyrics', 'Late song')
      held().setCurrentIndex(item)
      await shownAfter(projectCurrent)
      await shownAfter(clearAll)
      vi.clearAllMocks()
      // Home gives "a2" and not "a1", since it goes to the first item at the page where that
      // stands. Just the last page counts here, whatever was sent on the way.
      expect((await shownAfter(() => goToEnd(direction))).at(-1)).toBe(page)
    },
  )

  test('quick presses leave out no screen of a passage, nor a passage that isn’t divided yet', async () => {
    const whole = bible('whole')
    openProgram({
      program: [song('a', ['a1']), bible('p', { [DEFAULT_OUTPUT]: screens(2) }), whole, songs[1]],
    })
    held().setWatchers({ isProjecting: true, hasViewers: true, seenOutputs: [DEFAULT_OUTPUT] })
    await shownAfter(projectCurrent)
    // Makes all presses in one go and then tells which item the hall is on, together with the
    // place of passage p. The second value belongs to p even when the hall has moved on.
    const seen = async (...presses: (1 | -1)[]) => {
      await shownAfter(() => {
        for (const direction of presses) turnPage({ by: 'hall', direction })
      })
      const { hall, program } = held()
      return [hall?.slide?.id, getPlace(program[1])]
    }
    // From "a1" the first press reaches p and the second its other screen, at place 1. If quick
    // presses ran together, that screen would be left out.
    expect(await seen(1, 1)).toEqual(['p', 1])
    expect(await seen(-1)).toEqual(['p', 0])
    // From the first screen of p, one press leads to its second and the next to the undivided
    // passage. The third must not jump over that one to song b while its screens are unknown.
    // Passage p is back at place 0 by then.
    expect(await seen(1, 1, 1)).toEqual(['whole', 0])
    // What is shown by hand doesn't give way to one that was asked for right before.
    await seen(-1)
    // Not waited for: the operator's choice of song b follows while this press is still being
    // worked on, and the later one has to win.
    turnFromAfar()
    held().setCurrentIndex(3)
    await shownAfter(projectCurrent)
    expect(isOnAir('b')).toBe(true)
  })

  test('what takes the place of the item on the wall comes after it', async () => {
    await shownAfter(() => held().duplicateSlide('a'))
    // The copy stands right behind song a. When a is left out, the copy moves to index 0, where
    // the wall's item was. A press must show it and not take it for the one that was already seen.
    const copy = held().program[1].id
    await shownAfter(() => held().removeSlide('a'))
    await shownAfter(turnFromAfar)
    expect(isOnAir(copy)).toBe(true)
  })

  test('a passage that is being made or corrected is leafed through without the hall', async () => {
    const psalm = bible('p', { [DEFAULT_OUTPUT]: screens(3) })
    openProgram({ program: [...songs, psalm] })
    await shownAfter(projectCurrent)
    vi.clearAllMocks()
    held().setCurrentIndex(3)
    // The draft has an id of its own and isn't part of the programme, so leafing through it
    // concerns the operator alone.
    held().setCreationDraft({ ...psalm, id: 'new' })
    expect(await shownAfter(() => gotoBibleFrame(held().creationDraft as BibleSlide, 1))).toEqual([])
    held().startEditing('p')
    expect(await shownAfter(() => gotoBibleFrame(psalm, 2))).toEqual([])
    // Leafing during an edit does move the place of the item itself, here to its third screen.
    // When the edit ends, the place from before comes back, so the hall would still begin at the
    // first.
    expect(getPlace(held().program[3])).toBe(2)
    held().stopEditing()
    expect(getPlace(held().program[3])).toBe(0)
  })

  test('a passage that was chosen is shown by the next key, whatever has changed on the wall meanwhile', async () => {
    openProgram({ program: [...songs, bible('p', { [DEFAULT_OUTPUT]: screens(3) })] })
    held().setWatchers({ isProjecting: true, hasViewers: true })
    held().addGlobalWidget({ type: 'countdown' } as never)
    await shownAfter(projectCurrent)
    held().setCurrentIndex(3)
    // The countdown lies over the wall's song while the passage is already chosen. Taking it away
    // renews the page on the wall, and that must not make the hall forget the choice. Otherwise
    // the key would turn the song.
    await shownAfter(() => held().removeGlobalWidget(held().globalWidgets[0].id))
    vi.clearAllMocks()
    await shownAfter(turn)
    expect(projectSlide.mock.lastCall?.[0].type).toBe('bible')
  })

  // Item 0 is the song on the wall, and its section 1 is the very page that people see. Item 1 is
  // a song that isn't on it. Neither may send anything while a colour is tried.
  test.each([0, 1])('the look of a section is tried without the hall (item %i)', async (item) => {
    const design = () => {
      held().setCurrentIndex(item)
      held().startDesigningSection(1)
      routeSectionStyle({ text: { color: 'red' } })
    }
    expect(await shownAfter(design)).toEqual([])
  })

  test('a phone turns the page on the wall, wherever the operator looks', async () => {
    await shownAfter(() => held().setCurrentIndex(2))
    expect(await shownAfter(turnFromAfar)).toEqual(['a3'])
    // The phone has moved the hall and nothing else: the operator still looks at song c.
    expect(held().currentIndex).toBe(2)
  })

  test.each([
    ['the next one, which begins anew once people have seen it to its end', 1, 'c1'],
    ['the one before, where that was left', -1, 'a2'],
  ] as const)(
    'for a phone, what was left out on the wall gives way to %s',
    async (_which, direction, page) => {
      // Song c is shown first, at its second and last page, and then song b. So b is on the wall
      // when it is left out, while c has been seen to its end.
      for (const item of [2, 1]) {
        held().setCurrentIndex(item)
        held().setCurrentSection('c', 1)
        await shownAfter(projectCurrent)
      }
      held().setCurrentIndex(0)
      await shownAfter(() => held().removeSlide('b'))
      vi.clearAllMocks()
      // Forward leads to c, which begins again at "c1" although it was left at "c2". Backward
      // leads to a, which has kept its place at "a2".
      expect(await shownAfter(() => turnPage({ by: 'hall', direction }))).toEqual([page])
    },
  )

  test('no verse is left out when a passage gets smaller letters while people read it', async () => {
    // Parts the six verses into equal screens: three to a screen gives the indexes 0 to 2 and 3 to
    // 5. The number must divide six. With four, a length of 1.5 would be cut to one screen, and
    // the last two verses would be missing.
    const partedBy = (verses: number): BibleFrame[] =>
      Array.from({ length: 6 / verses }, (_, index) => ({
        ...{ passageIndex: 0, startVerseIndex: index * verses },
        endVerseIndex: (index + 1) * verses - 1,
      }))
    openProgram({ program: [bible('p')] })
    held().initBibleFrames('p', DEFAULT_OUTPUT, partedBy(1))
    held().setWatchers({ isProjecting: true, hasViewers: true, seenOutputs: [DEFAULT_OUTPUT] })
    await shownAfter(projectCurrent)
    vi.clearAllMocks()
    // Gives the verse numbers of the last page as one string, such as "123" for 3:1 to 3:3. One
    // digit is enough for a passage of six verses.
    const versesAfter = async (step: () => void) =>
      (await shownAfter(step))
        .at(-1)
        ?.match(/(?<=verse 3:)\d/g)
        ?.join('')
    held().initBibleFrames('p', DEFAULT_OUTPUT, partedBy(3))
    // People have read verse 1 alone when the screens grow to three verses. Going straight to the
    // second screen would leave out verses 2 and 3, so the first press shows "123" and the next
    // one "456".
    expect([await versesAfter(turn), await versesAfter(turn)]).toEqual(['123', '456'])
    // Larger ones bring no page again that has been read.
    held().initBibleFrames('p', DEFAULT_OUTPUT, partedBy(2))
    // In twos the screens are 12, 34 and 56. The wall's page begins with verse 4, which now lies
    // in the second screen, so the press goes on to the third.
    expect(await versesAfter(turn)).toBe('56')
  })

  test('an output that is made while people read joins them at their verse', async () => {
    const projectSlideTo = vi.fn(async (_output: string, _page: ProjectionData) => {})
    // The new output is served by its name, so church needs projectSlideTo here besides the call
    // for the hall.
    vi.stubGlobal('church', { projectSlide, projectSlideTo, clearProjector })
    // Six screens of one verse each, standing at index 3, so people are reading verse 3:4.
    openProgram({ program: [bible('p', { [DEFAULT_OUTPUT]: screens(6, 3) })] })
    await shownAfter(projectCurrent)
    useProgramStore.setState({ profiles: [output('Overflow')] })
    // The new output gets screens of its own, without a place to go on from. It has to take the
    // hall's verse, or its window would open with verse 3:1.
    held().initBibleFrames('p', 'Overflow', screens(6).frames)
    await prepareWindow('Overflow')
    expect(projectSlideTo.mock.lastCall?.[1].content.match(/verse 3:\d/g)).toEqual(['verse 3:4'])
  })

  test.each<[string, () => void]>([
    ['page is chosen again', () => held().setCurrentIndex(0)],
    ['form is opened', () => held().startEditing('s')],
    [
      'page is chosen again behind a black wall',
      () => {
        // Not waited for, since the page is chosen again in the same step. The points that were
        // uncovered have to outlast the dark wall as well.
        void clearAll()
        held().setCurrentIndex(0)
      },
    ],
  ])('points that people see don’t begin anew when their %s', async (_what, comeBack) => {
    const points = { projectionType: 'points', items: ['one', 'two', 'three'] } as const
    openProgram({ program: [sermon('s', [points]), notice('n')] })
    held().setWatchers({ isProjecting: true, hasViewers: true })
    // Nobody has seen anything yet: the first key shows the page.
    await shownAfter(turn)
    expect(projectSlide.mock.lastCall?.[0].sermonReveal?.revealedCount).toBe(0)
    // Two presses uncover "one" and "two". If coming back began the page anew, the press at the
    // end would not bring the count to three.
    for (const _ of [1, 2]) await shownAfter(turn)
    held().setCurrentIndex(1)
    comeBack()
    await shownAfter(turn)
    expect(projectSlide.mock.lastCall?.[0].sermonReveal?.revealedCount).toBe(3)
  })

  test.each<[string, () => void | Promise<void>]>([
    ['the operator shows it', projectCurrent],
    ['the operator turns', () => turn()],
    ['a remote control turns', () => turnFromAfar()],
  ])(
    'a page that was hidden behind a black wall gives way to the next when its sermon is chosen again and %s',
    async (_how, show) => {
      const pages = ['one', 'private', 'two', 'three'].map((content) => ({ content }))
      openProgram({ program: [sermon('s', pages), notice('n')], isProjecting: true, hasViewers: true })
      await shownAfter(projectCurrent)
      expect((await shownAfter(turn)).at(-1)).toBe('private')
      await clearAll()
      // Takes "private" out while it is still the page that the hall stands at, behind the dark
      // wall.
      togglePage('s', 1)
      // Leaving the sermon and coming back chooses it anew, which could bring back the page where
      // it was left. That one is hidden now, so "two" must come, whoever asks for it.
      held().setCurrentIndex(1)
      held().setCurrentIndex(0)
      expect((await shownAfter(show)).at(-1)).toBe('two')
    },
  )
})

const red = { text: { color: 'red' } } as const

test.each<[string, () => void]>([
  ['an item', () => held().updateSlideStyle('a', red)],
  ['a section', () => held().updateSectionStyle('a', 1, red)],
  ['an output', () => held().updateProfileStyleOverrides('Hall', red)],
])(
  'looks that are tried for %s come with the next step, and corrected words before them',
  async (_of, look) => {
    // Opens the same programme again with an output on display 2 and seats the hall's window there
    // with its look. Without that, the row that changes the output's own style would touch nothing
    // on the wall.
    openProgram({ ...held(), profiles: [output('Hall')], displayAssignments: { Hall: 2 } })
    seat({ displayId: 2, look: 'Hall' })
    await shownAfter(projectCurrent)
    vi.clearAllMocks()
    const colour = () => projectSlide.mock.lastCall?.[0].style.text.color
    // The change does reach followEdits, because the programme or the profiles are new. Still no
    // page may go out, since no word is different.
    expect(await shownAfter(look)).toEqual([])
    expect(await shownAfter(() => held().updateSectionContent('a', 1, 'too'))).toEqual(['too'])
    // The correction has brought its words in the colour from before. Red waits until the operator
    // projects the page himself.
    expect(colour()).toBe('#ffffff')
    await shownAfter(projectCurrent)
    expect(colour()).toBe('red')
  },
)

test('the looks of a sermon’s page are tried without the hall, too', async () => {
  const page = { id: 's-0', projectionType: 'custom', content: 'Light' } as const
  openProgram({ program: [sermon('s', [page])] })
  await shownAfter(projectCurrent)
  vi.clearAllMocks()
  expect(await shownAfter(() => held().updateSermonProjectionStyleGroup('s', 0, red))).toEqual([])
  // Brings the colour and the new word in a single change. The two have to be told apart: "Life"
  // goes to the wall at once, in the white that it had.
  const correct = () =>
    held().updateSlide('s', { projectionSlides: [{ ...page, style: red, content: 'Life' }] })
  expect(await shownAfter(correct)).toEqual(['Life'])
  expect(projectSlide.mock.lastCall?.[0].style.text.color).toBe('#ffffff')
})

test('a countdown that was deleted leaves the wall at once, one that was added or moved waits', async () => {
  const widgets = () => projectSlide.mock.lastCall?.[0].widgets?.map(({ type }) => type)
  expect(await shownAfter(() => held().addGlobalWidget({ type: 'countdown' } as never))).toEqual([])
  // Puts the countdown on the wall, so that the following steps deal with one that people see.
  await projectCurrent()
  vi.clearAllMocks()
  const [{ id }] = held().globalWidgets
  expect(await shownAfter(() => held().updateGlobalWidget(id, { opacity: 0.5 }))).toEqual([])
  const { mark, program, globalWidgets } = held()
  // The empty programme has no countdown either. As it is only begun, its missing widget must not
  // be taken for a deleted one, and the wall keeps its page.
  expect(await shownAfter(() => replaceProgram({ program: [], globalWidgets: [] }))).toEqual([])
  // Brings back the old mark along with the contents, so this is the same programme returning and
  // not yet another one.
  replaceProgram({ mark, program, globalWidgets })
  expect(await shownAfter(() => held().removeGlobalWidget(id))).toEqual(['two'])
  // The page "two" was sent again for the sake of the countdown alone, and now it carries no
  // widgets.
  expect(widgets()).toBeUndefined()
})

test('a countdown runs on over the page that people keep when the service begins anew, whatever is corrected there', async () => {
  useProjectorStore.getState().setSyncEnabled(true)
  held().addGlobalWidget({ type: 'countdown' } as never)
  await shownAfter(projectCurrent)
  const [{ id }] = held().globalWidgets
  const running = { isRunning: true, remainingTime: 600 }
  held().setWidgetState(id, running)
  // Going back to the start must not stop the clock that people are watching. The corrected page
  // goes out with the state in which the countdown runs, 600 left, and not with a fresh one.
  held().resetToStart()
  await shownAfter(() => held().updateSectionContent('a', 1, 'too'))
  expect(projectSlide.mock.lastCall?.[0]).toMatchObject({ content: 'too', widgetStates: { [id]: running } })
})

test('with the live switch on, a cancelled edit leaves nothing on the screen', async () => {
  useProjectorStore.getState().setSyncEnabled(true)
  type('tw')
  // By hand the half-typed "tw" reaches the screen, so there is something to take back when the
  // edit is cancelled.
  await projectCurrent()
  expect(projectSlide.mock.lastCall?.[0].content).toBe('tw')
  expect((await shownAfter(() => held().cancelEditing())).at(-1)).toBe('two')
})

describe('another song in the place of the one that people sing', () => {
  // This first section has a label and a colour of its own. Both belong to the old words and would
  // cling to the new song if looks were kept by position.
  const sung = { content: '许多危险 试炼网罗 我已安然经过', label: '姊妹', style: red }
  const hymn = song('a', [sung, '奇异恩典 何等甘甜 我罪已得赦免', '靠主恩典 安全不怕 更引导我归家'], 2)
  // Has three pages, just like the hymn, so the number of pages doesn't show that this is another
  // song.
  const psalm = [
    '耶和华是我的牧者 我必不至缺乏',
    '他使我躺卧在青草地上 领我在可安歇的水边',
    '他使我的灵魂苏醒',
  ]
  const shown = () => projectSlide.mock.lastCall?.[0]
  beforeEach(async () => {
    // The output sets a size of 99 for the first section of item a. The new song takes over that
    // id and position, but must not take over the size.
    const overrides = { slideOverrides: { a: { sectionOverrides: { 0: { text: { fontSize: 99 } } } } } }
    openProgram({ program: [hymn, notice('b')], profiles: [output('Hall', { styleOverrides: overrides })] })
    held().updateDisplayAssignment('Hall', 2)
    held().updateSectionStyle('a', 2, red)
    seat({ displayId: 2, look: 'Hall' })
    await shownAfter(projectCurrent)
    projectSlide.mockClear()
  })

  test('begins at its first page, in looks of its own', async () => {
    // The hall stood at the hymn's third page. Words that have nothing in common with it begin at
    // the first page and not at the third.
    expect(await shownAfter(() => held().updateSlide('a', { sections: psalm }))).toEqual([psalm[0]])
    expect(shown()?.style.text).toMatchObject({ color: '#ffffff', fontSize: 48 })
    expect(shown()).not.toHaveProperty('sectionLabel')
  })

  test('is read from its beginning while it is typed with the live switch on, and then turned like any other', async () => {
    useProjectorStore.getState().setSyncEnabled(true)
    held().startEditing('a')
    const text = psalm.join('\n\n')
    // Types the text one character at a time, from nothing to the whole, so each state in between
    // passes through the live switch.
    for (let length = 0; length <= text.length; length++) {
      const sections = parseLyricsToSections(text.slice(0, length))
      await shownAfter(() => held().updateEditingDraft({ title: ' ', sections }))
    }
    const pages = projectSlide.mock.calls.map(([page]) => page.content)
    // Each page that was sent must be a beginning of the first one; an empty page passes, too. A
    // leftover of the hymn or a jump to the page being typed would show up in the list.
    expect(pages.filter((page) => !psalm[0].startsWith(page))).toEqual([])
    expect(shown()?.style.text.fontSize).toBe(48)

    await shownAfter(turnFromAfar)
    // The turn works on the draft: the second page is on the wall while the item in the programme
    // still has its old title.
    expect([shown()?.content, held().program[0].title]).toEqual([psalm[1], 'Song a'])
    held().updateSlide('a', { sections: psalm })
    await shownAfter(() => held().stopEditing())
    // Finishing the edit changes where the words are kept but not the words, so the wall stays at
    // the second page.
    expect(shown()?.content).toBe(psalm[1])
    await shownAfter(() => void performUndo())
    // With the hymn back, its third page returns, which is where people were singing before the
    // other song came.
    expect(shown()?.content).toBe(hymn.sections[2])
  })

  test('that was put there behind a black wall takes no half word by a key', async () => {
    // Sets the phase itself instead of calling clearAll, so that the hall keeps its item and
    // counts as dark.
    held().setHall({ ...held().hall!, phase: 'black' })
    held().updateSlide('a', { sections: psalm })
    held().startEditing('a')
    // The draft has one more word on the first page than the stored song. The key lights up the
    // wall with the stored one.
    held().updateEditingDraft({ title: '诗篇', sections: [`${psalm[0]} 我`, ...psalm.slice(1)] })
    expect((await shownAfter(turnFromAfar)).at(-1)).toBe(psalm[0])
  })
})

test('the hall’s window has the look that belongs on its display, whichever output the operator looks at', async () => {
  openProgram({
    program: [notice('a')],
    profiles: [output('Stage', { canvasWidth: 1024, canvasHeight: 768 }), output('Singers')],
    activeProfileId: 'Singers',
    defaultStyle: {
      ...DEFAULT_STYLE,
      layout: { ...DEFAULT_STYLE.layout, paddingLeft: 187, paddingRight: 762 },
    },
  })
  // Both displays are 1280 by 720, which is the size that the built-in output has to fill.
  const availableDisplays = [2, 3].map(
    (id) => ({ id, logicalWidth: 1280, logicalHeight: 720 }) as DisplayInfo,
  )
  useProjectorStore.setState({ availableDisplays })
  await shownAfter(projectCurrent)
  // Seats the window with another look and reads the page that followSeats causes. The mock is
  // emptied first, so a page that fails to come gives undefined values instead of those of the
  // last look. The right padding follows the width: 411 of 1024 and 514 of 1280 are both about 40
  // percent.
  const canvasOf = async (look: string) => {
    projectSlide.mockClear()
    await shownAfter(() => seat({ displayId: 2, look }))
    const page = projectSlide.mock.lastCall?.[0]
    return [page?.canvasWidth, page?.canvasHeight, page?.style?.layout.paddingRight]
  }
  // The built-in one fills the whole display again, and leaves its text as much room there.
  expect([await canvasOf('Stage'), await canvasOf(DEFAULT_OUTPUT)]).toEqual([
    [1024, 768, 411],
    [1280, 720, 514],
  ])
})

test('another programme takes the screen, but one that is only begun leaves it as it is', async () => {
  // Each programme gets a new mark, which is what makes followProgram hand the windows over once
  // the plan is told.
  const open = (program: ProgramState['program']) => () => replaceProgram({ program })
  expect(await shownAfter(open([song('c', ['three'])]))).toEqual(['three'])
  vi.clearAllMocks()
  expect(await shownAfter(open([]))).toEqual([])
  // A song without words in a place still to be filled counts as little as no item at all.
  expect(await shownAfter(open([{ ...song('e', []), placeholder: true }]))).toEqual([])
  expect(clearProjector).not.toHaveBeenCalled()
  // Who turns pages from afar doesn't see what is being prepared.
  expect(isForLater()).toBe(true)
  expect(await shownAfter(open([song('d', ['four'])]))).toEqual(['four'])
  expect(isForLater()).toBe(false)
})

test('on a black wall a key shows the first page of a programme that was opened, and nothing of one that is only begun', async () => {
  await clearAll()
  const open = (program: ProgramState['program']) => () => replaceProgram({ program })
  // On a dark wall even a whole programme waits for a key, unlike on one that shows a page.
  expect(await shownAfter(open([song('c', ['three'])]))).toEqual([])
  await shownAfter(open([]))
  // The song is added to a programme that was begun empty. It is still being prepared, so the key
  // shows nothing, although there is a page by now.
  held().addSlide(song('d', ['four']))
  expect(await shownAfter(turn)).toEqual([])
  await shownAfter(open([song('e', ['five'])]))
  expect(await shownAfter(turn)).toEqual(['five'])
})

test('after a crash of the editor’s page its programme leaves the screen alone, and later comes back like any other', async () => {
  const mark = generateId()
  const comeBack = () => replaceProgram({ mark, program: [song('c', ['three'])] })
  const recover = () => {
    comeBack()
    // Runs before followProgram's timer, so the hall already belongs to this programme when the
    // windows are handed over, and the page on the screen isn't sent again.
    resumeHall(hallAt(held()))
  }
  expect(await shownAfter(recover)).toEqual([])
  await shownAfter(() => replaceProgram({ program: [song('d', ['four'])] }))
  // The same mark comes back, this time without resuming the hall, and is shown like any opened
  // programme. "four" is in the list because the mock still holds the step before.
  expect(await shownAfter(comeBack)).toEqual(['four', 'three'])
})

test.each(['before', 'after'])(
  'a screen that is closed %s the next programme is begun opens without the old page',
  async (when) => {
    const steps = [
      () => useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false }),
      () => replaceProgram({ program: [] }),
    ]
    // The old page may be dropped once no window is open and the programme is empty, and one of
    // the two isn't enough. Closing goes through forgetOldPage and the new programme through
    // handOverWindows, so whichever comes second has to do it, and just once.
    const [first, second] = when === 'before' ? steps : steps.toReversed()
    await shownAfter(first)
    expect(clearProjector).not.toHaveBeenCalled()
    await shownAfter(second)
    expect(clearProjector).toHaveBeenCalledOnce()
  },
)

test('a service behind an empty place turns at its first press, and goes on where its screens were closed', async () => {
  const welcome = notice('w', { placeholder: true })
  openProgram({ program: [welcome, song('a', ['one', 'two']), song('b', ['three', 'four'])] })
  await shownAfter(projectCurrent)
  // The empty place has let "one" through, so three presses lead over "two" and "three" to "four".
  // If the first press were spent on leaving the empty place, the last page would be "three".
  for (const press of [turn, turnFromAfar, turnFromAfar]) await shownAfter(press)
  expect(projectSlide.mock.lastCall?.[0].content).toBe('four')
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  // Ends the hall's stay after its window has closed. The programme still has to know its place,
  // because the new window begins with "four" and not with the welcome.
  held().leaveHall()
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: true })
  await shownAfter(projectCurrent)
  expect(projectSlide.mock.lastCall?.[0].content).toBe('four')
})

test('whoever is about to fill an empty place stays there, whatever comes to the screen meanwhile', async () => {
  openProgram({ program: [notice('w', { placeholder: true }), song('a', ['one', 'two'])] })
  held().startEditing('w')
  expect(await shownAfter(projectCurrent)).toEqual(['one'])
  // The screen has gone on to the song, but the form for the empty place is still open. Moving the
  // operator along would take it away from him.
  expect(held().currentIndex).toBe(0)
  held().stopEditing()
  held().setCurrentIndex(0)
  await shownAfter(projectCurrent)
  expect(held().currentIndex).toBe(0)
})

test('a press that comes before the first page shows that one, also where the last screens ended with it', async () => {
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  held().leaveHall()
  // The new run begins before the window is open, and its first page hasn't been sent when the
  // press comes.
  beginRun()
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: true })
  // The last screens ended with "two", so the press could be taken for a turn away from it. The
  // new ones have shown nothing yet, and so "two" comes first.
  expect(await shownAfter(turnFromAfar)).toEqual(['two'])
  await shownAfter(projectCurrent)
  expect((await shownAfter(turnFromAfar)).at(-1)).toBe('Tea after the service')
})

test.each([
  ['have that page already, and the press turns it', 0, 'Tea after the service'],
  ['have another, and the press shows the one that was chosen for the screens', 2, 'three'],
])('phones that follow all the time %s', async (_case, chosen, expected) => {
  const { updateInstanceStatus, setSyncRunning } = useProjectorStore.getState()
  held().addSlide(song('c', ['three']))
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: false })
  // The window is closed but phones follow on, and the hall isn't left. Whoever has a phone in
  // hand still sees "two".
  setSyncRunning(true, [DEFAULT_OUTPUT])
  held().setCurrentIndex(chosen)
  beginRun()
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: true })
  // With song a chosen, the phones already have its page, and the press turns it to the notice.
  // With the added song at index 2, they have another page than the one chosen, so the press shows
  // "three" first.
  expect(await shownAfter(turnFromAfar)).toEqual([expected])
})

test('an edit of what the last screens ended with isn’t seen on those that are just opening', async () => {
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  held().leaveHall()
  held().setCurrentIndex(1)
  beginRun()
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: true })
  // The correction concerns "two", which was the end of the last run. Sending it would put an old
  // page on a window that waits for the notice.
  expect(await shownAfter(() => held().updateSectionContent('a', 1, 'too'))).toEqual([])
  expect(await shownAfter(() => showOnNewWindows([]))).toEqual(['Tea after the service'])
})

test('screens that are opened one soon after the other begin with what is chosen, and not where the last ones ended', async () => {
  const pages: Record<string, string> = {}
  // Keeps the last page of each output, so the two windows can be compared with each other.
  const projectSlideTo = async (id: string, { content }: ProjectionData) => {
    pages[id] = content
  }
  vi.stubGlobal('church', { projectSlide, projectSlideTo, clearProjector })
  openProgram({
    program: [song('a', ['one', 'two']), notice('b')],
    profiles: [output('hall'), output('stage')],
  })
  held().setCurrentIndex(1)
  await shownAfter(projectCurrent)
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  held().leaveHall()
  held().setCurrentIndex(0)
  for (const profileId of ['hall', 'stage']) {
    // The page is made ready before the window counts as open, so it has to come from the choice,
    // "one", and not from the notice that the rehearsal ended with.
    await prepareWindow(profileId)
    // Nobody sees the last page of a rehearsal for a moment.
    expect(pages[profileId]).toBe('one')
    useProjectorStore.getState().updateInstanceStatus({ profileId, isOpen: true, displayId: 1 })
  }
  await showOnNewWindows(['hall'])
  await showOnNewWindows(['stage'])
  expect(pages).toEqual({ hall: 'one', stage: 'one' })
  // Both windows were opened apart from each other, but one press has to turn them together.
  turnFromAfar()
  await vi.runAllTimersAsync()
  expect(pages).toEqual({ hall: 'two', stage: 'two' })
  // The afterEach doesn't take back a replaced global, so the church without named outputs is set
  // again for the tests that follow.
  vi.stubGlobal('church', { projectSlide, clearProjector })
})

test('a screen that somebody opens by hand before it has returned goes on with its page, wherever the operator looks', async () => {
  const { updateInstanceStatus } = useProjectorStore.getState()
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: true, displayId: 2 })
  held().setCurrentIndex(1)
  // The display was unplugged and nobody closed the window, so the hall isn't left and keeps its
  // page for the return.
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: false, displayDisconnected: true, displayId: 2 })
  projectSlide.mockClear()
  await prepareWindow(DEFAULT_OUTPUT)
  updateInstanceStatus({ profileId: DEFAULT_OUTPUT, isOpen: true, displayId: 3 })
  await showOnNewWindows([DEFAULT_OUTPUT])
  // One page goes out while the window is prepared and one when it is there. Both are "two",
  // though the operator has chosen the notice at index 1.
  expect(projectSlide.mock.calls.map(([{ content }]) => content)).toEqual(['two', 'two'])
})

test('screens that were opened over an empty programme begin with its first page', async () => {
  openProgram({ program: [] })
  held().setWatchers({ isProjecting: true, hasViewers: true })
  await shownAfter(projectCurrent)
  held().addSlide(song('a', ['one', 'two']))
  // Projecting the empty programme sent nothing, so the press is the first to show a page and must
  // not turn past "one".
  expect(await shownAfter(turn)).toEqual(['one'])
})

const unfilled = { ...song('e', []), placeholder: true }

test.each<[string, () => void | Promise<void>, string | undefined]>([
  [
    'after a correction on a black wall',
    async () => {
      await clearAll()
      held().updateSectionContent('a', 1, 'too')
    },
    'too',
  ],
  [
    'after the song was left out while nobody watched',
    async () => {
      useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
      held().removeSlide('a')
      // The timers run while the window is still closed, so the removal is dealt with before
      // anybody watches again.
      await vi.runAllTimersAsync()
      useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: true })
    },
    undefined,
  ],
])('what comes back from a place that isn’t filled is how it is now: %s', async (_name, change, expected) => {
  useProgramStore.setState({ program: [...held().program, unfilled] })
  await change()
  held().setCurrentIndex(held().program.length - 1)
  await vi.runAllTimersAsync()
  vi.clearAllMocks()
  // Projecting the unfilled place brings back what the hall had. The corrected song comes with its
  // new word, and a song that was removed doesn't come back: the list is empty, and its last entry
  // undefined.
  expect((await shownAfter(projectCurrent)).at(-1)).toBe(expected)
})

test('a place that is empty again after an undo leaves its page on the wall, and the next key leads on', async () => {
  useProgramStore.setState({ program: [unfilled, notice('b')], currentIndex: 0 })
  held().updateSlide('e', { sections: ['five'], placeholder: undefined })
  await shownAfter(projectCurrent)
  // The undo empties the place under the page that is being shown. Whether nothing is sent or the
  // same page again, "five" has to be the last one.
  expect((await shownAfter(() => void performUndo())).at(-1)).toBe('five')
  expect((await shownAfter(turnFromAfar)).at(-1)).toBe(notice('b').content)
})

test('screens that were opened over a programme without anything filled show its first page by a key, and another at once', async () => {
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  replaceProgram({ program: [unfilled] })
  await vi.runAllTimersAsync()
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: true })
  vi.clearAllMocks()
  expect(await shownAfter(projectCurrent)).toEqual([])
  // Its window would show the last page of an earlier service.
  expect(clearProjector).toHaveBeenCalled()
  held().updateSlide('e', { sections: ['five'], placeholder: undefined })
  // The place was filled by hand in a programme that had nothing to show, so its page waits for
  // the key.
  expect(await shownAfter(turn)).toEqual(['five'])

  openProgram({ program: [] })
  await shownAfter(projectCurrent)
  vi.clearAllMocks()
  // This wall is dark because there was nothing to show and not because somebody cleared it. A
  // programme that is opened now comes without a key.
  expect(await shownAfter(() => replaceProgram({ program: [song('c', ['three'])] }))).toEqual(['three'])
})

test('a programme that nobody here has asked for stays off the screen until somebody projects it', async () => {
  const { mark, program } = held()
  const arrive = () => {
    // The same service, with a word put right.
    replaceProgram({ program: [notice('b'), song('a', ['won', 'too'])], profiles: [output('Stage')] })
    // Called right after the change, before the timer that hands the windows over, so the wall
    // stays with the old programme.
    keepPageOnAir()
  }
  expect(await shownAfter(arrive)).toEqual([])
  // Nor does a film in it steer the one that is running there.
  expect(isOnAir('a')).toBe(false)
  // Taken back, the old one is where it was for the hall, whatever the operator was looking at.
  const takeBack = () => replaceProgram({ mark, program, currentIndex: 1 })
  // The old mark returns with the notice chosen. The hall still stands at "two" in it, so nothing
  // has to be sent.
  expect(await shownAfter(takeBack)).toEqual([])

  await shownAfter(arrive)
  held().setCurrentIndex(1)
  // Index 1 is the song in this programme. It begins at its own first page, "won", and doesn't
  // inherit the second page at which the old song stood.
  expect(await shownAfter(projectCurrent)).toEqual(['won'])

  // From then on it is one like any other.
  const { mark: visitor, program: guests } = held()
  await shownAfter(() => replaceProgram({ program: [song('c', ['three'])] }))
  const comeBack = () => replaceProgram({ mark: visitor, program: guests, currentIndex: 1 })
  // Since it was projected by hand, the programme now comes back to the screen by itself when it
  // is opened again, after "three" from the one in between.
  expect((await shownAfter(comeBack)).slice(-2)).toEqual(['three', 'won'])
})

test('a window that moves to another display goes on with its page, whatever has come from a phone', async () => {
  seat({ displayId: 2, look: DEFAULT_OUTPUT })
  await vi.runAllTimersAsync()
  projectSlide.mockClear()
  // The look is the same, but followSeats also compares the display, so the page goes out again
  // for the new one.
  expect(await shownAfter(() => seat({ displayId: 3, look: DEFAULT_OUTPUT }))).toEqual(['two'])
  replaceProgram({ program: [song('a', ['won', 'too'])] })
  keepPageOnAir()
  await vi.runAllTimersAsync()
  projectSlide.mockClear()
  // It keeps what it shows: there is no other look of it any more.
  expect(await shownAfter(() => seat({ displayId: 2, look: DEFAULT_OUTPUT }))).toEqual([])
})
