import { clamp } from './colour.mjs'
import { dice } from './noise.mjs'

/** A picture in numbers finer than the 256 steps of a file: a dark sky has few of those, and each would show. */
export class Picture {
  constructor(width, height) {
    this.width = width
    this.height = height
    this.values = new Float32Array(width * height * 3)
  }

  /** Fills the picture; `paint` gets the place as shares of the height, so that circles stay round. */
  fill(paint) {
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
  addLight(x, y, radius, light, shape) {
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

  /** RGBA bytes. A little grain hides the steps between two of a file's shades. */
  toBytes(grain) {
    const { width, height, values } = this
    const bytes = new Uint8ClampedArray(width * height * 4).fill(255)
    const specks = scatterSpecks(width, height)
    for (let i = 0; i < specks.length; i++) {
      for (let c = 0; c < 3; c++) bytes[i * 4 + c] = values[i * 3 + c] + specks[i] * grain
    }
    return bytes
  }
}

const scattered = new Map()

/**
 * The same for every picture of a size, so that it costs a video nothing after its first frame. Each speck spreads
 * over four points: compression would drop smaller ones.
 */
function scatterSpecks(width, height) {
  const key = `${width}x${height}`
  if (!scattered.has(key)) {
    const roll = dice(1)
    const single = Float32Array.from({ length: width * height }, () => roll() + roll() - 1)
    const at = (i) => single[i] ?? 0
    scattered.set(
      key,
      single.map((speck, i) => (speck + at(i - 1) + at(i - width) + at(i - width - 1)) / 2),
    )
  }
  return scattered.get(key)
}
