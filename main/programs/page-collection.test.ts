/*
 * Checks with real files how page images are put in order, how the id of a file is formed, and
 * that removing pages stays within one folder of the cache. The data folder is set to a temporary
 * one before the tests, because the cache paths are built from it.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { setDataFolders } from '../own-folders'
import { getCacheDir, hashKey, removePageFolder } from './page-collection'
import { collectPngPagesFromDir, listGeneratedPngNames } from './page-images'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'pages-'))
  setDataFolders({ userData: folder })
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * Both ends are included: numbered(1, 12, 2) gives page-01.png to page-12.png.
 */
const numbered = (from: number, to: number, digits = 1) =>
  Array.from({ length: to - from + 1 }, (_, step) => `page-${String(from + step).padStart(digits, '0')}.png`)

// In the case with a gap four files are too few for five pages, so they aren't renumbered and
// index 2 stays empty.
test.each([
  ['counted from 0', 5, numbered(0, 4), '0:page-0 1:page-1 2:page-2 3:page-3 4:page-4'],
  ['counted from 1', 3, numbered(1, 3), '0:page-1 1:page-2 2:page-3'],
  [
    'with leading zeros',
    12,
    numbered(1, 12, 2),
    numbered(1, 12, 2)
      .map((name, index) => `${index}:${name.slice(0, -4)}`)
      .join(' '),
  ],
  [
    'with a gap',
    5,
    ['page-0.png', 'page-1.png', 'page-3.png', 'page-4.png'],
    '0:page-0 1:page-1 3:page-3 4:page-4',
  ],
  ['named in another way', 2, ['deck-2.PNG', 'deck-1.png', 'notes.txt'], '0:deck-1 1:deck-2'],
  ['without numbers', 2, ['b.png', 'a.png'], '0:a 1:b'],
  ['of a file without pages', 0, numbered(0, 1), ''],
])('page images %s', async (_what, pageCount, names, expected) => {
  const images = await mkdtemp(path.join(folder, 'images-'))
  for (const name of names) await writeFile(path.join(images, name), '')
  const pages = await collectPngPagesFromDir(images, pageCount)
  expect(pages.map(({ index, imageUrl }) => `${index}:${path.parse(imageUrl).name}`).join(' ')).toBe(expected)
})

test('the id of a file is the one that phones already know', () => {
  expect(hashKey('abc')).toBe('22ci')
  expect(hashKey('/home/教会/主日.pptx|1296045|1767163500123.4567')).toMatch(/^[0-9a-z]+$/)
})

test.each([[''], ['.'], ['..'], ['../ppt-cache/mine'], ['..\\ppt-cache'], ['gone']])(
  'removing the pages of "%s" leaves all others',
  async (id) => {
    // Made afresh for each id, since the end of the test removes it.
    const mine = path.join(getCacheDir('ppt-cache'), 'mine')
    await mkdir(mine, { recursive: true })
    await writeFile(path.join(mine, 'page-0.png'), '')
    await removePageFolder('ppt-cache', id)
    expect(await listGeneratedPngNames(mine)).toEqual(['page-0.png'])

    // A proper id does remove the pages, so the check above didn't pass merely because nothing is
    // ever removed.
    await removePageFolder('ppt-cache', 'mine')
    expect(await listGeneratedPngNames(mine)).toEqual([])
  },
)
