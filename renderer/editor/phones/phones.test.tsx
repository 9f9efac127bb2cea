// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  ProjectionData,
  ProjectionProfile,
  Slide,
  SyncControlMessage,
  SyncServerStatus,
} from '../../../bridge/records'
import { getPlace } from '../../program/cursors'
import {
  bible,
  deck,
  held,
  notice,
  openProgram,
  output,
  screens,
  sermon,
  song,
  video,
} from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { closeEditor, field, show, type } from '../../ui/form.fixture'
import { clearAll, keepPageOnAir, projectCurrent } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { openWindows } from '../outputs/windows.fixture'
import { notePhone } from './follow-service'
import { buildPreviewStateForProfile } from './preview-state'
import { initPreviewSync } from './preview-sync'
import { SyncPanel } from './SyncPanel'
import { useSyncControl } from './use-sync-control'

/**
 * Holds the listener that a mounted `Phones` has registered last; calling it is how a test plays a
 * phone. So `show(<Phones />)` has to come before the first message.
 */
let command: (message: SyncControlMessage) => void = () => {}
/**
 * What has gone out, in order: the name given to `record`, then the arguments of the call. It is
 * emptied in place, since the recorders hold on to this very array.
 */
const sent: [name: string, ...args: unknown[]][] = []
const record =
  (name: string) =>
  async (...args: unknown[]) => {
    sent.push([name, ...args])
  }
// The names tell the receivers apart in `sent`: 'project' is a page for the wall, while 'page',
// 'preview' and 'profiles' from the stub below are for phones.
vi.stubGlobal('church', {
  onSyncControl: (listener: typeof command) => {
    command = listener
    return () => {}
  },
  projectSlide: record('project'),
  clearProjector: record('clear'),
  onEscape: () => {},
})
vi.stubGlobal('sync', {
  updateProjectorState: record('page'),
  updateProjectorStateForProfile: record('page of'),
  updatePreviewState: record('preview'),
  updatePreviewStateForProfile: record('preview of'),
  updateProfiles: record('profiles'),
})

beforeEach(() => {
  sent.length = 0
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // `true` replaces the whole state, so the initial one is spread in to keep the store's actions.
  // One window is open, the default output's; tests without a screen empty `statuses` themselves.
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...openWindows('__default__') }, true)
})
afterEach(async () => {
  // What a phone has asked for is projected a moment later, and would reach the next test's programme.
  await new Promise((resolve) => setTimeout(resolve, 0))
  await closeEditor()
})

function Phones() {
  useSyncControl()
  return null
}

const place = (field: string) => (slide: Slide) => (slide as unknown as Record<string, unknown>)[field]
const goTo = (targetIndex: number): SyncControlMessage => ({ action: 'goto', targetIndex })

// By column: the name, the item, the message, how to read the result, the value expected there,
// and whether the wall gets a new page. Places count from 0, so `goTo(2)` is past the end of a
// song with two sections and changes nothing.
test.each<[string, Slide, SyncControlMessage, (slide: Slide) => unknown, unknown, boolean]>([
  ['a section', song('a', ['1', '2']), goTo(1), place('currentSection'), 1, true],
  ['a section that is not there', song('a', ['1', '2']), goTo(2), place('currentSection'), 0, false],
  ['a page', deck('a', 3), goTo(2), place('currentPage'), 2, true],
  [
    'a hidden sermon page',
    sermon('a', [{}, { hidden: true }]),
    goTo(1),
    place('currentProjectionIndex'),
    1,
    true,
  ],
  ['an announcement', notice('a'), goTo(0), place('currentPage'), undefined, false],
  ['a step on', song('a', ['1', '2']), { action: 'next' }, place('currentSection'), 1, true],
  ['a step past the end', notice('a'), { action: 'next' }, place('id'), 'a', false],
  [
    'a film command for a song',
    song('a', ['1']),
    { action: 'video-play' },
    place('playbackState'),
    undefined,
    false,
  ],
  ['nonsense', song('a', ['1']), { action: 'dance' as never }, place('currentSection'), 0, false],
])('a phone asks for %s', async (_name, slide, message, read, expected, isProjected) => {
  openProgram({ program: [slide] })
  await show(<Phones />)
  await projectCurrent()
  sent.length = 0
  await act(async () => command(message))
  // The wall's page goes out a moment after the command; a timer of 0 lets it through before
  // `sent` is read.
  await act(async () => new Promise((resolve) => setTimeout(resolve, 0)))
  expect(read(held().program[0])).toBe(expected)
  expect(sent.some(([name]) => name === 'project')).toBe(isProjected)
})

