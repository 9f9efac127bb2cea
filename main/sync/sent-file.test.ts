import { readdir, readFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { Readable } from 'node:stream'
import { afterEach, expect, test, vi } from 'vitest'
import { savePackage } from '../programs/package-writer'
import { announcement, programmeOf, setUpTestFolder } from '../programs/programme.fixture'
import { withSentFile } from './sent-file'

vi.mock('../../shell', () => import('../windows/shell.fixture'))
const GB = 1024 ** 3
/** A disk that never fills by itself. */
const disk = vi.hoisted(() => ({ free: Infinity }))
vi.mock('node:fs/promises', async (load) => ({
  ...(await load<typeof import('node:fs/promises')>()),
  statfs: async () => ({ bavail: disk.free / 4096, bsize: 4096 }),
}))
afterEach(() => {
  disk.free = Infinity
})

const { at, media } = setUpTestFolder()

/** A small file whose directory says that its first entry grows to so many bytes. */
async function packedSmall(bytes: number): Promise<Buffer> {
  await media('programme')
  await savePackage(programmeOf([announcement('welcome')]), at('a.qz'))
  const archive = await readFile(at('a.qz'))
  const entry = archive.indexOf('PK\x01\x02', 0, 'latin1')
  const deflated = 8
  archive.writeUInt16LE(deflated, entry + 10)
  archive.writeUInt32LE(bytes, entry + 24)
  return archive
}

const send = (archive: Buffer, open: () => Promise<string>, headers = {}) =>
  withSentFile(Object.assign(Readable.from([archive]), { headers }) as IncomingMessage, 'a.qz', open)

test('who sends programmes all evening never fills the disk; what wasn’t opened doesn’t count', async () => {
  const archive = await packedSmall(2 * GB)
  const opened = async () => 'opened'
  const damaged = () => Promise.reject(new Error('damaged'))
  for (let index = 0; index < 5; index++) await expect(send(archive, damaged)).rejects.toThrow('damaged')
  expect([await send(archive, opened), await send(archive, opened)]).toEqual(['opened', 'opened'])
  await expect(send(archive, opened)).rejects.toMatchObject({ status: 507 })
})

test.each([
  ['by itself', { 'content-length': String(GB / 4) }, 1],
  ['once it is unpacked', {}, GB / 4],
])('a file that would take the last room on the disk %s is refused', async (_name, headers, unpacked) => {
  const archive = await packedSmall(unpacked)
  const open = vi.fn(async () => 'opened')
  disk.free = 1.2 * GB
  await expect(send(archive, open, headers)).rejects.toMatchObject({ status: 507 })
  expect([open.mock.calls, await readdir(at('user-data/qz-uploads'))]).toEqual([[], []])
  disk.free = 1.3 * GB
  expect(await send(archive, open, headers)).toBe('opened')
})
