/*
 * Holds friendlySyncError to its patterns and to their order: the second text names both a refused
 * connection and a timeout, and must count as network.
 */
import { expect, test } from 'vitest'
import { friendlySyncError } from './sync-failure'

test.each([
  ['fetch failed', 'network'],
  ['connect ECONNREFUSED 127.0.0.1:80, timeout', 'network'],
  ['The operation was aborted due to timeout', 'timeout'],
  ['Song authors worker timed out', 'timeout'],
  ['Sync API /sync/songs?limit=500 failed: HTTP 503', 'server'],
  [`Unexpected token '<', "<!DOCTYPE "... is not valid JSON`, 'invalidData'],
  ['当前正在同步歌曲，请稍后再试', '当前正在同步歌曲，请稍后再试'],
])('"%s" is told as %s', (message, told) => {
  // Handing back the kind itself keeps translations out of it.
  expect(friendlySyncError(new Error(message), (kind) => kind)).toBe(told)
})
