// What the scenes are put together from. Places are given as shares of the picture's height.
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas'
import { smooth } from './colour'
import { createNoise } from './noise'

/** Across and down, as shares of the picture's height. */
export type Point = readonly [x: number, y: number]

export const ASPECT = 16 / 9

/** One line across the picture, from left to right; asked once for each column. */
export const line = (height: (x: number) => number) => {
  const known = new Map<number, number>()
  return (x: number): number => {
    let y = known.get(x)
    if (y === undefined) {
      y = height(x)
      known.set(x, y)
    }
    return y
  }
}

/** How much of a pixel lies below a line: soft enough for a projector, sharp enough for an edge. */
export const below = (y: number, crest: number, softness = 0.0012) =>
  smooth(crest - softness, crest + softness, y)

export const halo = (x: number, y: number, cx: number, cy: number, width: number, height = width) =>
  Math.exp(-(((x - cx) / width) ** 2) - ((y - cy) / height) ** 2)

interface Mountains {
  readonly base: number
  readonly rise: number
  readonly scale: number
  readonly roughness?: number
}

/** Mountains: broad masses, and ridges where the noise folds. */
export function mountainLine(seed: number, { base, rise, scale, roughness = 0.5 }: Mountains) {
  const { noise, fractal } = createNoise(seed)
  return line((x) => {
    const mass = noise(x * scale, seed) * 0.6
    const folds = 1 - Math.abs(fractal(x * scale * 1.7 + 3, seed * 2, 6, roughness)) * 2.2
    return base - rise * (0.45 + mass + 0.55 * folds)
  })
}

/** Shapes drawn with the pen of a canvas, as how much of each pixel they cover. */
export function mask(
  { width, height }: { readonly width: number; readonly height: number },
  draw: (pen: SKRSContext2D) => void,
): Float32Array {
  const canvas = createCanvas(width, height)
  const pen = canvas.getContext('2d')
  pen.scale(height, height)
  pen.fillStyle = pen.strokeStyle = '#fff'
  pen.lineCap = pen.lineJoin = 'round'
  draw(pen)
  const { data } = pen.getImageData(0, 0, width, height)
  return Float32Array.from({ length: width * height }, (_, i) => data[i * 4 + 3] / 255)
}
