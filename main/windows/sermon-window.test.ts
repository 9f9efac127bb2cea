/*
 * Tests how the sermon window closes, loads and loses its page, and what becomes of the words
 * written there, with a fixture for the shell and a fake clock for the deadlines. A test plays the
 * page by emitting its events and answering for it, then reads what arrived in
 * `webContents.received`. Unsaved words go in through `keepSermonDrafts`, reach the editor window
 * as 'sermon-window-save' and are let go once `notifySermonSlideId` names their item. That state
 * belongs to the modules and outlives a test, so tests that hand sermons over end by naming their
 * items and removing the editor window.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SermonSavePayload, SermonWindowData } from '../../bridge/records'
import type { WebContents } from '../../shell'
import { confirmLastEdit } from '../unsaved/last-edit'
import { handOverAgain, saveSermon } from '../unsaved/sermon-drafts'
import { setEditorWindow } from './current-editor'
import {
  confirmSermonClose,
  createSermonWindow,
  destroySermonWindow,
  fillLateSermonPage,
  finishSermonWindow,
  keepSermonDrafts,
  notifySermonSlideId,
  saveSermonWindow,
  tellSermonFile,
} from './sermon-window'
import { BrowserWindow } from './shell.fixture'

vi.mock('../../shell', () => import('./shell.fixture'))
vi.mock('../page-locations', () => ({ pageFile: (page: string) => page, readBridgeScript: () => '' }))
vi.mock('../cloud/platform', () => ({ platformApiUrl: () => '' }))
/**
 * Vitest lifts `vi.mock` above the imports, so a mock that a factory uses must be hoisted too, or
 * it would not be initialised yet.
 */
const unsaved = vi.hoisted(() => vi.fn())
vi.mock('../unsaved/unsaved-work', () => ({ keepUnsavedSermons: unsaved }))

const sermon = (slideId: string) => ({ slideId }) as SermonWindowData
const loaded = (slideId: string) => ['sermon-window-load-data', { slideId }]
/**
 * Looked up anew at each call, since tests destroy and recreate the window. The sermon window must
 * be the first one made: editor windows come later in the same list.
 */
const window = () => BrowserWindow.getAllWindows()[0]

/** The page has saved and answers the oldest request to close. */
const answer = (page: object = window().webContents) => confirmSermonClose(page as WebContents)

/**
 * The keys are both the type of the table's steps and the words of the test titles.
 */
const steps = {
  'closes the window': () => window().close(),
  'opens another sermon': () => createSermonWindow(sermon('b')),
  'gets the answer': () => answer(),
  'gets an answer from another page': () => answer({ id: -1 }),
  'waits 3 s': () => vi.advanceTimersByTime(3000),
}

// Each test begins with sermon 'a' in a page that has loaded. The 150 ms let what is timed for
// just after loading happen first, so that it doesn't fall into the test.
beforeEach(() => {
  vi.useFakeTimers()
  createSermonWindow(sermon('a'))
  window().webContents.emit('did-finish-load')
  vi.advanceTimersByTime(150)
})
afterEach(() => {
  // Without this the next `createSermonWindow` would meet the window of the test before.
  destroySermonWindow()
  vi.useRealTimers()
})

// Whether the window is still open after the steps. A close is only a request: it takes effect
// with the page's answer, or without one somewhere between 3 and 6 s. Answers go to the oldest
// request, so after close, open, close, the first answer belongs to the cancelled request and only
// the second closes the window.
test.each<[boolean, (keyof typeof steps)[]]>([
  [true, ['closes the window']],
  [false, ['closes the window', 'gets the answer']],
  [true, ['closes the window', 'gets an answer from another page']],
  [true, ['closes the window', 'waits 3 s']],
  [false, ['closes the window', 'waits 3 s', 'waits 3 s']],
  // opening a sermon while the window is closing keeps it, whatever the page still answers
  [true, ['closes the window', 'opens another sermon', 'gets the answer', 'waits 3 s', 'waits 3 s']],
  // and the next request to close counts on its own
  [true, ['closes the window', 'opens another sermon', 'closes the window', 'gets the answer']],
  [
    false,
    ['closes the window', 'opens another sermon', 'closes the window', 'gets the answer', 'gets the answer'],
  ],
  [false, ['opens another sermon', 'closes the window', 'gets the answer']],
])('is open: %s, when one %j', (isOpen, taken) => {
  // Steps that touch the window throw once it has gone, so in each row whatever closes it comes
  // last.
  for (const step of taken) steps[step]()
  expect(BrowserWindow.getAllWindows()).toHaveLength(isOpen ? 1 : 0)
})

