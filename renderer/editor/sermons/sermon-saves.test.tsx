// @vitest-environment happy-dom
import { act } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type {
  SermonFile,
  SermonItemNews,
  SermonSaveOutcome,
  SermonSavePayload,
  SermonSaveWish,
  WorkingCopy,
} from '../../../bridge/records'
import type { ProgramDocument, SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import { generateStableSlideId } from '../../manuscript/projection-slides'
import { held, openProgram, output, sermon, song, togglePage } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { DEFAULT_STYLE } from '../../program/style'
import { performRedo, performUndo } from '../../program/undo'
import { closeEditor, show } from '../../ui/form.fixture'
import { loadTemplate } from '../files/new-program'
import { withLateSermons } from './put-sermon'
import { openSermonWindow, useSermonSaves } from './sermon-saves'

const red = { text: { color: '#ff0000' } }
/**
 * Red and blue differ in nothing but the text colour, so an expectation can tell which of two
 * settings ended up on a page or in an output.
 */
const blue = { text: { color: '#0000ff' } }
/**
 * The inner text is spread as well. With the outer spread alone, the new text object would hold
 * the colour and lose the other text settings of the default.
 */
const blackOnWhite = { ...DEFAULT_STYLE, text: { ...DEFAULT_STYLE.text, color: '#000000' } }

/**
 * The id is made from the position and the title, so the same heading further down has another id:
 * page('二', 9) and page('二', 12) are one page to the preacher and two ids to the code. Many tests
 * below rest on that. What is given in state comes last and may replace the id or the type, but a
 * type given there doesn't change how the id was made.
 */
const page = (title: string, pmPos: number, state: Partial<SermonProjectionSlide> = {}) =>
  ({
    id: generateStableSlideId('heading', pmPos, title),
    projectionType: 'heading',
    title,
    pmPos,
    ...state,
  }) satisfies SermonProjectionSlide

/**
 * The mark is read when this is called, so a payload has to be built after openProgram, or it
 * carries the mark of the programme that was open before. As it stands, it is a new sermon: no
 * slideId, just a draftId to know it by.
 */
const payload = (changes: Partial<SermonSavePayload>): SermonSavePayload => ({
  mark: useProgramStore.getState().mark,
  slideId: null,
  draftId: 'draft',
  title: '在光中行走',
  manuscript: '# 光',
  manuscriptMeta: { title: '在光中行走' },
  manuscriptFilePath: '',
  projectionSlides: [page('光', 0)],
  ...changes,
})

/**
 * Filled in by the stub below once the component has mounted, which is why the tests can call it
 * as if they were the sermon window.
 */
let save: (payload: SermonSavePayload, wish?: SermonSaveWish) => Promise<void>
let answers: [slideId: string, draftId: string][]
let told: SermonItemNews[]
let files: SermonFile[]
let outcomes: [fileName: string | null, outcome: SermonSaveOutcome][]

/**
 * A hook needs a component to run in, and this one has nothing to draw.
 */
function Saves() {
  useSermonSaves()
  return null
}

// The order counts: both globals have to be stubbed before the component is shown, since its hook
// registers with them. The function returned at the end is run by vitest after the test, so no
// listener of one test is left for the next.
beforeEach(async () => {
  answers = []
  vi.stubGlobal('church', {
    onSermonWindowSave: (listener: typeof save) => {
      // Wrapped in act, so that what a save changes in React has been applied when the awaited
      // call returns.
      save = (...sermon) => act(() => listener(...sermon))
      return () => {}
    },
    onSermonWindowClosed: () => () => {},
    notifySermonSlideId: (...answer: (typeof answers)[number]) => answers.push(answer),
    openSermonWindow: async () => {},
  })
  told = []
  files = []
  outcomes = []
  vi.stubGlobal('workingCopy', {
    onSermonOpened: () => () => {},
    keep: () => {},
    tellSermonItem: (news: SermonItemNews) => told.push(news),
    saveSermon: async () => {},
    // Files gets whatever the window is told, outcomes just the messages that answer a wish. The
    // name is stored with the outcome, because a save under another name changes it.
    tellSermonFile: (file: SermonFile, outcome?: SermonSaveOutcome) => {
      files.push(file)
      if (outcome) outcomes.push([file.name, outcome])
    },
  })
  await show(<Saves />)
  return closeEditor
})

// Both payloads have a null slideId, as the window hasn't heard the answer to the first. The
// draftId is what leads the second save to the item that the first one made, and both answers name
// that same item.
test('a new sermon becomes one item, also when it is saved again before its window knows', async () => {
  openProgram({ program: [] })
  await save(payload({}))
  await save(payload({ title: '更新' }))
  expect(held().program.map(({ title }) => title)).toEqual(['更新'])
  const { id } = held().program[0]
  expect(answers).toEqual([
    [id, 'draft'],
    [id, 'draft'],
  ])
})

// Elsewhere the page on air is followed when another comes in before it, which would give index 1
// here. A sermon that has just been made is the exception: it stays at 0, where its title page now
// is.
test('a new sermon begins with its title page, however late that comes', async () => {
  openProgram({ program: [] })
  const light = page('光', 0)
  await save(payload({ projectionSlides: [light] }))
  await save(payload({ manuscript: '# 在光中行走', projectionSlides: [page('在光中行走', -1), light] }))
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 0 })
})

