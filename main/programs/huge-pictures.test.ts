import { readFile, stat } from 'node:fs/promises'
import { beforeAll, expect, test } from 'vitest'
import type { ImageSlide } from '../../bridge/records'
import { writePackage } from '../../tests/support/write-package'
import { makeLargePicture } from '../resources/large-picture.fixture'
import { getImageDimensions } from '../resources/media-facts'
import { buildWorkerForTests } from '../workers/build.fixture'
import { findWholeFile } from './huge-pictures'
import { loadPackage } from './package-reader'
import { setUpTestFolder } from './programme.fixture'

const { at } = setUpTestFolder()

beforeAll(() => buildWorkerForTests('small-picture-worker'))

async function openWith(picture: Buffer): Promise<string> {
  const imageUrl = 'assets/wall.png'
  const show = { id: 'show', type: 'image', title: '全景', pages: [{ imageUrl }], currentPage: 0 }
  const manifest = JSON.stringify({ program: [show] })
  await writePackage(at('wide.qz'), { 'manifest.json': manifest, [imageUrl]: picture as never })
  const { program } = await loadPackage(at('wide.qz'))
  return (program[0] as ImageSlide).pages[0].imageUrl
}

test('a panorama is shown by a copy that screens can read, and saved as it is', async () => {
  const panorama = makeLargePicture(30_000, 2400)
  const shown = await openWith(panorama)
  const { width, height } = await getImageDimensions(shown)
  expect(width).toBeGreaterThan(11_520)
  expect(width / height).toBeCloseTo(12.5, 1)
  expect(await readFile(await findWholeFile(shown))).toEqual(panorama)
})

test('a picture that nobody could read is left out of sight, and saved as it is', async () => {
  const claim = makeLargePicture(20_000, 20_000)
  const shown = await openWith(claim)
  expect((await stat(shown)).size).toBe(0)
  expect(await readFile(await findWholeFile(shown))).toEqual(claim)
})
