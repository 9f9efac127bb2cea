/*
 * Puts real files in place of one another and checks when `findNewAddresses` gives a new address
 * and when it gives none. The versions seen are remembered by path between calls, so the steps of
 * the first test build on each other.
 */
import { rename, rm, utimes, writeFile } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { setUpTestFolder } from '../programs/programme.fixture'
import { findNewAddresses } from './file-versions'

const { at } = setUpTestFolder()

test('a file has another address as long as it isn’t the one that was first shown', async () => {
  const path = at('照片 1.jpg')
  const address = pathToFileURL(path).href
  const look = async () => (await findNewAddresses([address, 'file://nas/sheep.jpg']))[address]
  const put = async (content: string, changedAt: number) => {
    await writeFile(at('new'), content)
    await utimes(at('new'), changedAt, changedAt)
    await rename(at('new'), path)
  }
  await put('lamb', 1)
  expect([await look(), await look()]).toEqual([undefined, undefined])
  // As long as "lamb", so only the time tells them apart: `4-1000` becomes `4-2000`.
  await put('lion', 2)
  const lion = await look()
  expect(lion).toMatch(address)
  expect([await look(), new URL(lion).pathname]).toEqual([lion, new URL(address).pathname])
  // With its stick gone, what pages have read is better than nothing.
  await rm(path)
  expect(await look()).toBe(lion)
  // The time of "lion" again, but five bytes instead of four: here the size alone makes the
  // difference.
  await put('sheep', 2)
  expect([undefined, lion]).not.toContain(await look())
  await put('lamb', 1)
  expect(await look()).toBeUndefined()
})

test('a picture that was missing is asked for anew when it is there', async () => {
  const address = pathToFileURL(at('late.jpg')).href
  // This call matters for the next one: it notes an empty first version, from which any real one
  // differs.
  expect(await findNewAddresses([address])).toEqual({})
  await writeFile(at('late.jpg'), 'ewe')
  expect(await findNewAddresses([address])).toHaveProperty([address])
})