test('a sermon whose item was deleted meanwhile comes back', async () => {
  openProgram({ program: [sermon('a', [])] })
  await save(payload({ slideId: 'gone' }))
  expect(held().program.map(({ title }) => title)).toEqual(['Sermon a', '在光中行走'])
})

// The pages that come with a save are noted as known to the window, including that the third is
// hidden. News is then worked out against that note, so what the window sent itself isn't sent
// back to it.
test('the window hears what the operator does to its item, and nothing that it has said itself', async () => {
  const item = { ...sermon('a', []), projectionSlides: [page('一', 0), page('二', 9)] } as SermonSlide
  openProgram({ program: [song('other', ['光']), item] })
  await openSermonWindow(item)
  await save(
    payload({
      slideId: 'a',
      projectionSlides: [page('一', 0), page('二', 12), page('三', 20, { hidden: true })],
    }),
  )
  // This makes a new array of pages, but the set of hidden ids is the same as before. So nothing
  // has been toggled, and the window isn't told.
  held().updateSermonProjectionStyleGroup('a', 1, red)
  expect(told).toEqual([])
  togglePage('a', 1)
  expect(told.pop()).toMatchObject({ slideId: 'a', isInProgram: true, toggled: [page('二', 12).id] })
  performUndo()
  expect(told.pop()).toMatchObject({ isInProgram: true, toggled: [page('二', 12).id] })
  // Once deleted, the item has no pages to compare, so toggled is empty. The removal of the song
  // that follows leaves the item as absent as it was and adds no second message; splice empties
  // the list for the next check.
  held().removeSlide('a')
  held().removeSlide('other')
  expect(told.splice(0)).toMatchObject([{ isInProgram: false, toggled: [] }])
  // The first undo brings back the song, which is no news, and the second the sermon. Its hidden
  // pages were remembered while it was away, so the third page, hidden before and after, isn't
  // reported as toggled.
  performUndo()
  performUndo()
  expect(told.splice(0)).toMatchObject([{ isInProgram: true, toggled: [] }])
})

// A save for a deleted item has to restore more than its words: the place between b and c, its
// style, its name, and the page hidden just before the deletion, though that page has a new id at
// position 12.
test('deleted while it is written, an item comes back to its place, as it was', async () => {
  const item = { ...sermon('a', []), style: red, projectionSlides: [page('一', 0), page('二', 9)] }
  openProgram({ program: [song('b', ['1']), item as SermonSlide, song('c', ['1'])] })
  // Clears the steps that opening the programme may have left, so that the number of undos below
  // is exact.
  useProgramStore.temporal.getState().clear()
  await openSermonWindow(item as SermonSlide)
  togglePage('a', 1)
  held().removeSlide('a')
  // Without manuscriptMeta the sermon has no name of its own to give, so the item keeps the one
  // that it had, whatever title the payload carries.
  const written = payload({ slideId: 'a', title: '讲章', manuscriptMeta: null, manuscript: '新' })
  await save({ ...written, projectionSlides: [page('一', 0), page('二', 12)] })
  const back = { title: 'Sermon a', manuscript: '新', style: red, projectionSlides: [{}, { hidden: true }] }
  expect(held().program).toMatchObject([{ id: 'b' }, back, { id: 'c' }])
  // The deletion is no step any more, and what was done before it is.
  performUndo()
  expect(held().program).toMatchObject([
    { id: 'b' },
    { projectionSlides: [{}, { title: '二' }] },
    { id: 'c' },
  ])
  // The one undo took back the hiding of the page. The deletion has left the history, so there is
  // nothing further to undo and the next call returns false.
  expect((held().program[1] as SermonSlide).projectionSlides[1].hidden).toBeUndefined()
  expect(performUndo()).toBe(false)
})

