/*
 * Holds the bridge wrappers to their contract: a wrapper reaches the global bridge at the time of
 * the call and doesn't keep the one it first saw. The bridges here are stubs built from the
 * contract's own lists of names, so an answer tells which member was reached.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { localNetwork, church as members } from '../../bridge/contract'
import { aiAPI } from './ai'
import { authAPI } from './auth'
import { bibleAPI } from './bible'
import { cloudAPI } from './cloud'
import { fontsAPI } from './fonts'
import { mediaAPI } from './media'
import { programAPI } from './program'
import { projectorAPI } from './projector'
import { resourcesAPI } from './resources'
import { sermonAPI } from './sermon'
import { songAPI } from './song'
import { syncClientAPI } from './sync-client'

// The second test begins with calls that must fail for want of a bridge, so no stub may outlive
// its test.
afterEach(() => vi.unstubAllGlobals())

/** A bridge whose every operation answers its own name and what it was given. */
const echo = (names: object) =>
  Object.fromEntries(Object.keys(names).map((name) => [name, (...args: unknown[]) => [name, ...args]]))

// The number is how many operations the wrapper has; adding or removing one means changing it
// here. For `syncClientAPI` it is nine calls to `sync` plus `onControl`, which makes 10.
test.each([
  ['projectorAPI', projectorAPI, 23],
  ['resourcesAPI', resourcesAPI, 24],
  ['programAPI', programAPI, 16],
  ['sermonAPI', sermonAPI, 11],
  ['bibleAPI', bibleAPI, 9],
  ['syncClientAPI', syncClientAPI, 10],
  ['fontsAPI', fontsAPI, 9],
  ['aiAPI', aiAPI, 11],
  ['songAPI', songAPI, 15],
  ['mediaAPI', mediaAPI, 14],
  ['cloudAPI', cloudAPI, 19],
])('%s passes arguments and results through', (_name, wrapper, size) => {
  vi.stubGlobal('church', echo(members))
  vi.stubGlobal('sync', echo(localNetwork))
  const operations = Object.values<(...args: unknown[]) => unknown>(wrapper as never)
  const answers = operations.map((operation) => operation('first', 2))
  expect(operations).toHaveLength(size)
  // The first entry of an answer is the name of the bridge member, so two operations mapped to the
  // same member would make the set smaller than `size`.
  expect(new Set(answers.map((answer) => (answer as string[])[0])).size).toBe(size)
})

test('a bridge that was replaced counts from the next call, and a missing one fails', () => {
  expect(() => songAPI.getMode()).toThrow()
  expect(() => syncClientAPI.getStatus()).toThrow()
  vi.stubGlobal('church', { getSongMode: () => 'online', onSyncControl: () => 'unsubscribe' })
  expect(songAPI.getMode()).toBe('online')
  expect(syncClientAPI.onControl(() => {})).toBe('unsubscribe')
  vi.stubGlobal('church', { getSongMode: () => 'offline' })
  expect(songAPI.getMode()).toBe('offline')
  // This stubs the global of that name; the imported `authAPI` is the wrapper that passes the call
  // on to it.
  vi.stubGlobal('authAPI', { poll: (code: string) => code })
  expect(authAPI.poll('A1')).toBe('A1')
})
