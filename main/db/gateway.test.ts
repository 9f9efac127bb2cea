/*
 * Runs the gateway against real encrypted database files in a temporary folder that each test gets
 * anew. The tests cover the key, the two modes, the limit on open connections, late loading of
 * vector search, closing and the debug log. The gateway's connection cache outlives a single test,
 * so it is emptied after each one, before the folder goes.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { getResourceDbKey } from './cipher-key'
import { closeAllDbs, closeDb, openDb } from './gateway'

let folder: string
const file = (name: string) => join(folder, `${name}.db`)

/**
 * Closes its connection again, so that a test starts with a filled file but nothing of it in the
 * cache.
 */
function createDb(name: string): string {
  openDb(file(name), false).exec("CREATE TABLE songs (title TEXT); INSERT INTO songs VALUES ('奇异恩典')")
  closeDb(file(name))
  return file(name)
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'gateway-'))
})
// Connections close first, because Windows refuses to delete a file that is still open.
afterEach(() => {
  closeAllDbs()
  rmSync(folder, { recursive: true, force: true })
})

test('a new file is encrypted with the one key, and only that key opens it', () => {
  const path = createDb('songs')
  // An unencrypted SQLite file starts with these 15 characters and a zero byte.
  expect(readFileSync(path).subarray(0, 15).toString()).not.toBe('SQLite format 3')
  expect(getResourceDbKey()).toMatch(/^[0-9a-f]{64}$/)
  expect(openDb(path).prepare('SELECT title FROM songs').pluck().get()).toBe('奇异恩典')

  const stranger = new Database(path, { readonly: true })
  // Opening without the key succeeds; the error comes only once a statement makes SQLite read the
  // file.
  expect(() => stranger.prepare('SELECT * FROM songs')).toThrow('file is not a database')
  stranger.close()
})

test('a plain file opens without complaint and fails at its first statement', () => {
  const plain = new Database(file('plain'))
  plain.exec('CREATE TABLE songs (title TEXT)')
  plain.close()
  const db = openDb(file('plain'))
  expect(() => db.prepare('SELECT * FROM songs')).toThrow('file is not a database')
  // The failed statement doesn't evict the connection: the same object comes from the cache again.
  expect(openDb(file('plain'))).toBe(db)
})

test('a missing file is created for writing, never for reading', () => {
  expect(() => openDb(file('missing'))).toThrow()
  expect(existsSync(file('missing'))).toBe(false)
  expect(openDb(file('missing'), false).open).toBe(true)
})

test('each mode has one connection of its own, which closeDb closes', () => {
  const path = createDb('songs')
  const [reader, writer] = [openDb(path), openDb(path, false)]
  expect(openDb(path)).toBe(reader)
  expect(openDb(path, false)).toBe(writer)
  expect(writer).not.toBe(reader)
  closeDb(path)
  // The second call finds no entry for either mode and must pass quietly.
  closeDb(path)
  expect([reader.open, writer.open]).toEqual([false, false])
})

test('a ninth file closes the connection unused for longest, whose holders get an error', () => {
  const paths = Array.from({ length: 9 }, (_, index) => createDb(`file${index}`))
  const connections = paths.slice(0, 8).map((path) => openDb(path))
  const kept = connections[1].prepare('SELECT * FROM songs')
  // Using the first file again moves it to the end of the cache, which leaves file1 as the oldest.
  // Opening the ninth file, file8, therefore closes file1 and not file0.
  openDb(paths[0])
  openDb(paths[8])
  expect(connections.map((db) => db.open)).toEqual([true, false, true, true, true, true, true, true])
  expect(() => connections[1].prepare('SELECT 1')).toThrow('not open')
  expect(() => kept.all()).toThrow('not open')
  // Asking again yields a fresh connection to the same data, at the cost of the next oldest one.
  expect(openDb(paths[1]).prepare('SELECT count(*) FROM songs').pluck().get()).toBe(1)
})

test('vector search can be added to a connection that is already open', () => {
  const path = createDb('songs')
  const db = openDb(path)
  expect(() => db.prepare('SELECT vec_version()')).toThrow('no such function')
  // The result is ignored on purpose: the extension is loaded into the cached connection, so the
  // next call finds it without asking for vector search.
  openDb(path, true, true)
  expect(openDb(path).prepare('SELECT vec_version()').pluck().get()).toMatch(/^v/)
})

test('closing all takes the written log into the file', () => {
  const db = openDb(file('songs'), false)
  db.pragma('journal_mode = WAL')
  db.exec('CREATE TABLE songs (title TEXT)')
  // The reader comes second in the cache, so the writer's log is taken in while the reader is
  // still open.
  openDb(file('songs'))
  closeAllDbs()
  expect(db.open).toBe(false)
  expect(existsSync(`${file('songs')}-wal`)).toBe(false)
})

describe('with the debug switch on', () => {
  afterEach(() => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
  })

  test('every script and statement is logged', async () => {
    vi.stubEnv('QZ_DEV_DATABASE_DEBUG', '1')
    // The switch is read once, when the module loads, so the gateway has to be loaded anew after
    // the variable is set.
    vi.resetModules()
    const gateway = await import('./gateway')
    const lines: unknown[][] = []
    vi.spyOn(console, 'log').mockImplementation((...line) => void lines.push(line))

    const path = file('songs')
    const db = gateway.openDb(path, false)
    // The dashes are an SQL comment that makes the script longer than 200 characters. The log
    // keeps 200 of them: the 12 of CREATE TABLE and the 188 in the pattern below, then three dots.
    db.exec(`CREATE TABLE songs (id INTEGER, title TEXT) ${'-'.repeat(300)}`)
    // The BigInt would make JSON.stringify throw; the log shows it as a plain 1.
    db.prepare('INSERT INTO songs VALUES (?, ?)').run(1n, 'Rock of Ages')
    // The call to all() is logged only if pluck() returns the observed statement and not the bare
    // one. Without parameters there is no PARAMS line.
    expect(gateway.openDb(path, false).prepare('SELECT title FROM songs').pluck().all()).toEqual([
      'Rock of Ages',
    ])
    // This gateway has a cache of its own, which the closeAllDbs after each test doesn't reach.
    gateway.closeAllDbs()

    expect(lines).toEqual([
      ['[DB Debug] PATH:', path, '(readwrite, new connection)'],
      ['[DB Debug] EXEC:', expect.stringMatching(/^CREATE TABLE.{188}\.\.\.$/)],
      ['[DB Debug] SQL:', 'INSERT INTO songs VALUES (?, ?)'],
      ['[DB Debug] PARAMS:', '[1,"Rock of Ages"]'],
      ['[DB Debug] RESULT:', 'changes=1'],
      ['[DB Debug] PATH:', path, '(readwrite, cached)'],
      ['[DB Debug] SQL:', 'SELECT title FROM songs'],
    ])
  })
})