test('pages keep what was set on them here, wherever they are now', async () => {
  const item = {
    ...sermon('a', []),
    projectionSlides: [page('一', 0), page('二', 9), page('三', 20)],
  } as SermonSlide
  // An output keeps its looks by the index of the page, not by its id. They have to be given new
  // keys when pages move, or they would end up on a neighbour. The constant hides the imported
  // fixture of the same name within this test.
  const output = {
    id: 'hall',
    name: 'Hall',
    canvasWidth: 1920,
    canvasHeight: 1080,
    styleOverrides: { slideOverrides: { a: { sectionOverrides: { 1: blue, 2: red } } } },
  }
  openProgram({ program: [item], profiles: [output] })
  await openSermonWindow(item)
  held().updateSermonProjectionStyleGroup('a', 1, red)
  togglePage('a', 1)

  // Written meanwhile: a page before them, another word in the second; the third was hidden there, and one has gone.
  const written = [page('零', 0), page('二', 12), page('三', 25, { hidden: true })]
  await save(payload({ slideId: 'a', projectionSlides: written }))
  expect(held().program[0]).toMatchObject({
    currentProjectionIndex: 0,
    projectionSlides: [
      { title: '零' },
      { title: '二', style: red, hidden: true },
      { title: '三', hidden: true },
    ],
  })
  // One page went and another came in before these two, so they are still at 1 and 2 and the keys
  // stay as they were.
  expect(held().profiles[0].styleOverrides?.slideOverrides?.a.sectionOverrides).toEqual({ 1: blue, 2: red })

  // Shown again there: that counts, too.
  await save(payload({ slideId: 'a', projectionSlides: [page('二', 0), page('三', 25)] }))
  const { projectionSlides } = held().program[0] as SermonSlide
  // The two pages differ in who hid them. The second was hidden here, and a payload that doesn't
  // mention it leaves it hidden. The third was hidden by the window, so its being sent without the
  // flag means that it is shown again.
  expect(projectionSlides.map(({ hidden }) => hidden)).toEqual([true, undefined])
  // With the first page gone, both have moved up by one, and their looks with them: 1 becomes 0,
  // and 2 becomes 1.
  expect(held().profiles[0].styleOverrides?.slideOverrides?.a.sectionOverrides).toEqual({ 0: blue, 1: red })
})

// An empty list of pages beside a manuscript with text doesn't mean that the pages were deleted.
// They are made from the headings, and a heading that was there before keeps its hidden flag.
test('of a window that was lost the text comes without pages, which are made here', async () => {
  openProgram({
    program: [{ ...sermon('a', []), projectionSlides: [page('光', 0, { hidden: true })] } as SermonSlide],
  })
  await save(payload({ slideId: 'a', projectionSlides: [], manuscript: '# 光\n\n# 盐' }))
  expect(held().program[0]).toMatchObject({
    projectionSlides: [{ title: '光', hidden: true }, { title: '盐' }],
  })
})

test('then passages have their words, and tables and pinned pages their place', async () => {
  // The table and the two pinned pages have ids that aren't made from a heading, so they can't be
  // found again that way. The table and the first pinned page still have their text in the
  // manuscript below and return to their places; the words of the other pinned page are no longer
  // there, and it goes.
  const before = [
    page('光', 0),
    page('年代表', 3, { projectionType: 'table', id: 'sp_table_3_x', content: '<td>年</td>' }),
    page('盐', 9),
    page('记住', 12, { projectionType: 'custom', id: 'pinned', content: '记住' }),
    page('删了', 14, { projectionType: 'custom', id: 'gone', content: '删了' }),
    page('城', 15),
  ]
  openProgram({ program: [{ ...sermon('a', []), projectionSlides: before } as SermonSlide] })
  // Spreading the current stub keeps its other functions. The verse lookup is replaced because a
  // passage has just its reference in the manuscript, and its words have to be fetched.
  vi.stubGlobal('church', {
    ...church,
    getBibleVerses: async () => [{ Verse: 16, Scripture: '神爱世人' }],
    getBibleBooks: async () => [],
  })
  const manuscript = '# 光\n\n| 年 |\n| --- |\n\n# 盐\n\n记住\n\n# 城\n\n> 约翰福音 3:16'
  await save(payload({ slideId: 'a', projectionSlides: [], manuscript }))
  const { projectionSlides } = held().program[0] as SermonSlide
  expect(projectionSlides.map(({ title }) => title)).toEqual([
    '光',
    '年代表',
    '盐',
    '记住',
    '城',
    '约翰福音 3:16',
  ])
  expect(projectionSlides.at(-1)!.content).toContain('神爱世人')
})

test.each([
  ['a page turn is nothing to save', () => held().setCurrentSection('b', 1), false],
  ['an edit of another item is', () => held().renameSlide('b', '另一首'), true],
  ['a change of the looks is, too', () => held().setDefaultStyle(blackOnWhite), true],
])('%s while the sermon is written into the file', async (_name, change, isDirty) => {
  // The change is made inside the write, after the document has been handed over and before the
  // path comes back. An edit at that moment isn't in the file, so the programme must stay dirty,
  // whereas a page turn must not make it so.
  const saveProgramDirect = async () => {
    change()
    return '/church/easter.qz'
  }
  vi.stubGlobal('church', { ...church, saveProgramDirect })
  openProgram({ program: [sermon('a', []), song('b', ['1', '2'])], currentFilePath: '/church/easter.qz' })
  await save(payload({ slideId: 'a' }), 'this file')
  expect(held().isDirty).toBe(isDirty)
})

