import { type Colour, clamp } from './colour'
import { createNoise, dice } from './noise'

/** A picture in numbers finer than the 256 steps of a file: a dark sky has few of those, and each would show. */
export class Picture {
  readonly values: Float32Array

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.values = new Float32Array(width * height * 3)
  }

  /** Fills the picture; `paint` gets the place as shares of the height, so that circles stay round. */
  fill(paint: (x: number, y: number, column: number, row: number) => Colour): this {
    const { width, height, values } = this
    for (let row = 0, at = 0; row < height; row++) {
      for (let column = 0; column < width; column++, at += 3) {
        const colour = paint((column + 0.5) / height, (row + 0.5) / height, column, row)
        values[at] = colour[0]
        values[at + 1] = colour[1]
        values[at + 2] = colour[2]
      }
    }
    return this
  }

  /** Adds light within a circle; `shape` gives its strength from the middle (0) to the rim (1). */
  addLight(x: number, y: number, radius: number, light: Colour, shape: (distance: number) => number): void {
    const { width, height, values } = this
    const [cx, cy, r] = [x * height, y * height, radius * height]
    for (let row = Math.max(0, Math.floor(cy - r)); row < Math.min(height, cy + r); row++) {
      for (let column = Math.max(0, Math.floor(cx - r)); column < Math.min(width, cx + r); column++) {
        const distance = Math.hypot(column + 0.5 - cx, row + 0.5 - cy) / r
        if (distance >= 1) continue
        const strength = shape(distance)
        const at = (row * width + column) * 3
        for (let c = 0; c < 3; c++) values[at + c] += light[c] * strength * (1 - clamp(values[at + c] / 255))
      }
    }
  }

  /** Lays colours over what is here, as thickly as a mask says. */
  cover(mask: Float32Array, paint: (x: number, y: number) => Colour): this {
    const { width, height, values } = this
    for (let i = 0, at = 0; i < mask.length; i++, at += 3) {
      if (mask[i] === 0) continue
      const colour = paint(((i % width) + 0.5) / height, (Math.floor(i / width) + 0.5) / height)
      for (let c = 0; c < 3; c++) values[at + c] += (colour[c] - values[at + c]) * mask[i]
    }
    return this
  }

  copy(): Picture {
    const copy = new Picture(this.width, this.height)
    copy.values.set(this.values)
    return copy
  }

  /** Takes over whatever is brighter in another picture of the same size. */
  lighten({ values }: Picture): void {
    for (let i = 0; i < values.length; i++) this.values[i] = Math.max(this.values[i], values[i])
  }

  /** RGBA bytes. A little grain hides the steps between two of a file's shades. */
  toBytes(grain: number): Uint8ClampedArray {
    const { width, height, values } = this
    const bytes = new Uint8ClampedArray(width * height * 4).fill(255)
    const specks = scatterSpecks(width, height)
    for (let i = 0, at = 0; at < values.length; i += 4, at += 3) {
      for (let c = 0; c < 3; c++) bytes[i + c] = values[at + c] + specks[at + c] * grain
    }
    return bytes
  }
}

/** Draws one frame; time goes from 0 to 1 and comes round again. */
export type Animation = (time: number) => Picture

/** Soft things are reckoned on few points and drawn on many. */
export function softField(
  width: number,
  height: number,
  grain: number,
  value: (x: number, y: number) => number,
) {
  const columns = Math.ceil(width / grain) + 2
  const rows = Math.ceil(height / grain) + 2
  const points = new Float32Array(columns * rows)
  for (let row = 0, at = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++, at++) {
      points[at] = value((column * grain) / height, (row * grain) / height)
    }
  }
  return (column: number, row: number): number => {
    const [x, y] = [column / grain, row / grain]
    const [x0, y0] = [Math.floor(x), Math.floor(y)]
    const [fx, fy] = [x - x0, y - y0]
    const at = y0 * columns + x0
    const top = points[at] + fx * (points[at + 1] - points[at])
    const bottom = points[at + columns] + fx * (points[at + columns + 1] - points[at + columns])
    return top + fy * (bottom - top)
  }
}

const scattered = new Map<string, Float32Array>()

/**
 * The same for every picture of a size, so that it costs a video nothing after its first frame. Compression drops
 * what is small: the specks spread over four points, and the tints, which hide the steps in hue, over many more.
 */
function scatterSpecks(width: number, height: number): Float32Array {
  const key = `${width}x${height}`
  const known = scattered.get(key)
  if (known) return known
  const roll = dice(1)
  const single = Float32Array.from({ length: width * height }, () => roll() + roll() - 1)
  const tints = [1, 2].map((seed) => {
    const { noise } = createNoise(seed)
    return softField(width, height, 4, (x, y) => 1.3 * noise(x * 41 + y * 7, y * 41 - x * 7))
  })
  const specks = new Float32Array(width * height * 3)
  const at = (i: number) => single[i] ?? 0
  for (let row = 0, i = 0; row < height; row++) {
    for (let column = 0; column < width; column++, i++) {
      const speck = (at(i) + at(i - 1) + at(i - width) + at(i - width - 1)) / 2
      const [red, blue] = tints.map((tint) => tint(column, row))
      specks.set([speck + red, speck, speck + blue], i * 3)
    }
  }
  scattered.set(key, specks)
  return specks
}
