import { readFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { Readable } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { savePackage } from '../programs/package-writer'
import { announcement, programmeOf, setUpTestFolder } from '../programs/programme.fixture'
import { withSentFile } from './sent-file'

vi.mock('../../shell', () => import('../windows/shell.fixture'))
/** A disk that never fills by itself. */
vi.mock('node:fs/promises', async (load) => ({
  ...(await load<typeof import('node:fs/promises')>()),
  statfs: async () => ({ bavail: 2 ** 40, bsize: 4096 }),
}))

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

test('who sends programmes all evening never fills the disk; what wasn’t opened doesn’t count', async () => {
  const archive = await packedSmall(2 * 1024 ** 3)
  const send = (open: () => Promise<string>) =>
    withSentFile(Object.assign(Readable.from([archive]), { headers: {} }) as IncomingMessage, 'a.qz', open)
  const opened = async () => 'opened'
  const damaged = () => Promise.reject(new Error('damaged'))
  for (let index = 0; index < 5; index++) await expect(send(damaged)).rejects.toThrow('damaged')
  expect([await send(opened), await send(opened)]).toEqual(['opened', 'opened'])
  await expect(send(opened)).rejects.toMatchObject({ status: 507 })
})