test('whoever asks for the newest words gets them, also twice in a row, and soon from a page that hangs', async () => {
  const served = vi.fn()
  const ask = () => void saveSermonWindow().then(served)
  ask()
  ask()
  // One confirmation serves one request: the first brings the count to 1, the second to 2.
  // Advancing by 0 ms lets pending promises settle without bringing a deadline nearer.
  for (const count of [1, 2]) {
    await vi.advanceTimersByTimeAsync(0)
    confirmLastEdit(window().webContents)
    await vi.advanceTimersByTimeAsync(0)
    expect(served).toHaveBeenCalledTimes(count)
  }
  // Nobody confirms this third request, so only the deadline can serve it.
  ask()
  await vi.advanceTimersByTimeAsync(5000)
  expect(served).toHaveBeenCalledTimes(3)
})

test('a sermon opened while the page still loads is the one it gets', () => {
  // The window from the setup has loaded already; this test needs one that hasn't.
  destroySermonWindow()
  createSermonWindow(sermon('a'))
  createSermonWindow(sermon('b'))
  window().webContents.emit('did-finish-load')
  vi.advanceTimersByTime(150)
  expect(window().webContents.received).toEqual([loaded('b'), loaded('b')])
})

test('a page that is lost with the browser goes on with what was written, and hides what was hidden', () => {
  const page = window().webContents
  const hidden = { id: 'h', projectionType: 'heading', title: '光', hidden: true }
  const projectionSlides = [hidden] as SermonSavePayload['projectionSlides']
  const saved = { slideId: null, draftId: 'new', manuscript: '在光中', projectionSlides } as SermonSavePayload
  // Newer words than the save, but without slides, as the page tells them between saves.
  const text = { ...saved, manuscript: '在光中行走', projectionSlides: [] }
  const left = { slideId: 'b', draftId: 'left', manuscript: '在黑暗中' } as SermonSavePayload
  const editor = new BrowserWindow({})
  setEditorWindow(editor as never)
  saveSermon(saved)
  keepSermonDrafts(page as never, text, [left])
  // One that it has left is saved later than the one that is open.
  saveSermon(left)
  // Nothing is unsaved any more, yet the page still has 'new' open: it isn't among those left, so
  // its last words stay known.
  keepSermonDrafts(page as never, null, [])
  notifySermonSlideId('b', 'left')
  notifySermonSlideId('c', 'new')
  setEditorWindow(null)
  editor.destroy()
  window().emit('reopening')
  page.emit('did-finish-load')
  vi.advanceTimersByTime(150)
  // Put together from two sources: the words and item 'c' from what was last told, the slides from
  // the last save. `decidedFor` carries the manuscript of that save, which is older than the
  // words.
  expect(page.received.at(-1)).toEqual([
    'sermon-window-load-data',
    expect.objectContaining({
      ...{ slideId: 'c', draftId: 'new', manuscript: '在光中行走' },
      ...{ projectionSlides, decidedFor: '在光中' },
    }),
  ])
})

test('a page that hears only after its sermon was sent gets it again, and an early one only once', () => {
  const listens = () => fillLateSermonPage(window().webContents as never)
  listens()
  // Once from the setup and once for the late listener.
  expect(window().webContents.received).toEqual([loaded('a'), loaded('a')])

  destroySermonWindow()
  createSermonWindow(sermon('b'))
  // Asked before loading ends, so the two occasions together must send the sermon just once.
  listens()
  window().webContents.emit('did-finish-load')
  vi.advanceTimersByTime(150)
  expect(window().webContents.received).toEqual([loaded('b')])
})

test.each<[string, boolean, () => void]>([
  ['crashes', true, () => window().webContents.crash()],
  [
    'hangs while its window closes',
    true,
    () => {
      window().close()
      vi.advanceTimersByTime(5000)
    },
  ],
  [
    'hangs while the programme is saved',
    true,
    () => {
      void saveSermonWindow()
      return vi.advanceTimersByTimeAsync(2000)
    },
  ],
  [
    'has saved',
    false,
    () => {
      // With no drafts left, the crash finds nothing to hand over.
      keepSermonDrafts(window().webContents as never, null, [])
      window().webContents.crash()
    },
  ],
])('what a page wrote that %s reaches the programme: %s', async (_name, isRescued, happen) => {
  const page = window().webContents
  const editor = new BrowserWindow({})
  setEditorWindow(editor as never)
  keepSermonDrafts(page as never, { draftId: 'new', title: '在光中行走' } as SermonSavePayload, [])
  // Awaited because one of the cases returns the promise of the moving clock.
  await happen()
  const saves = editor.webContents.received.filter(([channel]) => channel === 'sermon-window-save')
  expect(saves).toHaveLength(isRescued ? 1 : 0)
  // Otherwise the sermon would still count as on its way, and be handed over or kept on the disk
  // again in a later test.
  notifySermonSlideId('a', 'new')
  setEditorWindow(null)
  editor.destroy()
})