test('a phone steers the film on the wall, within what players can do, and none that is only chosen', async () => {
  openProgram({ program: [video('a'), video('b')] })
  await show(<Phones />)
  await projectCurrent()
  held().setCurrentIndex(1)
  await act(async () => {
    command({ action: 'video-rate', playbackRate: 3 })
    command({ action: 'video-seek', seekTime: -5 })
    command({ action: 'video-play' })
  })
  // The rate asked for was 3, and 2 is what the film on the wall gets. The chosen "b" still has
  // its 1 and doesn't play.
  const states = held().program.map((slide) => slide.type === 'video' && slide.playbackState)
  expect(states).toMatchObject([
    { playbackRate: 2, isPlaying: true },
    { playbackRate: 1, isPlaying: false },
  ])
})

test('what a phone has sent comes to the hall by the operator’s hand, and then phones turn its pages', async () => {
  const asks = async (message: SyncControlMessage) => {
    await act(async () => command(message))
    await act(async () => new Promise((resolve) => setTimeout(resolve, 0)))
    return sent.splice(0).some(([name]) => name === 'project')
  }
  openProgram({ program: [song('a', ['1', '2', '3', '4'])] })
  await show(<Phones />)
  keepPageOnAir()
  // Nothing has been projected by hand yet, so the step must not reach the wall; after
  // `projectCurrent` the same step must.
  expect(await asks({ action: 'next' })).toBe(false)
  await projectCurrent()
  sent.length = 0
  expect(await asks({ action: 'next' })).toBe(true)
})

const WORDS = ['1', '2', '3']

/** What the operator does while people sing the second verse of "a". */
test.each<[string, () => unknown, boolean]>([
  ['looks at another song', () => held().setCurrentIndex(1), true],
  [
    'is in the middle of a correction',
    () => {
      // The draft has other words in other places, "1" second instead of first, yet the phones
      // must go on showing what the hall has.
      held().startEditing('a')
      held().updateEditingDraft({ title: 'A', sections: ['0', '1'] })
    },
    true,
  ],
  [
    'goes black and looks at another song',
    async () => {
      await clearAll()
      held().setCurrentIndex(1)
    },
    true,
  ],
  ['prepares another service', () => openProgram({ program: [notice('a')], hall: held().hall }), false],
  ['leaves the song out', () => held().removeSlide('a'), false],
  ['empties its place', () => held().updateSlide('a', { sections: [], placeholder: true }), false],
])('the operator %s: phones keep their song', async (_name, act, isSteered) => {
  openProgram({ program: [song('a', WORDS, 1), song('b', WORDS)] })
  await show(<Phones />)
  await projectCurrent()
  const before = buildPreviewStateForProfile(null)
  expect(before).toMatchObject({ slideId: 'a', content: '2' })
  await act()
  expect(buildPreviewStateForProfile(null)).toEqual(before)
  sent.length = 0
  // Kept to compare by identity: steering "a" must leave the item that the operator has chosen
  // untouched, not even copied.
  const chosen = held().program[held().currentIndex]
  const asks = (message: SyncControlMessage) => {
    command({ ...message, slideId: 'a' })
    return buildPreviewStateForProfile(null)?.content
  }
  if (isSteered) {
    // From "2" a step leads to "3", and a jump to place 0 leads to "1"; the wall gets the same two
    // pages in that order.
    expect(asks({ action: 'next' })).toBe('3')
    expect(asks(goTo(0))).toBe('1')
    expect(sent.map(([, page]) => (page as ProjectionData).content)).toEqual(['3', '1'])
  } else {
    // The programme no longer has the song with its words, so the phones stay at "2" and nothing
    // is sent.
    expect([asks(goTo(0)), sent]).toEqual(['2', []])
  }
  if (chosen?.id !== 'a') expect(held().program[held().currentIndex]).toBe(chosen)
})

