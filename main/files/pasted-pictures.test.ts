/*
 * Runs `keepPastedPicture` on real files in a folder of its own, with subfolders that play the
 * temporary folder, an ordinary one and the program's data.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { setDataFolders } from '../own-folders'
import { keepPastedPicture } from './pasted-pictures'

let folder: string
let userData: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pasted-'))
  userData = join(folder, 'user-data')
  for (const name of ['tmp', 'home', 'user-data']) await mkdir(join(folder, name))
  // Has to come after `mkdtemp`, which needs the real temporary folder. Outside Windows `tmpdir()`
  // reads this variable at each call.
  vi.stubEnv('TMPDIR', join(folder, 'tmp'))
  setDataFolders({ userData })
})
afterAll(() => rm(folder, { recursive: true, force: true }))

const paste = async (path: string, bytes = 'picture') => {
  await writeFile(join(folder, path), bytes)
  return keepPastedPicture(pathToFileURL(join(folder, path)).href)
}

test('two pictures that a word processor gives the same name, one after the other, both stay', async () => {
  // The second paste overwrites the source of the first. The copies are named by the digest of
  // their bytes, so they don't collide.
  const copies = [await paste('tmp/图 1.png', 'a'), await paste('tmp/图 1.png', 'b')]
  // With the sources gone, the addresses can only be read if they lead to copies.
  await rm(join(folder, 'tmp'), { recursive: true })
  expect(await Promise.all(copies.map((copy) => readFile(new URL(copy!), 'utf8')))).toEqual(['a', 'b'])
  await mkdir(join(folder, 'tmp'))
})

test('what stays where it is, or is no picture of this computer, isn’t copied', async () => {
  expect(await paste('home/1.png')).toBeNull()
  expect(await paste('tmp/letter.txt')).toBeNull()
  expect(await keepPastedPicture('file://server/tmp/1.png')).toBeNull()
  expect(await keepPastedPicture(pathToFileURL(join(folder, 'tmp/gone.png')).href)).toBeNull()
})
