/*
 * Plays the operator's part against fake windows and displays: presses keys, crashes the page and
 * closes windows, then looks at what each page received and which windows are left. Every test
 * starts with a new editor window and ends with all windows destroyed. State kept in the modules
 * themselves outlives a test, so a test that changes it has to put it back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SermonWindowData } from '../../bridge/records'
import type { WebContents } from '../../shell'
import { confirmLastEdit, expectEdits } from '../unsaved/last-edit'
import { createEditorWindow } from './editor-window'
import { openHall, openScreenOn, takeOutputPlan } from './screens'
import { confirmSermonClose, createSermonWindow } from './sermon-window'
import { BrowserWindow, display, displays } from './shell.fixture'

// Vitest lifts these mocks above the imports, so the window modules get the same BrowserWindow
// class whose list the tests read.
vi.mock('../../shell', () => import('./shell.fixture'))
vi.mock('../page-locations', () => ({ pageFile: (page: string) => page, readBridgeScript: () => '' }))
vi.mock('../cloud/platform', () => ({ platformApiUrl: () => '' }))
vi.mock('./display-memory', () => ({
  readDisplayMemory: () => ({ seen: [], chosen: {} }),
  rememberDisplays: () => {},
}))

beforeEach(() => {
  // Refilled in place, because the modules under test hold this same array.
  displays.splice(0, displays.length, display(0, { internal: true }), display(1), display(2))
  createEditorWindow()
})
afterEach(() => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy()
})

test('zooming stops at its limits', () => {
  const { webContents: page } = BrowserWindow.getAllWindows()[0]
  for (const key of '======0----') page.press(key)
  // Of six presses from 0 the sixth would give 6 and is refused without a message; after the reset
  // the fourth minus would give -4 and is refused too.
  expect(page.received.map(([, level]) => level)).toEqual([1, 2, 3, 4, 5, 0, -1, -2, -3])
  // The zoom level belongs to the module, not to the window, so the next test's editor would
  // inherit -3.
  page.press('0')
})

test('of a double press the second half closes no screen, whichever window has the keyboard and however late it is heard', () => {
  vi.useFakeTimers()
  const [editor] = BrowserWindow.getAllWindows()
  const projectors = () => BrowserWindow.getAllWindows().slice(1)
  editor.webContents.press('F5')
  projectors()[0].webContents.press('F5')
  vi.advanceTimersByTime(700)
  projectors()[0].webContents.press('F5', 400)
  expect(projectors()).toHaveLength(1)
  vi.advanceTimersByTime(200)
  // This press comes only 200 ms after the last one was heard, yet it closes the screen: the late
  // one isn't counted from when it was heard.
  projectors()[0].webContents.press('F5')
  expect(projectors()).toEqual([])
  editor.webContents.press('F5')
  expect(projectors()).toEqual([])

  editor.webContents.received.length = 0
  for (const wait of [0, 200, 600]) {
    vi.advanceTimersByTime(wait)
    editor.webContents.press('Escape')
  }
  expect(editor.webContents.received.map(([, isSecondHalf]) => isSecondHalf)).toEqual([false, true, false])
  vi.useRealTimers()
})

test('the editor returns after every crash, however many there are in a row', () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { webContents: page } = BrowserWindow.getAllWindows()[0]
  for (let crashes = 1; crashes <= 6; crashes++) {
    page.crash('killed')
    // Crashes 5 seconds apart stay in one row. The first three reload without a pause, the later
    // ones after exactly these 5000 ms.
    vi.advanceTimersByTime(5000)
    expect(page.reloads).toBe(crashes)
  }
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('closing the editor takes every other window with it, once the sermon is saved', () => {
  openHall()
  takeOutputPlan({ outputs: [{ id: 'stage', isForSingers: false }], named: {} })
  openScreenOn('stage', 2)
  createSermonWindow({ slideId: 'a' } as SermonWindowData)
  expect(BrowserWindow.getAllWindows().length).toBeGreaterThan(3)
  const editor = BrowserWindow.getAllWindows()[0]
  editor.close()
  expect(editor.isDestroyed()).toBe(false)
  const sermon = BrowserWindow.getAllWindows().find(({ options }) => options.title === '讲章写作')!
  expect(sermon.webContents.received).toContainEqual(['sermon-window-before-close'])
  confirmSermonClose(sermon.webContents as unknown as WebContents)
  // The editor may already have gone with the confirmation, hence the question mark.
  BrowserWindow.getAllWindows()[0]?.close()
  expect(BrowserWindow.getAllWindows()).toEqual([])
})

test.each([
  ['as soon as its page has handed over the last edit', (page: { id: number }) => confirmLastEdit(page)],
  ['after two seconds, when its page hangs', () => vi.advanceTimersByTime(2000)],
])('the editor closes %s', (_name, happens) => {
  vi.useFakeTimers()
  const [editor] = BrowserWindow.getAllWindows()
  // The test before this one leaves this out, and its editor closes without any page handing over
  // an edit.
  expectEdits(editor.webContents)
  editor.close()
  expect(editor.isDestroyed()).toBe(false)
  expect(editor.webContents.received).toEqual([['last-edit-wanted']])
  happens(editor.webContents)
  expect(editor.isDestroyed()).toBe(true)
  vi.useRealTimers()
})
