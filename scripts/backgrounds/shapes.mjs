// What the scenes are put together from. Places are given as shares of the picture's height.
import { createCanvas } from '@napi-rs/canvas'
import { smooth } from './colour.mjs'
import { createNoise } from './noise.mjs'

export const ASPECT = 16 / 9

/** One line across the picture, from left to right; asked once for each column. */
export const line = (height) => {
  const known = new Map()
  return (x) => {
    let y = known.get(x)
    if (y === undefined) {
      y = height(x)
      known.set(x, y)
    }
    return y
  }
}

/** How much of a pixel lies below a line: soft enough for a projector, sharp enough for an edge. */
export const below = (y, crest, softness = 0.0012) => smooth(crest - softness, crest + softness, y)

export const halo = (x, y, cx, cy, width, height = width) =>
  Math.exp(-(((x - cx) / width) ** 2) - ((y - cy) / height) ** 2)

/** Mountains: broad masses, and ridges where the noise folds. */
export function mountainLine(seed, { base, rise, scale, roughness = 0.5 }) {
  const { noise, fractal } = createNoise(seed)
  return line((x) => {
    const mass = noise(x * scale, seed) * 0.6
    const folds = 1 - Math.abs(fractal(x * scale * 1.7 + 3, seed * 2, 6, roughness)) * 2.2
    return base - rise * (0.45 + mass + 0.55 * folds)
  })
}

/** Shapes drawn with the pen of a canvas, as how much of each pixel they cover. */
export function mask({ width, height }, draw) {
  const canvas = createCanvas(width, height)
  const pen = canvas.getContext('2d')
  pen.scale(height, height)
  pen.fillStyle = pen.strokeStyle = '#fff'
  pen.lineCap = pen.lineJoin = 'round'
  draw(pen)
  const { data } = pen.getImageData(0, 0, width, height)
  return Float32Array.from({ length: width * height }, (_, i) => data[i * 4 + 3] / 255)
}
