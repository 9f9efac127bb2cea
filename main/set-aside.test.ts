/*
 * Sets three programmes aside in a fresh folder, then ends the program as different users and
 * checks whose files remain.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { WorkingCopy } from '../bridge/records'
import { setDataFolders } from './own-folders'
import { forgetSetAsideBy, setAside } from './set-aside'

/**
 * Holds just what the round trip reads: without a `document`, `readOne` would answer null and the
 * owner would be lost.
 */
const copyOf = (mark: string, owner?: string) =>
  ({
    mark,
    document: { program: [{}] },
    cloudFile: owner ? { lock: { lockedBy: { id: owner } } } : null,
  }) as unknown as WorkingCopy

test('changes to a cloud file wait for their owner, however often others end the program', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'set-aside-'))
  setDataFolders({ userData })
  for (const copy of [copyOf('easter', 'ana'), copyOf('advent', 'ben'), copyOf('untitled')])
    await setAside(copy, true)
  const leftAfter = async (userId: string | undefined) => {
    await forgetSetAsideBy(userId)
    return readdir(join(userData, 'set-aside'))
  }
  expect(await leftAfter('ben')).toEqual(['easter.json'])
  // With nobody signed in, 'ana' still differs from undefined, so only ownerless files would go.
  expect(await leftAfter(undefined)).toEqual(['easter.json'])
  expect(await leftAfter('ana')).toEqual([])
  await rm(userData, { recursive: true })
})