test('a file, last week’s perhaps, gets the preacher’s words only after somebody has said so', async () => {
  const saveProgramDirect = vi.fn(async (_programme: ProgramDocument, path: string) => path)
  vi.stubGlobal('church', { ...church, saveProgramDirect, addRecentFile: async () => {} })
  const opens = async () => {
    openProgram({ program: [sermon('a', [])], currentFilePath: '/church/last-week.qz' })
    await openSermonWindow(held().program[0] as SermonSlide)
  }
  // Both records are emptied first, so the result speaks of this one save: the path written to
  // directly, or undefined, then whether the programme is dirty, then an outcome if one was told.
  const writes = async (manuscript: string, wish?: SermonSaveWish) => {
    saveProgramDirect.mockClear()
    outcomes.length = 0
    await save(payload({ slideId: 'a', manuscript }), wish)
    return [saveProgramDirect.mock.lastCall?.[1], held().isDirty, ...outcomes]
  }
  await opens()
  // Without a wish the words go into the running order and nobody is told an outcome. Asked to do
  // as decided, with nothing decided yet, the save leaves the file alone as well but answers that
  // it is undecided.
  expect(await writes('一')).toEqual([undefined, true])
  expect(await writes('一二', 'as decided')).toEqual([undefined, true, ['last-week.qz', 'undecided']])
  const isWritten = ['/church/last-week.qz', false]
  expect(await writes('一二', 'this file')).toEqual([...isWritten, ['last-week.qz', 'in the file']])
  // The consent given with 'this file' is remembered, so a later save without a wish writes to the
  // file too.
  expect(await writes('一二三')).toEqual(isWritten)
  expect(await writes('一二三', 'as decided')).toEqual([...isWritten, ['last-week.qz', 'in the file']])

  // Another service in its place, another file, and the one of the week after.
  loadTemplate([{ type: 'lyrics', title: '诗歌' }], true)
  // The file name is the same as before, but the programme in it has been replaced, and the
  // consent doesn't carry over to that.
  expect(await writes('四', 'as decided')).toEqual([undefined, true, ['last-week.qz', 'undecided']])
  vi.stubGlobal('church', { ...church, saveProgramAs: async () => '/church/this-week.qz' })
  // The path is undefined because this write goes through saveProgramAs, not the mock that is
  // being watched. The choice then holds for the new file, as the next save shows.
  expect(await writes('四', 'another file')).toEqual([undefined, false, ['this-week.qz', 'in the file']])
  expect(await writes('四五')).toEqual(['/church/this-week.qz', false])
  await opens()
  const stays = [undefined, true, ['last-week.qz', 'in the running order']]
  // Declining is a decision too: it is remembered, and the answer afterwards is 'in the running
  // order' instead of 'undecided'. Opening the programme again forgets it, even with the same
  // path.
  expect(await writes('六', 'no file')).toEqual(stays)
  expect(await writes('六七', 'as decided')).toEqual(stays)
  await opens()
  expect(await writes('八', 'as decided')).toEqual([undefined, true, ['last-week.qz', 'undecided']])
})

// News of the file is sent from a timer, after running saves have ended, so the helper waits a
// moment before it looks. A state equal to the last one told isn't sent again, and the last entry
// is then still the right answer.
test('the window knows whether the file has its words, whatever becomes of them here', async () => {
  const file = async () => {
    await new Promise((resolve) => setTimeout(resolve, 10))
    return files.at(-1)
  }
  const [lacks, holds] = [false, true].map((holdsSermon) => ({ name: 'last-week.qz', holdsSermon }))
  openProgram({ program: [sermon('a', [])], currentFilePath: '/church/last-week.qz' })
  await openSermonWindow(held().program[0] as SermonSlide)
  expect(await file()).toEqual(holds)
  await save(payload({ slideId: 'a', manuscript: '一' }))
  expect(await file()).toEqual(lacks)
  held().markClean()
  expect(await file()).toEqual(holds)
  held().addSlide(song('b', ['1']))
  // The programme has unsaved changes again, but the question is asked of the sermon's item alone,
  // and the file still has that.
  expect(await file()).toEqual(holds)
  held().setCurrentFilePath(null)
  expect(await file()).toEqual({ name: null, holdsSermon: false })
})

