/*
 * Opens packages that hold one very large picture and compares the file a slide shows with the one
 * a save would take. The three sizes lead through the three ways of `setHugePicturesAside`: shown
 * as it is until a copy exists, replaced by a copy at once, and replaced by an empty file. In each
 * case `findWholeFile` has to lead back to the original bytes.
 */
import { readFile, stat } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import type { ImageSlide } from '../../bridge/records'
import { writePackage } from '../../tests/support/write-package'
import { makeLargePicture } from '../resources/large-picture.fixture'
import { getImageDimensions } from '../resources/media-facts'
import { findWholeFile } from './huge-pictures'
import { loadPackage } from './package-reader'
import { setUpTestFolder } from './programme.fixture'

const { at } = setUpTestFolder()

/** So many pixels take their time on a busy computer. */
vi.setConfig({ testTimeout: 120_000 })

/**
 * Writes the package anew and loads it, as each opening by a user would; answers where the page's
 * picture lies after unpacking, no longer its name in the archive.
 */
async function openWith(picture: Buffer): Promise<string> {
  const imageUrl = 'assets/wall.png'
  const show = { id: 'show', type: 'image', title: '全景', pages: [{ imageUrl }], currentPage: 0 }
  const manifest = JSON.stringify({ program: [show] })
  await writePackage(at('wide.qz'), { 'manifest.json': manifest, [imageUrl]: picture as never })
  const { program } = await loadPackage(at('wide.qz'))
  return (program[0] as ImageSlide).pages[0].imageUrl
}

test('a panorama opens at once, and from then on by a copy that screens can read; it is saved as it is', async () => {
  const panorama = makeLargePicture(30_000, 2400)
  // Only `setTimeout` is faked, so reading files goes on as usual, and the faked clock still moves
  // along with the real one. What the opening puts off can then be brought forward by a minute,
  // which has to happen before the real timers return.
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true })
  const first = await openWith(panorama)
  expect(await readFile(first)).toEqual(panorama)
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()

  // The copy is put in place only while a package is opened, so each try opens it again. Until
  // then `findWholeFile` answers the same path and the try counts as false.
  const shown = await vi.waitUntil(
    async () => {
      const next = await openWith(panorama)
      return (await findWholeFile(next)) !== next && next
    },
    { timeout: 60_000, interval: 500 },
  )
  const { width, height } = await getImageDimensions(shown)
  expect(width).toBeGreaterThan(11_520)
  // 30,000 / 2400 is 12.5, and one decimal place allows the copy's rounded sides to be off by less
  // than 0.05.
  expect(width / height).toBeCloseTo(12.5, 1)
  expect(await readFile(await findWholeFile(shown))).toEqual(panorama)
})

test('one that would hold the screens up for long is shown by its copy the first time, too', async () => {
  // 252.5 million pixels: more than `AT_ONCE_PIXELS`, so the very first opening waits for the copy
  // and no polling is needed.
  const wall = makeLargePicture(25_000, 10_100)
  const shown = await openWith(wall)
  const { width, height } = await getImageDimensions(shown)
  expect(width * height).toBeLessThan(64_000_000)
  expect(await readFile(await findWholeFile(shown))).toEqual(wall)
})

test('a picture that nobody could read is left out of sight, and saved as it is', async () => {
  // 400 million pixels exceed `PICTURE_PIXELS`: no copy is tried, the picture is moved aside and
  // an empty file takes its path.
  const claim = makeLargePicture(20_000, 20_000)
  const shown = await openWith(claim)
  expect((await stat(shown)).size).toBe(0)
  expect(await readFile(await findWholeFile(shown))).toEqual(claim)
})