test('what a phone has asked of the item before turns nothing in the next one', async () => {
  openProgram({ program: [song('a', WORDS), song('b', WORDS)], currentIndex: 1 })
  await show(<Phones />)
  await projectCurrent()
  sent.length = 0
  // Both messages name "a", but "b" is on the wall. If `slideId` weren't heeded, the jump would
  // turn "b" to its third section.
  for (const message of [goTo(2), { action: 'next' } as const]) command({ ...message, slideId: 'a' })
  expect([sent, getPlace(held().program[1])]).toEqual([[], 0])
})

test('while no screen is open a preacher turns the pages of the chosen sermon, from the first press', async () => {
  // No window is open but the phones' service runs, so the preview is to follow the chosen item
  // and not the one projected before.
  useProjectorStore.setState({ statuses: {}, syncRunning: true })
  openProgram({ program: [song('a', WORDS), sermon('b', [{ title: 'one' }, { title: 'two' }])] })
  await show(<Phones />)
  await projectCurrent()
  held().setCurrentIndex(1)
  command({ action: 'next', slideId: 'b' })
  expect(buildPreviewStateForProfile(null)).toMatchObject({ slideId: 'b', content: 'two' })
})

test('with the last screen that closes, phones go over to the item that the operator has chosen', async () => {
  vi.useFakeTimers()
  openProgram({ program: [song('a', WORDS), song('b', WORDS)] })
  await projectCurrent()
  held().setCurrentIndex(1)
  const stop = initPreviewSync()
  // Answers with the newest preview, or undefined if none has gone out. The fake clock runs out
  // whatever delay there is, so the test needn't know it.
  const told = async () => {
    await vi.runAllTimersAsync()
    const [, preview] = sent.splice(0).findLast(([name]) => name === 'preview') ?? []
    return preview
  }
  expect(await told()).toMatchObject({ slideId: 'a' })
  useProjectorStore.setState({ statuses: {} })
  expect(await told()).toMatchObject({ changes: { slideId: 'b' } })
  stop()
  vi.useRealTimers()
})

test('who follows on a phone goes on with the song when the last screen is closed', async () => {
  openProgram({ program: [song('a', WORDS, 1), song('b', WORDS)] })
  await show(<Phones />)
  await projectCurrent()
  // People follow on phones as the last window closes. So "a" is expected to stay theirs after
  // `leaveHall`, and the step without a `slideId` goes from "2" to "3" in it, not in the chosen
  // "b".
  held().setWatchers({ isProjecting: true, hasViewers: true })
  useProjectorStore.setState({ statuses: {}, syncRunning: true })
  held().leaveHall()
  held().setCurrentIndex(1)
  sent.length = 0
  command({ action: 'next' })
  expect(sent).toMatchObject([['page', { content: '3' }]])
})

test('phones keep their outputs while another service is prepared, until people see that one', async () => {
  openProgram({ program: [notice('a')], profiles: [output('hall'), output('stage')] })
  await projectCurrent()
  const stop = initPreviewSync()
  // One list of ids for each message about outputs, so an empty answer means that none was sent,
  // not that there are no outputs.
  const told = async () => {
    await new Promise((resolve) => setTimeout(resolve, 0))
    const lists = sent.splice(0).filter(([name]) => name === 'profiles')
    return lists.map(([, profiles]) => (profiles as ProjectionProfile[]).map(({ id }) => id))
  }
  expect(await told()).toEqual([['hall', 'stage']])
  // Handing the old `hall` on keeps what people see while the programme changes under it. Only
  // `projectCurrent` makes the new outputs count.
  openProgram({ program: [notice('b')], profiles: [output('chapel')], hall: held().hall })
  expect(await told()).toEqual([])
  await projectCurrent()
  expect(await told()).toEqual([['chapel']])
  stop()
})