test('an undo takes back the operator’s own steps, and neither the sermon nor its words', async () => {
  openProgram({ program: [song('b', ['1'])] })
  useProgramStore.temporal.getState().clear()
  held().renameSlide('b', '另一首')
  await save(payload({ manuscript: '一' }))
  held().renameSlide('b', '第三首')
  await save(payload({ manuscript: '一二' }))
  // Shows the words of a sermon and the title of anything else, so one list tells whether an undo
  // touched either.
  const state = () =>
    held().program.map((slide) => (slide.type === 'sermon' ? slide.manuscript : slide.title))
  expect(state()).toEqual(['第三首', '一二'])
  performUndo()
  expect(state()).toEqual(['另一首', '一二'])
  performUndo()
  expect(state()).toEqual(['Song b', '一二'])
  // Two renames were made and two are taken back. The saves in between have left no steps of their
  // own, and the words stay at their newest while the redo goes forward again.
  expect(performUndo()).toBe(false)
  performRedo()
  performRedo()
  expect(state()).toEqual(['第三首', '一二'])
})

// The words were changed here after the rename, so a plain undo would take them back first. Once
// the window has been opened with them, that step is passed over and the same undo reaches the
// rename.
test('an undo doesn’t go behind the words that the window has just been given', async () => {
  openProgram({ program: [{ ...sermon('a', []), manuscript: '旧' } as SermonSlide, song('b', ['1'])] })
  useProgramStore.temporal.getState().clear()
  held().renameSlide('b', '另一首')
  held().updateSlide('a', { manuscript: '新' })
  await openSermonWindow(held().program[0] as SermonSlide)
  performUndo()
  expect(held().program).toMatchObject([{ manuscript: '新' }, { title: 'Song b' }])
})

test('the page on air, its revealed points and the one being styled stay those that they were', async () => {
  const points = { ...page('要点', 9), projectionType: 'points', items: ['1', '2'] } as const
  openProgram({
    program: [
      {
        ...sermon('a', []),
        projectionSlides: [page('一', 0), points, page('三', 20)],
        currentProjectionIndex: 1,
        _revealedCountByProjection: { 1: 2 },
      } as SermonSlide,
    ],
  })
  held().startDesigningSection(2)
  // The copied page still has the id of its old position, so that has to be changed by hand to
  // look as it would after text was put in before it.
  const moved = { ...points, id: points.id.replace('_9_', '_14_'), pmPos: 14 }
  await save(
    payload({ slideId: 'a', projectionSlides: [page('零', 0), page('一', 5), moved, page('三', 25)] }),
  )
  expect(held().program[0]).toMatchObject({
    currentProjectionIndex: 2,
    _revealedCountByProjection: { 2: 2 },
  })
  expect(held().designingSectionIndex).toBe(3)
  // The page on air has gone, so the one before it takes over, from 2 to 1. The page being styled
  // is still there and merely moves up, from 3 to 2.
  await save(payload({ slideId: 'a', projectionSlides: [page('零', 0), page('一', 5), page('三', 15)] }))
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 1 })
  expect(held().designingSectionIndex).toBe(2)
})

// The rule is that nobody loses a point already seen or sees a new one too early. With A and B
// shown, an X typed between them makes the count 3, so that B stays visible; typed behind B, it
// stays at 2 and X waits. When B is deleted the count falls to 1, or else C would appear. When B
// is replaced by X in its place, the count stays 2.
test.each([
  ['typed between two that are shown', 'ABC', 2, 'AXBC', 3],
  ['typed behind them', 'ABC', 2, 'ABXC', 2],
  ['deleted of them', 'ABC', 2, 'BC', 1],
  ['deleted, and the last shown one was it', 'ABC', 2, 'AC', 1],
  ['deleted behind them', 'ABC', 1, 'AC', 1],
  ['written anew', 'ABC', 2, 'AXC', 2],
])(
  'people go on seeing their points, and no others, when one is %s',
  async (_name, before, count, now, left) => {
    const points = (items: string) =>
      ({ ...page('要点', 9), projectionType: 'points', items: [...items] }) as const
    const item = {
      ...sermon('a', []),
      projectionSlides: [page('一', 0), points(before)],
      currentProjectionIndex: 1,
      _revealedCountByProjection: { 1: count },
    }
    openProgram({ program: [item as SermonSlide] })
    await save(payload({ slideId: 'a', projectionSlides: [page('一', 0), points(now)] }))
    expect(held().program[0]).toMatchObject({ _revealedCountByProjection: { 1: left } })
  },
)

