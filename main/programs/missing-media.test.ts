/*
 * Checks that missing files are reported as plain paths, even where the programme holds file URLs:
 * 洗礼 1.jpg goes in percent-encoded and must come out readable.
 */
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { findMissingMedia } from './missing-media'
import { pictureStyle, programmeOf, setUpTestFolder } from './programme.fixture'

const { at, media } = setUpTestFolder()

test('what an opened programme misses is named as its files are', async () => {
  const there = await media('在这里.jpg')
  const pages = [there, at('洗礼 1.jpg')].map((path, index) => ({
    id: `${index}`,
    projectionType: 'image' as const,
    imagePath: String(pathToFileURL(path)),
  }))
  const sermon = {
    type: 'sermon',
    id: 's',
    title: 's',
    manuscript: '',
    projectionSlides: pages,
    currentProjectionIndex: 0,
    style: pictureStyle(at('100%.png')),
  } as const
  // Sorted, as the order of the answer doesn't matter here. The picture that exists must not
  // appear.
  expect((await findMissingMedia(programmeOf([sermon]))).toSorted()).toEqual([
    at('100%.png'),
    at('洗礼 1.jpg'),
  ])
})