test('phones keep their outputs while the page of the editor starts anew', async () => {
  // Neither items nor outputs, as on a page that has just started. Sending that would empty the
  // phones, so nothing may go out until a programme is open.
  openProgram({ program: [], profiles: [] })
  const stop = initPreviewSync()
  await new Promise((resolve) => setTimeout(resolve, 0))
  expect(sent).toEqual([])
  openProgram({ program: [notice('a')], profiles: [output('hall')] })
  await new Promise((resolve) => setTimeout(resolve, 0))
  expect(sent.map(([name]) => name)).toEqual(expect.arrayContaining(['profiles', 'preview']))
  stop()
})

test('phones that come in the middle of a service see its page at once, and after a rehearsal none of it', async () => {
  openProgram({ program: [notice('a')], profiles: [output('hall')] })
  await projectCurrent()
  sent.length = 0
  notePhone()
  expect(sent).toMatchObject([['page of', 'hall', { type: 'announcement' }]])
  // `notePhone` has set `syncRunning`, and returns at once while it is set. Without taking it
  // back, the second call would send nothing for the wrong reason.
  useProjectorStore.setState({ statuses: {}, syncRunning: false })
  sent.length = 0
  notePhone()
  expect(sent).toEqual([])
})

test('a phone that touches words of a song that is being rewritten gets these', async () => {
  useProjectorStore.setState({ statuses: {} })
  openProgram({ program: [song('a', ['1', '2', '3'], 1)] })
  // The draft has a new section in front, so place 1 of the saved song, "2", is place 2 of the
  // draft. A jump to 3 shows "3", which is place 2 of the saved song: phones count by the draft,
  // the programme by what is saved.
  useProgramStore.setState({
    editingSlideId: 'a',
    editingDraft: { title: 'A', sections: ['0', '1', '2', '3'] },
  })
  await show(<Phones />)
  expect(buildPreviewStateForProfile(null)).toMatchObject({ content: '2', currentIndex: 2 })
  command(goTo(3))
  expect(buildPreviewStateForProfile(null)).toMatchObject({ content: '3', currentIndex: 3 })
  expect(held().program).toMatchObject([{ currentSection: 2 }])
})

test('all outputs of a passage go along, each as far as it has screens', async () => {
  openProgram({ program: [bible('a', { hall: screens(5), stage: screens(3) })] })
  await show(<Phones />)
  // Place 4 is the last of the hall's five screens. The stage has three, so it stops at its last,
  // place 2.
  command(goTo(4))
  const [slide] = held().program
  const frames = slide.type === 'bible' ? Object.values(slide.framesByProfile ?? {}) : []
  expect(frames.map(({ currentFrame }) => currentFrame)).toEqual([4, 2])
})

test('the first step of a service selects its first item', async () => {
  // With -1 no item is selected. A step back has nowhere to go and leaves it so; a step on leads
  // to 0.
  openProgram({ program: [notice('a')], currentIndex: -1 })
  await show(<Phones />)
  command({ action: 'prev' })
  expect(held().currentIndex).toBe(-1)
  command({ action: 'next' })
  expect(held().currentIndex).toBe(0)
})

test('phones see the current item, with what is being typed into it', () => {
  openProgram({ program: [song('a', ['one', { content: 'two', style: { text: { color: '#fff' } } }])] })
  expect(buildPreviewStateForProfile(null)).toMatchObject({
    slideType: 'lyrics',
    slideTitle: 'Song a',
    content: 'one',
    currentIndex: 0,
    totalSlides: 2,
    items: [
      { index: 0, content: 'one' },
      { index: 1, content: 'two', style: { text: { color: '#fff' } } },
    ],
  })
  const draft = { title: 'New', sections: ['three'] }
  useProgramStore.setState({ editingSlideId: 'a', editingDraft: draft })
  expect(buildPreviewStateForProfile(null)).toMatchObject({
    slideTitle: 'New',
    content: 'three',
    totalSlides: 1,
  })
  // No item has the id "b", so the draft applies to none and the saved words are back.
  useProgramStore.setState({ editingSlideId: 'b' })
  expect(buildPreviewStateForProfile(null)).toMatchObject({ slideTitle: 'Song a', totalSlides: 2 })
  openProgram({ program: [] })
  expect(buildPreviewStateForProfile(null)).toBeNull()
})