test('notes come into the programme when they are shown, and leave it when nobody sees them any more', async () => {
  openProgram({ program: [] })
  const note = (hidden: boolean, title = '印象') => page(title, 5, { isNote: true, hidden })
  const pages = async (...written: SermonProjectionSlide[]) => {
    // The programme is empty the first time, so the default gives a null slideId and the save
    // makes the item. Later calls find its id here.
    const [{ id: slideId } = { id: null }] = held().program
    await save(payload({ slideId, projectionSlides: [page('光', 0), ...written, page('讲章正文', 9)] }))
    return (held().program[0] as SermonSlide).projectionSlides.map(({ title }) => title)
  }
  expect(await pages(note(true))).toEqual(['光', '讲章正文'])
  expect(await pages(note(false))).toEqual(['光', '印象', '讲章正文'])
  const [{ id }] = held().program
  held().updateSermonProjectionStyleGroup(id, 1, red)
  held().setSermonProjectionIndex(id, 1)
  // It is on the wall, and goes with the next page.
  expect(await pages(note(true))).toEqual(['光', '印象', '讲章正文'])
  held().setSermonProjectionIndex(id, 2)
  // The note was kept while it was on the wall. Now that the service is on the page after it, it
  // can go, and the index falls from 2 to 1 to stay on that page.
  expect(await pages(note(true))).toEqual(['光', '讲章正文'])
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 1 })
  expect(await pages(note(false))).toEqual(['光', '印象', '讲章正文'])
  // The red look was set on the note before it left, and it is there again when the note returns.
  expect((held().program[0] as SermonSlide).projectionSlides[1]).toMatchObject({ style: red, hidden: false })
})

test('the service is back on its page when the text of that returns, unless somebody has gone on', async () => {
  const written = [page('题目', 0), page('一', 5), page('二', 9), page('三', 20)]
  openProgram({
    program: [{ ...sermon('a', []), projectionSlides: written, currentProjectionIndex: 2 } as SermonSlide],
  })
  // Saves the lists one after another in the same item and gives the index after each, so the
  // place can be followed while text goes and comes.
  const places = async (...pages: SermonProjectionSlide[][]) => {
    const seen = []
    for (const projectionSlides of pages) {
      await save(payload({ slideId: 'a', projectionSlides }))
      seen.push((held().program[0] as SermonSlide).currentProjectionIndex)
    }
    return seen
  }
  const moved = [page('题目', 0), page('一', 5), page('三', 9), page('二', 20)]
  expect(await places([written[0]], [page('题目', 0), page('别的', 5)], written)).toEqual([0, 0, 2])
  expect(await places([], written)).toEqual([0, 2])
  // Without its text the service falls back to the page before it, at 1. When the text returns at
  // the end, it is found there, at 3, not at its old index 2.
  expect(await places(moved.slice(0, 3), moved)).toEqual([1, 3])
  await places(moved.slice(0, 3))
  // The index is 1 already, so the number doesn't change. Choosing it is what counts as going on:
  // the returning text then no longer draws the service away.
  held().setSermonProjectionIndex('a', 1)
  expect(await places(moved)).toEqual([1])
})

test('points that were open when their text was cut out are open again where it is put in', async () => {
  const points = { ...page('要点', 5), projectionType: 'points', items: ['光', '盐', '城'] } as const
  const item = {
    ...sermon('a', []),
    projectionSlides: [page('一', 0), points, page('二', 9)],
    currentProjectionIndex: 1,
    _revealedCountByProjection: { 1: 2 },
  } as SermonSlide
  openProgram({ program: [item] })
  await save(payload({ slideId: 'a', projectionSlides: [page('一', 0), page('二', 5)] }))
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 0 })
  // Put in elsewhere, the points have another position and so another id, yet the two that were
  // open have to be found again and stored under the new index.
  const moved = { ...points, id: points.id.replace('_5_', '_9_'), pmPos: 9 }
  await save(payload({ slideId: 'a', projectionSlides: [page('一', 0), page('二', 5), moved] }))
  expect(held().program[0]).toMatchObject({
    currentProjectionIndex: 2,
    _revealedCountByProjection: { 2: 2 },
  })
})

test('when the text on air has gone, nobody sees a hidden page in its place', async () => {
  const [title, note, first] = [page('题目', 0), page('预备', 5, { hidden: true }), page('一', 9)]
  openProgram({
    program: [
      {
        ...sermon('a', []),
        projectionSlides: [title, note, first],
        currentProjectionIndex: 2,
      } as SermonSlide,
    ],
  })
  // The page just before the lost one is hidden, so the fallback goes on past it to the title at
  // 0. When the text comes back, so does index 2.
  await save(payload({ slideId: 'a', projectionSlides: [title, note] }))
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 0 })
  await save(payload({ slideId: 'a', projectionSlides: [title, note, first] }))
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 2 })
})

test('the looks of a page come back with its text, also those of single outputs', async () => {
  const item = { ...sermon('a', []), projectionSlides: [page('一', 0), page('二', 9)] } as SermonSlide
  const hall = { id: 'hall', name: 'Hall', canvasWidth: 1920, canvasHeight: 1080 }
  openProgram({ program: [item], profiles: [hall] })
  held().updateSermonProjectionStyleGroup('a', 1, red)
  held().setProfileSectionOverride('hall', 'a', 1, blue)
  await save(payload({ slideId: 'a', projectionSlides: [page('一', 0)] }))
  // The second page returns as the first. Its own look and the one kept by the output both have to
  // follow it to index 0, and the other page, now at 1, must get neither.
  await save(payload({ slideId: 'a', projectionSlides: [page('二', 0), page('一', 9)] }))
  expect(held().program[0]).toMatchObject({
    projectionSlides: [{ title: '二', style: red }, { title: '一' }],
  })
  expect(held().profiles[0].styleOverrides?.slideOverrides?.a.sectionOverrides).toEqual({ 0: blue })
})

