/*
 * Checks when `getSmallPicture` makes a reduced copy of a picture, when it reuses one and when it
 * answers null, using real files in a test folder. Pictures are handed over as file URLs.
 */
import { stat, utimes, writeFile } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { createCanvas } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { setUpTestFolder } from '../programs/programme.fixture'
import { getImageDimensions } from './media-facts'
import { getSmallPicture } from './small-pictures'

const { at } = setUpTestFolder()

async function photo(name: string, width: number, height: number): Promise<string> {
  await writeFile(at(name), await createCanvas(width, height).encode('jpeg', 80))
  return String(pathToFileURL(at(name)))
}

// The copy still covers 1280 by 720, so the larger of the two factors counts. For the panorama
// these are 0.16 and 0.72, and 0.72 gives 5760 by 720.
test.each([
  ['a photo', 3000, 2000, { width: 1280, height: 853 }],
  ['a panorama', 8000, 1000, { width: 5760, height: 720 }],
])('%s is shown by a small copy, which is made once', async (name, width, height, expected) => {
  // The space and the percent sign are escaped in the URL, so the path must be decoded properly to
  // find the file.
  const address = await photo(`${name} 50%.jpg`, width, height)
  // Two calls at the same time must agree on one file.
  const [small, again] = await Promise.all([getSmallPicture(address), getSmallPicture(address)])
  expect(await getImageDimensions(small!)).toEqual(expected)
  const { mtimeMs } = await stat(small!)
  expect([again, await getSmallPicture(address)]).toEqual([small, small])
  expect((await stat(small!)).mtimeMs).toBe(mtimeMs)
  // A new modification time on the original must lead to a different copy.
  await utimes(at(`${name} 50%.jpg`), 1, 1)
  expect(await getSmallPicture(address)).not.toBe(small)
})

test('a picture of a screen’s size needs none, and one that claims to be larger than any is left alone', async () => {
  expect(await getSmallPicture(await photo('page.jpg', 1920, 1080))).toBeNull()
  const claim = Buffer.from('89504e470d0a1a0a0000000d49484452000186a0000186a00806000000', 'hex')
  // Just a header and padding: the null has to follow from the claimed size, as there is no
  // picture to decode.
  await writeFile(at('claim.png'), Buffer.concat([claim, Buffer.alloc(200)]))
  expect(await getImageDimensions(at('claim.png'))).toEqual({ width: 100_000, height: 100_000 })
  expect(await getSmallPicture(String(pathToFileURL(at('claim.png'))))).toBeNull()
})

test('half a picture costs nobody more than its small copy', async () => {
  const half = Buffer.from('89504e470d0a1a0a0000000d4948445200000fa000000fa00100000000', 'hex')
  await writeFile(at('half.png'), Buffer.concat([half, Buffer.alloc(200)]))
  await expect(getSmallPicture(String(pathToFileURL(at('half.png'))))).rejects.toThrow()
  // The failure before must not keep the next picture from getting its copy.
  expect(await getSmallPicture(await photo('whole.jpg', 3000, 2000))).toMatch(/webp$/)
})