test('of a page that hangs after a save nothing older than that is taken', async () => {
  const editor = new BrowserWindow({})
  setEditorWindow(editor as never)
  const words = (manuscript: string) => ({ draftId: 'new', manuscript }) as SermonSavePayload
  keepSermonDrafts(window().webContents as never, words('在光'), [])
  saveSermon(words('在光中'))
  void saveSermonWindow()
  await vi.advanceTimersByTimeAsync(2000)
  const saves = editor.webContents.received.filter(([channel]) => channel === 'sermon-window-save')
  // First the save itself, then the rescue after the hang. The save has replaced the draft '在光',
  // so the rescue sends '在光中' again. The match is partial because the replaced draft also carries
  // an empty slide list.
  expect(saves.map(([, sermon]) => sermon)).toMatchObject([words('在光中'), words('在光中')])
  notifySermonSlideId('a', 'new')
  setEditorWindow(null)
  editor.destroy()
})

test('an editor’s page that crashes with the last save on its way leaves it to the next one', () => {
  const editor = new BrowserWindow({})
  setEditorWindow(editor as never)
  saveSermon({ draftId: 'new', manuscript: '在光中' } as SermonSavePayload, 'this file')
  destroySermonWindow()
  const saves = () => editor.webContents.received.filter(([channel]) => channel === 'sermon-window-save')
  // Plays the editor's next page: the same sermon goes out a second time, with its wish.
  handOverAgain()
  expect(saves()).toHaveLength(2)
  // Somebody still waits for it in the file.
  expect(saves()[1].at(-1)).toBe('this file')
  notifySermonSlideId('a', 'new')
  handOverAgain()
  expect(saves()).toHaveLength(2)

  // The editor has never said what became of this one.
  saveSermon({ draftId: 'old', slideId: 'a', manuscript: '在光中行' } as SermonSavePayload)
  saveSermon({ draftId: 'next', slideId: 'a', manuscript: '在光中行走' } as SermonSavePayload)
  // Settles both: 'next' by its draft, 'old' because it has the same item 'a'. Were 'old' kept,
  // the next handover would send it after the newer words, and the count would be 5.
  notifySermonSlideId('a', 'next')
  handOverAgain()
  expect(saves()).toHaveLength(4)
  setEditorWindow(null)
  editor.destroy()
})

test('a page that comes late knows what the programme’s file has', () => {
  const file = { name: '主日.qz', holdsSermon: false }
  tellSermonFile(file)
  fillLateSermonPage(window().webContents as never)
  // The sermon comes before the news of the file, and just these last two messages are compared.
  expect(window().webContents.received.slice(-2)).toEqual([loaded('a'), ['sermon-file-changed', file]])
})

test('of a page that hung for a while, and is written on, the newest words alone are kept on the disk', async () => {
  const editor = new BrowserWindow({})
  setEditorWindow(editor as never)
  const words = (manuscript: string) => ({ draftId: 'new', manuscript }) as SermonSavePayload
  keepSermonDrafts(window().webContents as never, words('在光'), [])
  void saveSermonWindow()
  await vi.advanceTimersByTimeAsync(2000)
  // Handed to the editor, but kept on the disk until the editor names an item for it.
  expect(unsaved).toHaveBeenLastCalledWith([words('在光')])
  keepSermonDrafts(window().webContents as never, words('在光中'), [])
  expect(unsaved).toHaveBeenLastCalledWith([words('在光中')])
  notifySermonSlideId('a', 'new')
  setEditorWindow(null)
  editor.destroy()
})

test('another programme waits for a page that hangs, but not for long, and gets all its sermons', async () => {
  const editor = new BrowserWindow({})
  setEditorWindow(editor as never)
  const words = (draftId: string) => ({ draftId }) as SermonSavePayload
  keepSermonDrafts(window().webContents as never, words('at hand'), [words('left before')])
  const finished = vi.fn()
  void finishSermonWindow().then(finished)
  // The wait ends between 4 and 5 s, although the page never answers.
  await vi.advanceTimersByTimeAsync(4000)
  expect(finished).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(finished).toHaveBeenCalled()
  const saves = editor.webContents.received.filter(([channel]) => channel === 'sermon-window-save')
  expect(saves.map(([, sermon]) => (sermon as SermonSavePayload).draftId)).toEqual(['at hand', 'left before'])
  // The program may end before the editor has taken them.
  expect(unsaved).toHaveBeenLastCalledWith([words('at hand'), words('left before')])
  notifySermonSlideId('a', 'at hand')
  notifySermonSlideId('b', 'left before')
  // Each named item takes its own sermon off the list, so only after both is it empty.
  expect(unsaved).toHaveBeenLastCalledWith([])
  setEditorWindow(null)
  editor.destroy()
})
