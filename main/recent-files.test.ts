/*
 * Checks the list of recent files through its public functions and the JSON file behind it. Each
 * test gets a fresh folder, and the programmes in it must really exist, since reading the list
 * drops paths that don't.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addRecentFile, getRecentFiles, removeRecentFile } from './recent-files'

/**
 * Hoisted because the mock below is moved above the imports. getPath looks the folder up at each
 * call, so it follows what beforeEach sets.
 */
const { app } = vi.hoisted(() => ({ app: { userData: '', getPath: () => app.userData } }))
vi.mock('../shell', () => ({ app }))

const listFile = () => join(app.userData, 'recent-files.json')
const names = () => getRecentFiles().map(({ filePath }) => filePath.slice(app.userData.length + 1))

function createProgram(name: string): string {
  const path = join(app.userData, name)
  writeFileSync(path, '')
  return path
}

beforeEach(() => {
  app.userData = mkdtempSync(join(tmpdir(), 'recent-'))
})
afterEach(() => {
  vi.unstubAllGlobals()
  rmSync(app.userData, { recursive: true })
})

test('the ten files opened last are listed, latest first', () => {
  // Eleven files go in, 0 to 10, so 0 falls off the end. Adding 5 again then moves it to the front
  // instead of listing it twice.
  for (let number = 0; number <= 10; number++) addRecentFile(createProgram(`${number}.qz`))
  addRecentFile(createProgram('5.qz'))
  expect(names()).toEqual(['5', '10', '9', '8', '7', '6', '4', '3', '2', '1'].map((name) => `${name}.qz`))
})

test('a file that has gone leaves the stored list too', () => {
  const [kept, deleted] = [createProgram('kept.qz'), createProgram('deleted.qz')]
  addRecentFile(kept)
  addRecentFile(deleted)
  rmSync(deleted)
  // This reading also writes the shortened list back, so it must come before the look at the
  // stored file.
  expect(names()).toEqual(['kept.qz'])
  expect(JSON.parse(readFileSync(listFile(), 'utf8'))).toHaveLength(1)
})

test.each([
  ['cut off', '[{"filePath": "/a.q'],
  ['a record in place of a list', '{"filePath": "/a.qz"}'],
  ['a list of something else', '[null, 7, {"openedAt": 1}]'],
])('a damaged list (%s) starts anew', (_case, content) => {
  writeFileSync(listFile(), content)
  expect(getRecentFiles()).toEqual([])
  addRecentFile(createProgram('sunday.qz'))
  expect(names()).toEqual(['sunday.qz'])
})

test.each([
  ['linux', 2],
  ['win32', 1],
])('letter case on %s', (platform, count) => {
  // Inherits everything else from the real process. The platform is read at each comparison, so
  // stubbing it after the import still works.
  vi.stubGlobal('process', Object.create(process, { platform: { value: platform } }))
  addRecentFile(createProgram('Sunday.qz'))
  addRecentFile(createProgram('sunday.qz'))
  expect(names()).toHaveLength(count)
  removeRecentFile(join(app.userData, 'SUNDAY.qz'))
  expect(names()).toHaveLength(platform === 'linux' ? 2 : 0)
})
