import { beforeEach, expect, test, vi } from 'vitest'
import type { WebContents, BrowserWindow as Window } from '../shell'
import { getQZFileFromArgs, openHandedOverFile, takePendingFile } from './opened-files'
import { setEditorWindow } from './windows/current-editor'
import { BrowserWindow } from './windows/shell.fixture'

const recent = vi.hoisted(() => [] as string[])
vi.mock('../shell', () => import('./windows/shell.fixture'))
vi.mock('./recent-files', () => ({ addRecentFile: (path: string) => recent.unshift(path) }))
vi.mock('./programs/package-reader', () => ({
  loadPackage: async (path: string) => {
    if (path.includes('damaged')) throw new Error('无法打开ZIP文件')
    return { name: path }
  },
}))

const opened = (filePath: string) => ({ program: { name: filePath }, filePath })
const page = () => editor.webContents as unknown as WebContents
let editor: BrowserWindow

beforeEach(() => {
  // Emptied in place, since the mocked addRecentFile writes to this same array.
  recent.length = 0
  editor = new BrowserWindow({})
  setEditorWindow(editor as unknown as Window)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test.each([
  ['the first programme file', ['node', 'app.js', '--debug', 'a.qz', 'b.qz'], '/home/anna/a.qz'],
  ['a whole path with capitals', ['/usb/SUNDAY.QZ'], '/usb/SUNDAY.QZ'],
  ['nothing else', ['node', 'app.js', 'notes.txt'], null],
])('a command line gives %s', (_case, args, expected) => {
  expect(getQZFileFromArgs(args, '/home/anna')).toBe(expected)
})

test('a file that comes before the editor listens waits for it, and is given out once', async () => {
  openHandedOverFile('/early.qz')
  expect(await takePendingFile(page())).toEqual(opened('/early.qz'))
  expect(await takePendingFile(page())).toBeNull()
  // The waiting file travels as the return value, not as a message to the page.
  expect(editor.webContents.received).toEqual([])
})

const failure = { stage: 'error', percent: 0, message: '加载失败: 无法打开ZIP文件' }

test('a listening editor gets later files at once, and hears of a damaged one', async () => {
  await takePendingFile(page())
  openHandedOverFile('/damaged.qz')
  // This replaces the damaged file as the one being opened, yet a failure is reported even for a
  // file that has been replaced.
  openHandedOverFile('/later.qz')
  await vi.waitFor(() =>
    expect(editor.webContents.received).toMatchObject([
      ['load-progress', failure],
      ['file-opened', opened('/later.qz')],
    ]),
  )
  expect(recent).toEqual(['/later.qz'])
})

test('of files opened in a row the last one stays, and a double click opens it once', async () => {
  await takePendingFile(page())
  // The second path supersedes the first, whose result is dropped before it reaches the recent
  // files. The third equals the one still loading and returns at once.
  for (const path of ['/first.qz', '/second.qz', '/second.qz']) openHandedOverFile(path)
  await vi.waitFor(() => expect(recent).toEqual(['/second.qz']))
  expect(editor.webContents.received).toEqual([['file-opened', opened('/second.qz')]])
})

test('a damaged file that waited is reported and forgotten', async () => {
  openHandedOverFile('/damaged.qz')
  expect(await takePendingFile(page())).toBeNull()
  expect(editor.webContents.received).toMatchObject([['load-progress', failure]])
  // The path is cleared before loading starts, so a failure can't bring it back.
  expect(await takePendingFile(page())).toBeNull()
})
