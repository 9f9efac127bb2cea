/*
 * Checks on a real folder what `replaceSafely` promises: the old file stands until the new one is
 * whole, links and rights survive, and leftovers go without harm to saves still under way. Several
 * tests look into the folder from inside the `write` callback, the one moment when the unfinished
 * file is sure to be there.
 */
import { chmod, lstat, readdir, readFile, stat, symlink, utimes } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import { setUpTestFolder } from '../programs/programme.fixture'
import { replaceSafely } from './replace-safely'

const { at, media } = setUpTestFolder()
const write = (path: string, text: string) => replaceSafely(path, (file) => file.writeFile(text))

test('a failed or cut-off write leaves the old file as it was', async () => {
  const path = await media('old/file')
  const failed = replaceSafely(path, async (file) => {
    await file.writeFile('half')
    // A power cut at this moment would find it, too.
    expect(await readFile(path, 'utf8')).toBe('content of old/file')
    throw new Error('full')
  })
  await expect(failed).rejects.toThrow('full')
  expect(await readFile(path, 'utf8')).toBe('content of old/file')
  // The unfinished file has to go as well after a failure, not only leave the old one alone.
  expect(await readdir(at('old'))).toEqual(['file'])
})

test('links and rights of the old file stay', async () => {
  const path = await media('linked/file')
  // Rights that a new file wouldn't usually get by itself, so they must have been copied from the
  // old one.
  await chmod(path, 0o660)
  await symlink(path, at('linked/link'))
  await write(at('linked/link'), 'new')
  expect((await lstat(at('linked/link'))).isSymbolicLink()).toBe(true)
  expect(await readFile(path, 'utf8')).toBe('new')
  expect((await stat(path)).mode & 0o777).toBe(0o660)
})

test('a stick that comes back has room for the next save', async () => {
  const path = await media('stick/file')
  let name = ''
  await replaceSafely(path, async () => {
    name = (await readdir(at('stick'))).find((one) => one.endsWith('unfinished')) ?? ''
    throw new Error('pulled out')
  }).catch(() => {})
  // It went with the stick before anybody could take it away.
  await media(`stick/${name}`)
  // The leftover is only moments old, but its name begins with this installation's own sign and it
  // is no longer being written, so it goes without the wait of ten minutes.
  await write(path, 'next')
  expect(await readdir(at('stick'))).toEqual(['file'])
})

test('what a crash has left is cleared away, but not what is still being written', async () => {
  const [abandoned, recent] = ['.qz-000000000001.unfinished', '.qz-000000000002.unfinished']
  await media(`rest/${abandoned}`)
  await media(`rest/${recent}`)
  // One second after the start of 1970, far beyond the ten minutes after which another
  // installation's file counts as abandoned. The recent one keeps its present time and stays.
  await utimes(at('rest', abandoned), 1, 1)
  await write(at('rest/file'), 'new')
  expect((await readdir(at('rest'))).sort()).toEqual([recent, 'file'])
})

test('two computers in a shared folder leave each other’s unfinished saves alone', async () => {
  const path = await media('shared/file')
  await replaceSafely(path, async (file) => {
    const unfinished = await readdir(at('shared'))
    // Its user has the same name, and so have the folders: only what its program has written there differs.
    await media('user-data/installation-id')
    // Modules imported after this start afresh, with an empty `beingWritten`. The second save
    // therefore can't know our file from memory, and has to spare it for its foreign sign and its
    // recent time.
    vi.resetModules()
    ;(await import('../own-folders')).setDataFolders({ userData: at('user-data') })
    const other = await import('./replace-safely')
    await other.replaceSafely(at('shared/other'), (theirs) => theirs.writeFile('theirs'))
    expect((await readdir(at('shared'))).sort()).toEqual([...unfinished, 'other'].sort())
    await file.writeFile('ours')
  })
  expect(await readFile(path, 'utf8')).toBe('ours')
})