test('a passage shows the screens of the output that is followed, and the whole text where it has none', () => {
  useProjectorStore.setState({ statuses: {} })
  openProgram({
    program: [bible('a', { hall: screens(6, 1), stage: screens(2, 1) })],
    profiles: [output('hall'), output('stage'), output('new')],
    activeProfileId: 'stage',
  })
  const style = { layout: { horizontalAlign: 'left' } }
  // The stage has two screens of its own, yet 6 is the count expected for it, as many as the hall
  // has. Asking with null gives the same as asking for the active output.
  const stage = { currentIndex: 1, totalSlides: 6, currentFrameTitle: '', style }
  expect(buildPreviewStateForProfile('stage')).toMatchObject(stage)
  expect(buildPreviewStateForProfile(null)).toMatchObject(stage)
  expect(buildPreviewStateForProfile('hall')?.items?.[3]).toEqual({
    index: 3,
    content: 'verse 3:4',
    label: '约 3:4',
  })
  // This output has no screens, so it gets the whole passage as one page, with the verse numbers
  // in the text and no list of items.
  const fresh = buildPreviewStateForProfile('new')
  expect(fresh).toMatchObject({ currentIndex: 0, totalSlides: 1, items: null })
  expect(fresh?.content).toMatch(/^<sup>1<\/sup> verse 3:1 <sup>2<\/sup> verse 3:2/)
  expect(fresh).not.toHaveProperty('currentFrameContent')
})

test('a phone that touches a screen of a reading gets that one, whichever output the operator looks at', async () => {
  openProgram({
    program: [bible('a', { hall: screens(6), stage: screens(2) })],
    profiles: [output('hall'), output('stage')],
    activeProfileId: 'stage',
  })
  await show(<Phones />)
  // The hall has six screens and the stage two. Held to the stage's, a jump to place 4 would end
  // at 1; `profileId` says whose places are meant.
  await act(async () => command({ ...goTo(4), profileId: 'hall' }))
  expect(buildPreviewStateForProfile('hall')?.currentIndex).toBe(4)
})

test('a sermon has its text, its headings, its pages and no markup', () => {
  openProgram({
    program: [
      sermon('a', [
        { projectionType: 'title', title: '<b>Light</b>' },
        { projectionType: 'heading', title: 'First', sourceLineStart: 0 },
        { projectionType: 'heading', title: 'Second', sourceLineStart: 4 },
        {
          projectionType: 'verse',
          content: '<sup>5</sup>God is light',
          verseRef: { book: '约翰一书', chapter: 1, verseStart: 5, verseEnd: 7 },
        },
        { projectionType: 'points', items: ['<i>Walk</i> &amp; &lt;talk&gt;'], hidden: true },
      ]),
    ].map((slide) => ({ ...slide, manuscript: '---\ntitle: Light\npreachingType: topical\n---\n\n# First' })),
  })
  const preview = buildPreviewStateForProfile(null)
  expect(preview?.sermonManuscript).toBe('# First')
  expect(preview?.sermonOutline).toEqual([
    { level: 1, text: 'Light', projectionIndex: 0 },
    { level: 1, text: 'First', projectionIndex: 1 },
    { level: 2, text: 'Second', projectionIndex: 2 },
  ])
  // Tags go but what they enclose stays, so the raised 5 stands right before "God". Entities have
  // to be decoded after that: the other way round, "talk" in its angle brackets would be taken for
  // a tag and lost. A hidden page is still listed, with its mark.
  expect(preview?.sermonProjectionItems?.slice(3)).toEqual([
    { index: 3, projectionType: 'verse', content: '5God is light', verseRef: '约翰一书 1:5-7' },
    { index: 4, projectionType: 'points', items: ['Walk & <talk>'], hidden: true },
  ])
})

