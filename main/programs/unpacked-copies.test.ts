/*
 * Checks which unpacked copies and drawn pages removeUnpackedCopies takes away. Both tests make
 * folders in the user data look older than the start time that they pass in, and protect some of
 * them, through unsaved work that names them or a mark left for a saved file. What is there
 * afterwards is compared with what should have stayed.
 */
import { existsSync } from 'node:fs'
import { mkdir, readdir, utimes, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { Slide } from '../../bridge/records'
import { loadPackage } from './package-reader'
import { savePackage } from './package-writer'
import { importInto } from './page-collection'
import { announcement, programmeOf, setUpTestFolder } from './programme.fixture'
import { keepCopiesNamedIn, removeUnpackedCopies } from './unpacked-copies'

vi.mock('../../shell', () => ({ app: { isPackaged: true, getVersion: () => '1.2.3' } }))

const { at, media } = setUpTestFolder()

test('unpacked copies go at the next start, but for those that somebody still shows', async () => {
  await savePackage(programmeOf([announcement('a', await media('lake.jpg'))]), at('sunday.qz'))
  const documents = []
  for (let opening = 0; opening < 6; opening++) documents.push(await loadPackage(at('sunday.qz')))
  const folders = documents.map(
    ({ program }) => /qz-packages.(\w+)/.exec(program[0].style?.background?.path ?? '')?.[1] ?? '',
  )
  const [current, left, setAside, spared, toned, openedSince] = folders
  const style = documents[4].program[0].style
  // Its section names a picture in the fifth copy, so saving it has to mark that copy as needed.
  const song = { type: 'lyrics', id: 's', title: '', currentSection: 0, sections: [{ content: '光', style }] }
  await savePackage(programmeOf([song as Slide]), at('toned.qz'))
  await mkdir(at('user-data', 'set-aside'))
  for (const [file, index] of [
    ['unsaved-work', 0],
    ['unsaved-work.left', 1],
    ['set-aside/a', 2],
  ] as const) {
    await writeFile(at('user-data', `${file}.json`), JSON.stringify({ copy: { document: documents[index] } }))
  }
  const before = new Date(Date.now() - 60_000)
  // Has to follow the save, since a mark written into a folder renews its time. These copies now
  // look 60 seconds old against a limit of 30; the sixth stays newer than the limit.
  for (const name of [current, left, setAside, spared, toned]) {
    await utimes(at('user-data', 'qz-packages', name), before, before)
  }
  await removeUnpackedCopies(Date.now() - 30_000)
  expect((await readdir(at('user-data', 'qz-packages'))).sort()).toEqual(
    [current, left, setAside, toned, openedSince].sort(),
  )
})

test('pages of a deck go when the programme that shows them is in a file, and never under an import', async () => {
  const before = new Date(Date.now() - 60_000)
  const draw = async (name: string) => {
    const folder = at('user-data', name)
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'page-0.png'), '')
    await utimes(folder, before, before)
    return join(folder, 'page-0.png')
  }
  const [shown, corrected, named, asked] = await Promise.all(
    ['ppt-cache/1shown', 'ppt-cache/2corrected', 'pdf-cache/3named', 'pdf-cache/4asked'].map(draw),
  )
  await keepCopiesNamedIn(JSON.stringify({ imagePath: named }))
  // The mark has renewed the folder's time, so it is set back: age alone would now let these pages
  // go.
  await utimes(dirname(named), before, before)
  await writeFile(at('user-data', 'unsaved-work.left.json'), JSON.stringify({ imageUrl: shown }))
  const importing = importInto(dirname(asked), async () => {
    // Assigned just below, so this relies on importInto not running the callback at once.
    await removing
    return existsSync(asked)
  })
  // The removal may wait for the import, which itself waits for this promise; the 200 ms keep the
  // two from blocking each other forever.
  const removing = Promise.race([removeUnpackedCopies(Date.now() - 30_000), wait(200)])
  expect(await importing).toBe(true)
  // The removal may still be at work when the import has ended, so this tries again until the
  // folders are as expected.
  await vi.waitFor(() =>
    expect([shown, corrected, named, asked].map(existsSync)).toEqual([true, false, true, true]),
  )
})
