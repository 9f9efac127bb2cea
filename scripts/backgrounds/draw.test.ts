/*
 * Draws one catalogue picture anew, small and without grain, and compares it byte by byte with its
 * shipped file scaled to the same size, allowing a small mean difference.
 */
import { fileURLToPath } from 'node:url'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { expect, test } from 'vitest'
import { Picture } from './canvas'
import { images } from './catalogue'
import { toCanvas } from './draw'

const [WIDTH, HEIGHT] = [320, 180]

test('the drawing program still draws the pictures that ship', async () => {
  const { draw, file } = images.find((image) => image.file === 'dawn-ridges.jpg')!
  const picture = new Picture(WIDTH, HEIGHT)
  draw(picture)
  const drawn = toCanvas(picture, 0).getContext('2d').getImageData(0, 0, WIDTH, HEIGHT).data

  const shipped = createCanvas(WIDTH, HEIGHT).getContext('2d')
  const path = fileURLToPath(new URL(`../../resources/image/${file}`, import.meta.url))
  shipped.drawImage(await loadImage(path), 0, 0, WIDTH, HEIGHT)
  const { data } = shipped.getImageData(0, 0, WIDTH, HEIGHT)
  // The mean runs over all four channels, alpha too, so a steady shift of 4 in one colour counts
  // as 1.
  const difference = data.reduce((sum, value, index) => sum + Math.abs(value - drawn[index]), 0) / data.length
  expect(difference).toBeLessThan(2)
})