describe('next week, another sermon in its place', () => {
  // Both sermons have the same three headings, and the first page even has the same id in both,
  // since position and title are equal. What tells them apart is the name and the text beneath, so
  // matching by page alone would pass the old settings on.
  const LIGHT =
    '---\ntitle: 在光中行走\n---\n\n# 引言\n\n上个月停电，整栋楼的人都走到走廊里来。\n\n# 要点\n\n# 结论'
  const HOPE = '---\ntitle: 盼望\n---\n\n# 引言\n\n医院的候诊室里，每个人都在等一个名字。\n\n# 要点\n\n# 结论'
  const points = (pmPos: number, ...items: string[]) =>
    ({ ...page('要点', pmPos), projectionType: 'points', items }) as const
  const light = [
    page('引言', 0, { hidden: true }),
    points(25, '光', '照'),
    page('结论', 40, { hidden: true }),
  ]
  const hope = [page('引言', 0), points(27, '等', '望'), page('结论', 42)]
  const hall = {
    ...output('hall'),
    styleOverrides: { slideOverrides: { a: { sectionOverrides: { 1: blue } } } },
  }
  // Has one of each thing that a new sermon must not inherit: hidden pages, a look, a place other
  // than the first, and revealed points. The output above adds a look of its own for page 1.
  const preached = {
    ...sermon('a', []),
    title: '在光中行走',
    manuscript: LIGHT,
    projectionSlides: [light[0], light[1], { ...light[2], style: red }],
    currentProjectionIndex: 1,
    _revealedCountByProjection: { 1: 2 },
  } as SermonSlide

  // An empty title means a sermon without a name: the payload still carries a title, but the meta
  // data is left empty.
  const write = (manuscript: string, pages: readonly SermonProjectionSlide[], title = '盼望') =>
    save(
      payload({
        slideId: 'a',
        manuscript,
        projectionSlides: pages,
        title: title || '讲章',
        manuscriptMeta: { title },
      }),
    )

  test.each<[name: string, write: () => Promise<void>, title?: string]>([
    ['at once', () => write(HOPE, hope)],
    [
      'after that was deleted and saved',
      async () => {
        await write('', [], '')
        await write(HOPE, hope)
      },
    ],
    [
      'bit by bit',
      async () => {
        // Puts a phrase of the new sermon into the old text first, so there is a save in which the
        // two are mixed before the old one has quite gone.
        await write(LIGHT.replace('上个月停电，', '医院的候诊室里，'), light)
        await write(HOPE, hope)
      },
    ],
    ['without a name', () => write(HOPE.replace('title: 盼望', ''), hope, ''), '讲章'],
    [
      'without a name, after that was deleted below its own',
      async () => {
        // Here the name of the old sermon outlives its text, and then goes while the new text
        // arrives.
        await write('---\ntitle: 在光中行走\n---\n', [], '在光中行走')
        await write(HOPE.replace('title: 盼望', ''), hope, '')
      },
      '讲章',
    ],
  ])('it begins as if it were new, %s', async (_name, replace, title = '盼望') => {
    openProgram({ program: [preached, song('b', ['1'])], profiles: [hall] })
    await openSermonWindow(preached)
    // An ordinary step of the operator, so that the undo further down has something to take back
    // that isn't the sermon.
    held().renameSlide('b', '另一首')
    await replace()
    const asNew = {
      title,
      currentProjectionIndex: 0,
      _revealedCountByProjection: {},
    }
    expect(held().program[0]).toMatchObject(asNew)
    // Compared in full with the pages as they were sent, so a hidden flag or a look left over from
    // the old sermon would fail here.
    expect((held().program[0] as SermonSlide).projectionSlides).toEqual(hope)
    expect(held().profiles[0].styleOverrides?.slideOverrides?.a?.sectionOverrides ?? {}).toEqual({})
    // Neither does an undo of something else bring them back.
    performUndo()
    expect(held().program[0]).toMatchObject(asNew)

    // It was put in by mistake.
    await write(LIGHT, light, '在光中行走')
    // The settings of the old sermon weren't thrown away when it was replaced: with its text back,
    // its place, hidden pages and looks return, and so does the look of the output.
    expect(held().program[0]).toMatchObject({
      title: '在光中行走',
      currentProjectionIndex: 1,
      projectionSlides: [{ hidden: true }, {}, { hidden: true, style: red }],
    })
    expect(held().profiles[0].styleOverrides?.slideOverrides?.a?.sectionOverrides).toEqual({ 1: blue })
  })

  test('what the app finds of it at the next start makes its pages anew', async () => {
    openProgram({ program: [preached] })
    const late = payload({ slideId: 'a', manuscript: HOPE, projectionSlides: [] })
    const copy = { mark: late.mark, document: held().getProgram(), sermons: [late] } as unknown as WorkingCopy
    const { program } = await withLateSermons(copy)
    expect(program[0]).toMatchObject({ currentProjectionIndex: 0, projectionSlides: [{}, {}, {}, {}] })
    // An empty object in toMatchObject accepts a page with extra properties, so leftover flags and
    // looks have to be looked for separately.
    expect((program[0] as SermonSlide).projectionSlides.some(({ hidden, style }) => hidden || style)).toBe(
      false,
    )
  })

  test('looks that were chosen for it while it was still being written stay', async () => {
    openProgram({ program: [preached], profiles: [hall] })
    await openSermonWindow(preached)
    // A text halfway between the two sermons, already with the pages of the new one. A look set at
    // this point was chosen for the new sermon, so the save that completes it must not clear it
    // like the old ones.
    const half = LIGHT.replace('整栋楼的人都走到走廊里来', '每个人都在等一个名字')
    await write(half, hope)
    held().updateSermonProjectionStyleGroup('a', 0, blue)
    await write(HOPE, hope)
    expect(held().program[0]).toMatchObject({ projectionSlides: [{ style: blue }, {}, {}] })
  })
})

