/*
 * Tries LastRoom's gate on a pretend disk whose free bytes the test sets, while the reserve file
 * is really written to a temporary folder. The steps build on each other: each finds the reserve
 * as the one before left it.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openData } from '../app'
import { LastRoom } from './last-room'

const MB = 1_000_000

/** A disk of 100 MB. */
const disk = vi.hoisted(() => ({ bsize: 1, blocks: 100_000_000, bavail: 0 }))
vi.mock('node:fs', async (original) => ({ ...(await original<object>()), statfsSync: () => disk }))

test('a disk that fills up leaves room for signing in and deleting', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'selvane-last-room-'))
  disk.bavail = 50 * MB
  const room = new LastRoom(folder)
  const database = openData(folder)
  const gate = room.gate(database)
  const held = () => statSync(join(folder, 'last-room'), { throwIfNoEntry: false })?.size ?? 0
  const lets = (method: string, size: number) => {
    const headers = { 'content-type': 'video/mp4', 'content-length': String(size * MB) }
    const next = vi.fn()
    try {
      gate({ method, headers } as never, {} as never, next)
    } catch (error) {
      expect(error).toMatchObject({ status: 507 })
    }
    return next.mock.calls.length === 1
  }
  // The gate starts the writing and doesn't wait for it. Of 10 MB kept, half is held in whole MiB:
  // five pieces, 5,242,880 bytes.
  await vi.waitFor(() => expect(held()).toBeGreaterThan(5 * MB))
  // 10 MB must stay free: 39 + 10 fits into 50, 41 + 10 doesn't.
  expect([lets('PUT', 39), lets('PUT', 41), lets('DELETE', 0)]).toEqual([true, false, true])
  disk.bavail = 6 * MB
  expect([lets('PATCH', 1), lets('POST', 0.001), held() > 0]).toEqual([false, true, true])
  // Somebody else has taken the rest, and would take at once whatever is given back.
  disk.bavail = 0
  const before = held()
  expect([lets('PATCH', 1), held()]).toEqual([false, before])
  // With nothing free, the deletion cuts 2,500,000 bytes off the reserve, a quarter of the 10 MB,
  // and 2,742,880 stay.
  expect([lets('DELETE', 0), held() < before, held() > 0]).toEqual([true, true, true])
  database.close()
  rmSync(folder, { recursive: true })
})
