// Chance that comes out the same in every run, so that a picture can be drawn again.

/** Numbers of 0 to 1, a new one for each call. */
export function dice(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let t = Math.imul(state ^ (state >>> 15), 1 | state)
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
}

const SIZE = 256
const fade = (t: number) => t * t * t * (t * (t * 6 - 15) + 10)

/** Soft hills and valleys of about -1 to 1 over the plane; `repeat` makes it come round after that many units. */
export function createNoise(seed: number, repeat = SIZE) {
  const roll = dice(seed)
  const order = Array.from({ length: SIZE }, (_, i) => i)
  for (let i = SIZE - 1; i > 0; i--) {
    const j = Math.floor(roll() * (i + 1))
    ;[order[i], order[j]] = [order[j], order[i]]
  }
  const angles = Array.from({ length: SIZE }, () => roll() * 2 * Math.PI)
  const dx = Float64Array.from(angles, Math.cos)
  const dy = Float64Array.from(angles, Math.sin)
  const wrap = (n: number) => ((n % repeat) + repeat) % repeat

  const noise = (x: number, y = 0) => {
    const x0 = Math.floor(x)
    const y0 = Math.floor(y)
    const [fx, fy] = [x - x0, y - y0]
    const corner = (i: number, j: number) => {
      const which = order[(order[wrap(x0 + i) & 255] + y0 + j) & 255]
      return dx[which] * (fx - i) + dy[which] * (fy - j)
    }
    const [u, v] = [fade(fx), fade(fy)]
    const top = corner(0, 0) + u * (corner(1, 0) - corner(0, 0))
    const bottom = corner(0, 1) + u * (corner(1, 1) - corner(0, 1))
    return 1.5 * (top + v * (bottom - top))
  }

  /** The same with finer and finer detail on it. */
  const fractal = (x: number, y = 0, octaves = 5, gain = 0.5) => {
    let [sum, strength, scale, total] = [0, 1, 1, 0]
    for (let i = 0; i < octaves; i++) {
      sum += strength * noise(x * scale + i * 17.3, y * scale - i * 9.1)
      total += strength
      strength *= gain
      scale *= 2.03
    }
    return sum / total
  }
  return { noise, fractal }
}

/** A walk in a circle through the noise: it changes all the time and ends where it began. */
export const circle = (time: number, radius: number): [x: number, y: number] => [
  radius * Math.cos(2 * Math.PI * time),
  radius * Math.sin(2 * Math.PI * time),
]