test('notes in words that an earlier version has left unsaved stay private', async () => {
  openProgram({ program: [] })
  // The payload has no pages, so nothing in it says which parts are private. The pages have to be
  // made from the text, and what stands above the heading of the sermon proper must stay out of
  // them, as must that heading.
  const late = payload({ slideId: null, manuscript: '> 王姊妹\n\n# 讲章正文\n\n# 光', projectionSlides: [] })
  const copy = { mark: late.mark, document: held().getProgram(), sermons: [late] } as unknown as WorkingCopy
  const { program } = await withLateSermons(copy)
  expect((program[0] as SermonSlide).projectionSlides.map(({ title }) => title)).toEqual(['光'])
})

test('a place for a sermon is one until something is written there, and again when that is deleted', async () => {
  const place = { ...sermon('a', []), title: '证道', manuscript: '', placeholder: true }
  openProgram({ program: [place] })
  const written = { slideId: 'a', title: '讲章', manuscriptMeta: { title: '' } }
  await save(payload({ ...written, manuscript: '# 讲章正文', placeholder: true }))
  expect(held().program[0]).toMatchObject({ title: '证道', placeholder: true })
  await save(payload({ ...written, manuscript: '# 光' }))
  expect(held().program[0].placeholder).toBeUndefined()
  // With its text deleted the item is a place again. The undo after it must not bring back the
  // words, and the name that the place had is kept throughout.
  await save(payload({ ...written, manuscript: '', projectionSlides: [], placeholder: true }))
  performUndo()
  expect(held().program[0]).toMatchObject({ title: '证道', placeholder: true })
})

test('an item keeps the name that it has here, until the sermon gets another one', async () => {
  openProgram({ program: [sermon('a', [])] })
  await save(payload({ slideId: 'a', title: '讲章', manuscriptMeta: { title: '' } }))
  expect(held().program[0].title).toBe('Sermon a')
  await save(payload({ slideId: 'a' }))
  held().renameSlide('a', '主日讲道')
  // The sermon's own name is the same as in the save before, so the operator's rename stands. What
  // decides is whether that name has changed since, not whether it differs from the item's.
  await save(payload({ slideId: 'a' }))
  expect(held().program[0].title).toBe('主日讲道')
  await save(payload({ slideId: 'a', title: '新的', manuscriptMeta: { title: '新的' } }))
  expect(held().program[0].title).toBe('新的')
})

test('words of a programme that has left go to the copy set aside for it', async () => {
  openProgram({ program: [song('b', ['1'])] })
  const copy = {
    mark: 'old',
    document: { program: [sermon('a', [])], profiles: [], defaultStyle: DEFAULT_STYLE },
  }
  const setAside = vi.fn()
  // This replaces the whole stub, leaving just the two functions that a save for another programme
  // needs here. The mark 'old' isn't that of the open programme, so the words are put into the
  // copy found under it, and the open programme keeps its single item.
  vi.stubGlobal('workingCopy', { findSetAside: async () => copy, setAside })
  await save(payload({ mark: 'old', slideId: 'a', manuscript: '末了的话' }))
  expect(held().program).toHaveLength(1)
  expect(setAside).toHaveBeenCalledWith(
    expect.objectContaining({
      mark: 'old',
      document: expect.objectContaining({ program: [expect.objectContaining({ manuscript: '末了的话' })] }),
    }),
    true,
  )
})