test('phones hear of what has changed, once for all outputs, and the newest state waits for the last', async () => {
  const words = [sermon('a', [{ title: 'one' }, { title: 'two' }, { title: 'three' }])]
  const red = { ...output('stage'), styleOverrides: { text: { color: '#f00' } } }
  openProgram({ program: words, profiles: [output('hall'), red] })
  const stop = initPreviewSync()
  // Takes what has gone out since the last call, after a timer of 0, as a change isn't sent within
  // the call that makes it.
  const news = async () => {
    await new Promise((resolve) => setTimeout(resolve, 0))
    return sent.splice(0)
  }
  const [profiles, whole, ofHall, ofStage] = await news()
  expect([profiles[0], whole]).toEqual(['profiles', ['preview', buildPreviewStateForProfile(null)]])
  // The preview for all goes before those of single outputs, which say only how they differ from
  // it: the hall in nothing, the stage in its style.
  expect(ofHall).toEqual(['preview of', 'hall', { changes: {} }])
  expect(ofStage[2]).toEqual({ changes: { style: buildPreviewStateForProfile('stage')?.style } })

  const { setSermonProjectionIndex } = useProgramStore.getState()
  let take = () => {}
  Object.assign(sync, {
    updatePreviewState: (changes: unknown) => {
      sent.push(['preview', changes])
      // Stays pending until `take` is called, like a slow receiver, so the test decides when the
      // next state may go.
      return new Promise<void>((resolve) => {
        take = resolve
      })
    },
  })
  setSermonProjectionIndex('a', 1)
  expect(sent).toEqual([])
  const second = { content: 'two', currentIndex: 1, sermonSteps: { back: true, on: true } }
  expect(await news()).toEqual([['preview', { changes: second }]])
  // Two changes while a message is under way: the page at place 0 is skipped, and after `take` one
  // message brings place 2. `sermonSteps.on` is false there, as three pages end at 2.
  setSermonProjectionIndex('a', 0)
  setSermonProjectionIndex('a', 2)
  expect(await news()).toEqual([])
  take()
  const third = { content: 'three', currentIndex: 2, sermonSteps: { back: true, on: false } }
  expect(await news()).toEqual([['preview', { changes: third }]])
  take()

  Object.assign(sync, { updatePreviewState: record('preview') })
  openProgram({ program: [notice('c')], profiles: [output('hall')] })
  expect((await news()).map(([name]) => name)).toEqual(['preview', 'profiles'])
  stop()
  useProgramStore.getState().setCurrentIndex(-1)
  expect(await news()).toEqual([])
})

test('a password that is typed before the service has told its own stays', async () => {
  let tell: (status: SyncServerStatus) => void = () => {}
  const told = new Promise<SyncServerStatus>((resolve) => {
    tell = resolve
  })
  Object.assign(sync, { getStatus: () => told })
  await show(<SyncPanel open onClose={() => {}} />)
  const label = 'Set Access Password'
  await type(label, 'lamp')
  // The service answers that it isn't running, so the same form stays and the field keeps its
  // label. The password it brings differs from the typed one and must not replace it.
  await act(async () =>
    tell({
      isRunning: false,
      port: 3456,
      serverUrl: null,
      connectedClients: 0,
      followedOutputs: [],
      password: 'oil',
    }),
  )
  expect(field(label)?.value).toBe('lamp')
})

test('phones read the words of the sermon, and neither its notes nor the photos that it has inside', () => {
  const photo = `data:image/jpeg;base64,${'A'.repeat(5000)}`
  const manuscript = `# 讲章预备\n\n> 第一印象：\n\n# 讲章正文\n![洗礼](${photo})\n![](${photo})\n暗`
  openProgram({ program: [{ ...sermon('s', [{}]), manuscript }] })
  // What stands before the second heading is left out. A picture gives way to its description, or
  // to "…" if it has none, so the thousands of letters of its data stay behind.
  expect(buildPreviewStateForProfile(null)?.sermonManuscript).toBe('# 讲章正文\n洗礼\n…\n暗')
})
