// Published pictures for the church's year. As with the shipped ones, the words have the quiet upper part.
import type { SKRSContext2D } from '@napi-rs/canvas'
import { Picture, softField } from './canvas'
import { type Colour, clamp, glow, gradient, hex, mix, smooth } from './colour'
import { createNoise, dice } from './noise'
import { ASPECT, below, halo, line, mask, mountainLine, type Point } from './shapes'

/** Palm Sunday: branches that lean in from both sides. */
export function palmBranches(picture: Picture) {
  const air = gradient([
    [0, '#0a0f0c'],
    [0.4, '#15201a'],
    [0.68, '#33341f'],
    [0.86, '#7a5c2c'],
    [1, '#c08a3e'],
  ])
  const { fractal } = createNoise(301)
  picture.fill((x, y) => {
    const colour = air(y * 0.97 + 0.02 * fractal(x * 1.1, y * 5, 4))
    return glow(colour, [255, 196, 110], 0.42 * halo(x, y, 0.89, 1.02, 0.62, 0.2))
  })
  // One stream of rolls feeds the branches in turn. Adding, removing or reordering a branch, or
  // changing how often drawPalm rolls, alters the ones drawn after it.
  const roll = dice(302)
  const branches: Branch[] = [
    { from: [-0.06, 1.06], to: [0.5, 0.66], bend: [0.1, 0.66], size: 0.2 },
    { from: [1.84, 1.08], to: [1.3, 0.64], bend: [1.7, 0.64], size: 0.21 },
    { from: [-0.1, 0.9], to: [0.3, 0.42], bend: [0.02, 0.48], size: 0.16 },
    { from: [1.88, 0.92], to: [1.5, 0.4], bend: [1.78, 0.46], size: 0.17 },
    { from: [0.06, 1.16], to: [0.74, 0.88], bend: [0.34, 0.84], size: 0.18 },
    { from: [1.72, 1.17], to: [1.04, 0.9], bend: [1.42, 0.85], size: 0.18 },
  ]
  branches.forEach((branch, i) => {
    // Runs from 0 for the first branch to 1 for the last. Later branches are darker and cover the
    // earlier ones, so the list is ordered from back to front. It needs at least two entries, as
    // one alone would divide 0 by 0.
    const near = i / (branches.length - 1)
    const shape = mask(picture, (pen) => drawPalm(pen, branch, roll))
    const leaf = mix([26, 38, 22], [8, 12, 9], near)
    picture.cover(shape, (x, y) => glow(leaf, [255, 190, 96], 0.3 * halo(x, y, 0.89, 1.0, 0.5, 0.16)))
  })
}

/**
 * A branch is a quadratic curve from `from` to `to`, pulled towards `bend`. The points may lie
 * outside the picture, as the starting points here do; `size` scales the length of the leaves.
 */
interface Branch {
  readonly from: Point
  readonly to: Point
  readonly bend: Point
  readonly size: number
}

function drawPalm(pen: SKRSContext2D, { from, to, bend, size }: Branch, roll: () => number) {
  // The point at share t of the stem, with the same weights that quadraticCurveTo uses, so the
  // leaves sit exactly on the drawn line. At t 0.5 the weights are 0.25, 0.5 and 0.25.
  const at = (t: number) => {
    const [a, b, c] = [(1 - t) ** 2, 2 * t * (1 - t), t * t]
    return [a * from[0] + b * bend[0] + c * to[0], a * from[1] + b * bend[1] + c * to[1]]
  }
  pen.lineWidth = 0.006
  pen.beginPath()
  pen.moveTo(...from)
  pen.quadraticCurveTo(...bend, ...to)
  pen.stroke()
  for (let step = 0; step < 62; step++) {
    // Leaves begin a tenth of the way along, so the foot of the stem stays bare, and the last pair
    // stands at the very tip.
    const t = 0.1 + 0.9 * (step / 61)
    const [x, y] = at(t)
    // The direction comes from a point slightly ahead and one slightly behind. At the tip the one
    // ahead is held at t 1; the one behind still differs, so atan2 gets a real direction.
    const [nx, ny] = at(Math.min(1, t + 0.01))
    const [px, py] = at(t - 0.01)
    const along = Math.atan2(ny - py, nx - px)
    // The sine makes the leaves longest a little before the middle: about 0.64 of `size` at t 0.1,
    // the full size at t 0.45 and 0.19 at the tip, before the random 12 percent either way.
    const length = size * Math.sin(Math.PI * (0.14 + 0.8 * t)) * (0.88 + 0.24 * roll())
    for (const side of [-1, 1]) {
      // Leaves stand at about 0.9 radians from the stem near its foot and close to 0.45 at the
      // tip, plus up to 0.1 by chance. The tip point is then lowered by 0.16 of the length, so
      // they droop.
      const angle = along + side * (0.95 - 0.5 * t + 0.1 * roll())
      const tip: Point = [x + length * Math.cos(angle), y + length * Math.sin(angle) + 0.16 * length]
      // Two curves run out to the tip and back with their control points on opposite sides. A
      // curve reaches half as far as its control point, so the leaf is about 0.0052 wide.
      const across = [-Math.sin(angle) * 0.0052, Math.cos(angle) * 0.0052]
      const middle = [x + 0.45 * length * Math.cos(angle), y + 0.45 * length * Math.sin(angle)]
      pen.beginPath()
      pen.moveTo(x, y)
      pen.quadraticCurveTo(middle[0] + across[0], middle[1] + across[1], ...tip)
      pen.quadraticCurveTo(middle[0] - across[0], middle[1] - across[1], x, y)
      pen.fill()
    }
  }
}

/** Good Friday: three crosses on a hill, under a heavy sky. */
export function threeCrosses(picture: Picture) {
  const sky = gradient([
    [0, '#08080f'],
    [0.35, '#14121d'],
    [0.62, '#2a1a26'],
    [0.8, '#57262a'],
    [0.92, '#94442f'],
    [1, '#c96f3c'],
  ])
  const { fractal } = createNoise(311)
  // The crest stands at 0.835 under the middle cross and sinks back towards 0.985 at the sides.
  // `line` remembers the height for each x, so the rows of a column don't ask the noise again.
  const hill = line((x) => 0.985 - 0.15 * Math.exp(-(((x - 1.3) / 0.42) ** 2)) + 0.006 * fractal(x * 7, 3, 4))
  const plain = mountainLine(313, { base: 0.93, rise: 0.03, scale: 0.9 })
  picture.fill((x, y) => {
    const cloud = fractal(x * 1.3, y * 5.2, 6, 0.55)
    let colour = sky(clamp((y / 0.9) * (1 + 0.05 * cloud) + 0.05 * cloud * smooth(0.2, 0.7, y)))
    colour = glow(colour, [255, 130, 70], 0.3 * halo(x, y, 1.3, 0.9, 0.4, 0.08))
    colour = mix(colour, [38, 20, 26], below(y, plain(x)))
    return mix(colour, [7, 6, 10], below(y, hill(x)))
  })
  const crosses = mask(picture, (pen) => {
    for (const [x, size, lean] of [
      [1.3, 0.17, 0],
      [1.155, 0.125, -0.03],
      [1.445, 0.125, 0.035],
    ]) {
      // The crosses are placed from the foot: the origin moves there, the turn leans the cross
      // about it, and negative y goes up. Without save and restore, each cross would inherit the
      // shift and lean of the one before.
      pen.save()
      // The foot is sunk 0.01 below the crest, so no gap shows under a leaning cross. Crosses and
      // hill share one colour; change it in both places or the buried feet become visible.
      pen.translate(x, hill(x) + 0.01)
      pen.rotate(lean)
      pen.fillRect(-size * 0.032, -size, size * 0.064, size)
      pen.fillRect(-size * 0.29, -size * 0.76, size * 0.58, size * 0.062)
      pen.restore()
    }
  })
  picture.cover(crosses, () => [7, 6, 10])
}

/** Easter: the stone is rolled away, and the sun comes up. */
export function emptyTomb(picture: Picture) {
  const sky = gradient([
    [0, '#0b1730'],
    [0.35, '#1a2a4e'],
    [0.6, '#3b3c62'],
    [0.78, '#7d5a6c'],
    [0.9, '#cf8a66'],
    [1, '#f3c283'],
  ])
  const { fractal } = createNoise(321)
  const sun: Point = [0.5, 0.885]
  const far = mountainLine(322, { base: 0.9, rise: 0.045, scale: 1.1 })
  // The hill rises to the right, from 1.02 to 0.75. At the left its crest lies about at or below
  // the bottom edge, which leaves that side to the sun and the distant mountains.
  const hill = line((x) => 1.02 - 0.27 * smooth(0.78, 1.62, x) + 0.012 * fractal(x * 5, 2, 5))
  // Centre and radius of the opening. The glow on the ground, the arch and the stone are all
  // placed from these, so moving them moves the whole tomb, though not the hill behind it.
  const [cx, cy, r] = [1.42, 0.925, 0.05]
  picture.fill((x, y) => {
    let colour = sky((y + 0.014 * fractal(x, y * 8, 4)) / 0.9)
    const rays = 0.5 + 0.5 * fractal(Math.atan2(sun[1] - y, x - sun[0]) * 5, 3, 3)
    colour = glow(colour, [255, 200, 130], 0.5 * halo(x, y, ...sun, 0.36, 0.13) * (0.7 + 0.6 * rays))
    colour = glow(colour, [255, 236, 200], 0.7 * halo(x, y, ...sun, 0.075, 0.05))
    colour = mix(
      colour,
      glow([62, 46, 66], [255, 170, 110], 0.3 * halo(x, y, ...sun, 0.4, 0.1)),
      below(y, far(x)),
    )
    const slope = below(y, hill(x))
    // Above the crest there is nothing to blend. Leaving here saves the rock noise, and it keeps
    // `rim` from growing without bound, since its exponent turns positive above the hill.
    if (slope === 0) return colour
    const rock = fractal(x * 9, y * 14, 5, 0.6)
    const rim = Math.exp(-(y - hill(x)) / 0.02)
    const ground = glow(
      mix([14, 14, 24], [30, 26, 38], clamp(0.4 + 0.9 * rock)),
      [255, 178, 120],
      clamp(0.3 * rim * (0.5 + rock) * smooth(1.7, 0.9, x)) +
        0.34 * Math.exp(-Math.hypot(x - cx, y - cy - 0.04) / 0.07),
    )
    return mix(colour, ground, slope)
  })
  // The arc from pi to 0 runs over the top, and two lines carry it 0.062 down and across, giving
  // an arch with a flat floor.
  const opening = mask(picture, (pen) => {
    pen.beginPath()
    pen.arc(cx, cy, r, Math.PI, 0)
    pen.lineTo(cx + r, cy + 0.062)
    pen.lineTo(cx - r, cy + 0.062)
    pen.fill()
  })
  picture.cover(opening, (x, y) =>
    mix([176, 110, 66], [255, 232, 186], clamp(1.15 - Math.hypot(x - cx, y - cy - 0.03) / 0.075)),
  )
  // An angle of 7 is more than a full turn, so the circle closes. Its left edge lies 0.042 right
  // of the opening's centre and the opening reaches to 0.05; painted later, the stone overlaps the
  // doorway slightly.
  const stone = mask(picture, (pen) => {
    pen.beginPath()
    pen.arc(cx + 0.1, cy + 0.006, 0.058, 0, 7)
    pen.fill()
  })
  picture.cover(stone, (x, y) => {
    const rock = fractal(x * 30, y * 30, 3)
    const edge = smooth(0.046, 0.058, Math.hypot(x - cx - 0.1, y - cy - 0.006))
    // The edges are given from right to left, so this grows towards the sun's side of the stone.
    // Together with `edge` it puts most of the light on the left rim.
    const lit = smooth(cx + 0.11, cx + 0.04, x)
    return glow(
      mix([34, 28, 32], [46, 38, 40], clamp(0.5 + rock)),
      [255, 190, 120],
      0.5 * lit * (0.08 + 0.92 * edge),
    )
  })
}

/** Where the flames of the Advent candles stand, for the moving picture too. */
export const adventFlames = [0.62, 0.8, 0.98, 1.16].map((x, i) => ({ x, y: [0.835, 0.815, 0.82, 0.84][i] }))

/**
 * Paints the room, then wax, twigs and flames. With `isLit` false the flames are left out, which
 * lets candleFlames add moving ones to a copy. The faint warm glow in the air is there in either
 * case.
 */
export function adventCandles(picture: Picture, { isLit = true } = {}) {
  const { fractal } = createNoise(331)
  const air = gradient([
    [0, '#08070c'],
    [0.45, '#110d16'],
    [0.75, '#23141f'],
    [1, '#3d1d22'],
  ])
  picture.fill((x, y) =>
    glow(
      air(y + 0.03 * fractal(x * 1.3, y * 2, 4)),
      [255, 150, 80],
      0.22 * halo(x, y, 0.89, 0.98, 0.62, 0.16),
    ),
  )
  // The twigs are drawn into a mask here but laid on after the candles, so they hide the foot of
  // the wax.
  const roll = dice(332)
  // Fir twigs around the foot of the candles.
  const twigs = mask(picture, (pen) => {
    for (let i = 0; i < 150; i++) {
      const x = 0.36 + roll() * 1.06
      // The cosine heaps the twigs up in the middle: their base height is about 0.95 there and
      // 0.975 at the ends, with y growing downwards.
      const y = 0.985 + 0.06 * roll() - 0.035 * Math.cos((x - 0.89) * 2.4)
      // Twigs spread up to 1.3 radians around the horizontal; those left of the middle get a half
      // turn, so both halves point outwards.
      const angle = (roll() - 0.5) * 2.6 + (x < 0.89 ? Math.PI : 0)
      const length = 0.05 + 0.06 * roll()
      pen.lineWidth = 0.0016
      for (let step = 0; step < 22; step++) {
        const t = step / 21
        const [px, py] = [x + length * t * Math.cos(angle), y + length * t * Math.sin(angle) * 0.5]
        for (const side of [-1, 1]) {
          const needle = angle + side * 0.75
          pen.beginPath()
          pen.moveTo(px, py)
          pen.lineTo(px + 0.017 * Math.cos(needle), py + 0.012 * Math.sin(needle))
          pen.stroke()
        }
      }
    }
  })
  adventFlames.forEach(({ x, y }, i) => {
    const wax = mask(picture, (pen) => {
      pen.beginPath()
      // The wax starts 0.002 below the foot of the flame and is long enough to run past the bottom
      // edge for all four heights.
      pen.roundRect(x - 0.027, y + 0.028, 0.054, 0.25, 0.006)
      pen.fill()
    })
    // Three violet ones, and a rose one for the third Sunday.
    const tone: Colour = i === 2 ? [150, 82, 98] : [84, 56, 108]
    picture.cover(wax, (px, py) => {
      // Shades the flat shape like a cylinder: 1 on the candle's axis and 0.19 at its edges, where
      // 0.027 / 0.03 squared is 0.81.
      const round = 1 - ((px - x) / 0.03) ** 2
      const depth = Math.exp(-(py - y - 0.028) / 0.07)
      return glow(mix([16, 11, 18], tone, 0.3 + 0.42 * round), [255, 176, 100], clamp(0.62 * depth * round))
    })
  })
  picture.cover(twigs, (x, y) => glow([9, 20, 15], [190, 170, 90], 0.16 * halo(x, y, 0.89, 0.95, 0.4, 0.06)))
  if (isLit) for (const flame of adventFlames) addFlame(picture, flame, 1, 0)
}

/**
 * The point an object is placed by. For a flame it lies inside the body, whose foot is 0.026
 * lower.
 */
interface Place {
  readonly x: number
  readonly y: number
}

/** A candle's flame with its glow; `lean` moves its tip sideways. */
export function addFlame(picture: Picture, { x, y }: Place, strength: number, lean: number) {
  // The glow goes on before the body, which is then laid over it, so the flame keeps its own
  // colours in the middle.
  picture.addLight(x, y, 0.2, [255, 150, 70], (d) => 0.24 * strength * (1 - d) ** 3)
  picture.addLight(x, y, 0.06, [255, 170, 90], (d) => 0.5 * strength * (1 - d) ** 2)
  const flame = mask(picture, (pen) => {
    const height = 0.046 * (0.82 + 0.18 * strength)
    // The foot is fixed and the strength moves the tip: at strength 1 the flame is 0.046 high and
    // ends 0.02 above y. Both curves meet at the leaning tip, while the foot stays on the candle.
    const top = y + 0.026 - height
    pen.beginPath()
    pen.moveTo(x + lean, top)
    pen.bezierCurveTo(x + 0.013, y + 0.002, x + 0.0115, y + 0.024, x, y + 0.026)
    pen.bezierCurveTo(x - 0.0115, y + 0.024, x - 0.013, y + 0.002, x + lean, top)
    pen.fill()
  })
  picture.cover(flame, (px, py) =>
    mix([255, 174, 74], [255, 244, 208], clamp(1.1 - Math.hypot((px - x) / 0.009, (py - y - 0.008) / 0.022))),
  )
}

/** Christmas and Epiphany: the star over the town. */
export const bethlehem = { star: { x: 1.3, y: 0.69 } }

/**
 * The land and town are painted first, then the windows, the small stars and the great star. One
 * stream of rolls shapes both houses and windows, so a change to the houses also changes which
 * windows are lit.
 */
export function starOverBethlehem(picture: Picture, { isShining = true } = {}) {
  const sky = gradient([
    [0, '#030716'],
    [0.4, '#081430'],
    [0.72, '#102a4c'],
    [0.9, '#27496a'],
    [1, '#54708a'],
  ])
  const { fractal } = createNoise(341)
  const hills = mountainLine(343, { base: 0.93, rise: 0.045, scale: 0.8 })
  picture.fill((x, y) => {
    const colour = sky(y / 0.95 + 0.012 * fractal(x, y * 5, 4))
    return mix(colour, [22, 40, 60], below(y, hills(x), 0.002))
  })
  const roll = dice(344)
  const ground = (x: number) => 0.965 + 0.012 * Math.sin(x * 3.1) + 0.006 * fractal(x * 4, 1, 3)
  const houses: { x: number; width: number; top: number; dome: boolean }[] = []
  // The step rolls again after each place, also when the `continue` below skips a house. Places
  // are 0.028 to 0.058 apart while houses are 0.034 to 0.064 wide, so neighbours can overlap.
  for (let x = 0.72; x < 1.8; x += 0.028 + 0.03 * roll()) {
    const crowd = Math.exp(-(((x - 1.28) / 0.28) ** 2))
    // Near the middle the bound exceeds 1 and a house is always built. At x 0.72 `crowd` is about
    // 0.02, so roughly a quarter of the places are used.
    if (roll() > 0.25 + 0.8 * crowd) continue
    const width = 0.034 + 0.03 * roll()
    houses.push({ x, width, top: ground(x) - 0.016 - 0.052 * crowd * (0.5 + roll()), dome: roll() < 0.28 })
  }
  const town = mask(picture, (pen) => {
    pen.beginPath()
    // The outline starts and ends outside the picture, so its closing edges stay out of sight.
    // Houses reach 0.2 down from their tops and merge with the ground in the same mask.
    pen.moveTo(-0.1, 1.1)
    for (let x = -0.1; x < 1.9; x += 0.01) pen.lineTo(x, ground(x))
    pen.lineTo(1.9, 1.1)
    pen.fill()
    for (const { x, width, top, dome } of houses) {
      pen.fillRect(x, top, width, 0.2)
      if (!dome) continue
      pen.beginPath()
      pen.arc(x + width / 2, top, width * 0.36, Math.PI, 0)
      pen.fill()
    }
  })
  picture.cover(town, (_x, y) => mix([13, 24, 40], [6, 11, 20], smooth(0.9, 0.99, y)))
  for (const { x, width, top } of houses) {
    // About two in five houses stay dark. The others get one window, made of a wide weak glow and
    // a small bright core.
    if (roll() < 0.4) continue
    const window = { x: x + width * (0.25 + 0.5 * roll()), y: top + 0.014 + 0.012 * roll() }
    picture.addLight(window.x, window.y, 0.012, [255, 178, 92], (d) => 0.34 * (1 - d) ** 2)
    picture.addLight(window.x, window.y, 0.0034, [255, 205, 130], (d) => 0.95 * (1 - d ** 4))
  }
  scatterStars(picture, 345, 420)
  if (isShining) addStar(picture, bethlehem.star, 1)
}

/** Fewer and fainter ones behind the words; `twinkle` gives each star's strength of the moment. */
function scatterStars(
  picture: Picture,
  seed: number,
  count: number,
  twinkle: (star: number) => number = () => 1,
) {
  const roll = dice(seed)
  for (let i = 0; i < count; i++) {
    // The eighth power makes large stars rare: a roll of 0.5 gives 0.004 and it takes about 0.92
    // to reach half size. The four rolls are taken in this order for each star, so reordering them
    // changes the sky.
    const [x, y, size, warm] = [roll() * ASPECT, roll() * 0.86, roll() ** 8, roll()]
    const quiet = 1 - 0.7 * halo(x, y, 0.86, 0.42, 0.62, 0.34)
    // The strength falls to nothing between 0.7 and 0.88 of the height, so the stars thin out
    // towards the land although they are added after it in starOverBethlehem.
    const strength = (0.2 + 0.8 * size) * quiet * (1 - smooth(0.7, 0.88, y)) * twinkle(i)
    const tint: Colour = warm < 0.3 ? [255, 226, 200] : [205, 220, 255]
    picture.addLight(x, y, 0.0017 + 0.0023 * size, tint, (d) => strength * (1 - d * d))
  }
}

/**
 * `strength` drives the two halos and the beams. The small core ignores it, so a pulsing star
 * keeps a steady centre.
 */
export function addStar(picture: Picture, { x, y }: Place, strength: number) {
  picture.addLight(x, y, 0.26, [130, 170, 230], (d) => 0.3 * strength * (1 - d) ** 3)
  picture.addLight(x, y, 0.05, [255, 238, 205], (d) => 0.7 * strength * (1 - d) ** 3)
  picture.addLight(x, y, 0.0075, [255, 250, 235], (d) => 1 - d ** 3)
  // The long beam points at the town.
  for (const [dx, dy, length, width] of [
    [0, 1, 0.27, 0.0026],
    [0, -1, 0.1, 0.0022],
    [1, 0, 0.085, 0.002],
    [-1, 0, 0.085, 0.002],
    [0.7, 0.7, 0.035, 0.0016],
    [-0.7, 0.7, 0.035, 0.0016],
    [0.7, -0.7, 0.035, 0.0016],
    [-0.7, -0.7, 0.035, 0.0016],
  ]) {
    // A beam is a row of round lights no further apart than `width`, so they run together into a
    // line. The long one takes 0.27 / 0.0026, rounded up to 104. The lights shrink from 2.3 widths
    // to about one and fade on the way out.
    const steps = Math.ceil(length / width)
    for (let i = 0; i < steps; i++) {
      const t = i / steps
      const fade = 0.6 * strength * (1 - t) ** 1.7
      picture.addLight(
        x + dx * length * t,
        y + dy * length * t,
        width * (2.3 - 1.3 * t),
        [255, 240, 212],
        (d) => fade * (1 - d) * 0.62,
      )
    }
  }
}

/** Winter: snow on the hills, and firs. */
export function snowyNight(picture: Picture) {
  const sky = gradient([
    [0, '#050a18'],
    [0.4, '#0c1a35'],
    [0.75, '#1c3453'],
    [1, '#3e5a78'],
  ])
  const { fractal } = createNoise(351)
  // Four hills from back to front, each about 0.066 lower than the last and lighter in its snow.
  // The crests are asked again for trees, feet and snow, and `line` gives the same height to the
  // same x.
  const hills = [0, 1, 2, 3].map((i) => ({
    crest: line(
      (x) =>
        0.79 + 0.066 * i - 0.035 * Math.sin(x * (2.1 + i * 0.7) + i * 2.3) + 0.008 * fractal(x * 3, i, 3),
    ),
    lit: mix([70, 98, 130], [128, 152, 180], i / 3),
    shade: mix([40, 62, 92], [46, 68, 98], i / 3),
  }))
  const roll = dice(352)
  // The woods are drawn for all hills before any is painted, which fixes the order of the rolls.
  // The nearest hill has a count of 0 and so an empty mask.
  const woods = hills.map(({ crest }, i) =>
    mask(picture, (pen) => {
      const count = [80, 46, 22, 0][i]
      for (let tree = 0; tree < count; tree++) {
        const x = roll() * 1.9 - 0.05
        // Leaves clearings where the noise is low. A skipped tree has used one roll, for its
        // place, and not the further ones for height and tiers.
        if (fractal(x * 2.2, i * 5, 2) < 0.02) continue
        drawFir(pen, x, crest(x) + 0.006, (0.026 + 0.026 * i) * (0.6 + 0.7 * roll()), roll)
      }
    }),
  )
  picture.fill((x, y) => sky(y / 0.82 + 0.012 * fractal(x, y * 4, 3)))
  scatterStars(picture, 353, 300)
  hills.forEach(({ crest, lit, shade }, i) => {
    // The trees go on before the snow of their own hill, which then buries their feet, set 0.006
    // below the crest. The next hill in turn covers the lower part of this one.
    picture.cover(woods[i], () => mix([26, 44, 66], [9, 18, 30], i / 2))
    const { width, height, values } = picture
    // Rows above 0.7 are left out, as the highest crest is near 0.755 before its small noise.
    // Crests raised above that line would be cut off flat.
    for (let row = Math.floor(height * 0.7), at = row * width * 3; row < height; row++) {
      for (let column = 0; column < width; column++, at += 3) {
        const [x, y] = [(column + 0.5) / height, (row + 0.5) / height]
        const share = below(y, crest(x))
        // `at` moves on in the head of the loop, so skipping a pixel here keeps it in step with
        // the column.
        if (share === 0) continue
        // Snow is lightest at the crest and turns to shade within about 0.09 below it, with the
        // noise shifting that border.
        const drift = clamp(0.75 - (y - crest(x)) / 0.09 + 0.5 * fractal(x * 3 + i, y * 11, 4))
        const snow = mix(shade, lit, drift)
        for (let c = 0; c < 3; c++) values[at + c] += (snow[c] - values[at + c]) * share
      }
    }
  })
}

/**
 * Seven triangles overlap from the tip downwards, their half width growing from 0.09 to 0.27 of
 * the height. The lowest ends 0.093 above the foot, within the trunk's 0.1, so no gap opens. Each
 * tree takes seven rolls.
 */
function drawFir(pen: SKRSContext2D, x: number, foot: number, height: number, roll: () => number) {
  const tiers = 7
  pen.fillRect(x - height * 0.025, foot - height * 0.1, height * 0.05, height * 0.1)
  for (let tier = 0; tier < tiers; tier++) {
    const top = foot - height * (1 - (tier / tiers) * 0.86)
    const width = height * (0.06 + 0.21 * ((tier + 1) / tiers)) * (0.9 + 0.2 * roll())
    pen.beginPath()
    pen.moveTo(x, top - height * 0.06)
    pen.lineTo(x + width, top + height * 0.17)
    pen.lineTo(x - width, top + height * 0.17)
    pen.fill()
  }
}

/** Harvest: ripe ears in the last light. */
export function wheatAtDusk(picture: Picture) {
  duskOverFields(picture)
  // The rows come from far to near, so nearer and darker ears cover the ones behind. Each row
  // needs a mask of its own because its colours differ.
  for (const row of wheatRows) {
    const ears = mask(picture, (pen) => {
      for (const stalk of row.stalks) drawEar(pen, stalk)
    })
    picture.cover(ears, (x, y) =>
      glow(
        mix(row.top, row.foot, smooth(0.74, 1, y)),
        [255, 186, 96],
        row.light * halo(x, y, 0.62, 0.84, 0.6, 0.1),
      ),
    )
  }
}

/**
 * The bright spot stands at x 0.62; the light on the ears in wheatAtDusk is centred on the same x,
 * so move them together.
 */
function duskOverFields(picture: Picture) {
  const sky = gradient([
    [0, '#0d0f1e'],
    [0.35, '#211a2e'],
    [0.62, '#452a33'],
    [0.8, '#8a4f37'],
    [0.93, '#cc8743'],
    [1, '#edb866'],
  ])
  const { fractal } = createNoise(361)
  picture.fill((x, y) => {
    const colour = sky((y + 0.016 * fractal(x * 1.1, y * 8, 4)) / 0.88)
    return glow(colour, [255, 214, 140], 0.5 * halo(x, y, 0.62, 0.86, 0.2, 0.09))
  })
}

/**
 * Ordered from far to near. The index also picks the count and light of the row in `wheatRows`, so
 * a further shade needs an entry in those lists too.
 */
const SHADES: readonly { top: Colour; foot: Colour }[] = [
  { top: [150, 92, 46], foot: [84, 50, 30] },
  { top: [92, 54, 30], foot: [44, 27, 20] },
  { top: [36, 22, 18], foot: [14, 10, 12] },
]

/**
 * Worked out once, when the module loads, with a seed for each row, so changing one row leaves the
 * others as they are. Stalks are spread by slots: stalk i falls somewhere in the i-th of `count`
 * equal parts, which avoids bare patches.
 */
const wheatRows = SHADES.map((shades, near) => {
  const roll = dice(362 + near)
  const count = [190, 120, 64][near]
  return {
    ...shades,
    light: [0.5, 0.4, 0.2][near],
    stalks: Array.from({ length: count }, (_, i) => ({
      x: ((i + roll()) / count) * 1.94 - 0.08,
      top: 0.85 - 0.025 * near + 0.055 * roll(),
      size: (0.05 + 0.028 * near) * (0.85 + 0.3 * roll()),
      lean: (roll() - 0.4) * 0.5,
    })),
  }
})

/**
 * `top` is a height in the picture, and the ear reaches about half its `size` below it. `lean`
 * serves both as a sideways shift, times 0.1, and as a turn in radians, times 0.9.
 */
interface Stalk {
  readonly x: number
  readonly top: number
  readonly size: number
  readonly lean: number
}

function drawEar(pen: SKRSContext2D, { x, top, size, lean: tilt }: Stalk) {
  const [tx, ty] = [x + tilt * 0.1, top]
  pen.lineWidth = size * 0.035
  pen.beginPath()
  pen.moveTo(x, 1.05)
  // The control point stands straight above the foot, so the stalk leaves the ground upright and
  // bends towards its ear. The foot at 1.05 is out of sight.
  pen.quadraticCurveTo(x, (top + 1.05) / 2, tx, ty + size * 0.5)
  pen.stroke()
  pen.save()
  // The origin moves to the end of the stalk and turns with it, so the grains below can be set
  // along a straight axis, with negative y towards the tip.
  pen.translate(tx, ty + size * 0.5)
  pen.rotate(tilt * 0.9)
  for (let grain = 0; grain < 9; grain++) {
    const y = -size * (0.04 + 0.1 * grain)
    for (const side of [-1, 1]) {
      pen.beginPath()
      pen.ellipse(side * size * 0.045, y, size * 0.034, size * 0.08, side * 0.36, 0, 7)
      pen.fill()
      pen.lineWidth = size * 0.012
      pen.beginPath()
      pen.moveTo(side * size * 0.08, y - size * 0.05)
      pen.lineTo(side * size * (0.16 + 0.01 * grain), y - size * 0.42)
      pen.stroke()
    }
  }
  pen.restore()
}

/** Coloured glass at both sides, darkest in the middle. `light` walks over it. */
export function stainedGlass(
  picture: Picture,
  { light = () => 1 }: { light?: (x: number, y: number) => number } = {},
) {
  // Colours each point by the pane it falls in and darkens it near a border. `side` is 0 in the
  // middle and 1 at the left and right edges, so the strength rises outwards, with some more light
  // along the bottom.
  const { cellAt, tones } = glassPanes()
  const { fractal } = createNoise(372)
  picture.fill((x, y) => {
    const { pane, lead } = cellAt(x, y)
    const side = Math.abs(x - ASPECT / 2) / (ASPECT / 2)
    const strength = 0.07 + 0.62 * smooth(0.42, 1.05, side) * (0.75 + 0.35 * y) + 0.32 * smooth(0.78, 1.05, y)
    const grain = 0.85 + 0.3 * fractal(x * 7, y * 7, 3)
    const colour = mix([6, 7, 12], tones[pane % tones.length], clamp(strength * grain * light(x, y)))
    // `lead` is 0 on a border between panes. Up to 0.0018 the point is pure dark lead, and from
    // 0.0073 on it is pure glass.
    return mix([5, 5, 8], colour, smooth(0.0, 0.0055, lead - 0.0018))
  })
}

/** Panes are the places nearest to scattered points, in rings around a rose. */
function spreadPanes() {
  const roll = dice(371)
  const points: [x: number, y: number, id: number][] = []
  // The rose's centre lies below the bottom edge, so the picture shows the upper parts of its
  // rings.
  const [cx, cy] = [ASPECT / 2, 1.12]
  for (let ring = 1; ring < 17; ring++) {
    const radius = ring * 0.088
    const count = 6 + ring * 5
    for (let i = 0; i < count; i++) {
      // Odd rings are turned by half a step, so panes sit like bricks, and chance moves a point by
      // at most 0.11 of a step.
      const angle = ((i + 0.5 * (ring % 2) + 0.22 * (roll() - 0.5)) / count) * 2 * Math.PI
      const [x, y] = [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)]
      // Points up to 0.2 outside the picture are kept, since panes at the edge take their borders
      // from them. The id is rolled for kept points alone, so a change to these bounds recolours
      // later panes.
      if (x > -0.2 && x < 2 && y > -0.2 && y < 1.2) points.push([x, y, Math.floor(roll() * 1000)])
    }
  }
  const tones = ['#1f4fa8', '#17357e', '#2a5fb8', '#8e2436', '#1d5c7c', '#24439a', '#b07a24', '#4a2f86'].map(
    hex,
  )
  const cellAt = (x: number, y: number) => {
    // The start value 9 is larger than any distance in the picture, so the first points looked at
    // replace it.
    let [first, second, pane] = [9, 9, 0]
    for (const [px, py, id] of points) {
      const distance = Math.hypot(x - px, y - py)
      // The right side is read before anything is assigned, so the old nearest distance becomes
      // the second nearest.
      if (distance < first) [first, second, pane] = [distance, first, id]
      else if (distance < second) second = distance
    }
    return { pane, lead: second - first }
  }
  return { cellAt, tones }
}

/**
 * Filled on the first call of glassPanes and then kept while the module lives, so the rings of
 * points are laid out once however many windows are painted.
 */
let panes: ReturnType<typeof spreadPanes> | undefined

/** The same for every frame of a film. */
function glassPanes() {
  panes ??= spreadPanes()
  return panes
}

/** Baptism: light on the floor of clear water. */
export function livingWater(picture: Picture) {
  // Copies the film's picture at time 0 into the given one. Both have the same width and height,
  // so the values line up one to one.
  picture.values.set(waterAt(picture.width, picture.height, 0).values)
}

const water = gradient([
  [0, '#03131b'],
  [0.35, '#062c39'],
  [0.6, '#0c4c5a'],
  [0.8, '#2f8288'],
  [1, '#a5dccd'],
])

/** The light comes back to where it was at each whole `time`. */
export function waterAt(width: number, height: number, time: number) {
  const light = softField(width, height, 3, (x, y) => {
    // Shrinks the net with distance: the factor is about 4.1 at the top and 1 at the bottom. The
    // two nets below use different scales and offsets, so their meshes don't coincide.
    const far = 1.3 / (y + 0.32)
    const net =
      0.6 * lightNet((x - 0.89) * far * 4.4, far * 7.5, time) +
      0.4 * lightNet((x - 0.8) * far * 7.1, far * 12 + 5, time)
    return 0.08 + 0.26 * smooth(0.1, 1.1, y) + 0.62 * net * smooth(0.52, 1.06, y)
  })
  return new Picture(width, height).fill((_x, _y, column, row) => water(clamp(light(column, row))))
}

/**
 * One set of rolls for the whole module: two for where a point rests and one for where its swing
 * begins. lightNet reuses them for its endless grid of cells.
 */
const knots = (() => {
  const roll = dice(381)
  return Array.from({ length: 256 }, () => [roll(), roll(), roll()])
})()

/** Bright where two neighbouring waves meet: between the points that each of them swings around. */
function lightNet(x: number, y: number, time: number) {
  const [column, row] = [Math.floor(x), Math.floor(y)]
  let [first, second] = [9, 9]
  // A point strays at most 0.18 + 0.3 = 0.48 from the middle of its cell, so it never leaves it,
  // and the cell at hand with its eight neighbours is searched.
  for (let i = column - 1; i <= column + 1; i++) {
    for (let j = row - 1; j <= row + 1; j++) {
      // Folds any cell, negative ones included, into the 256 entries. Cell (1, 2) gives 239; cell
      // (2, 2) gives 276, which becomes 20.
      const [kx, ky, phase] = knots[(i * 37 + j * 101) & 255]
      const angle = 2 * Math.PI * (time + phase)
      const distance = Math.hypot(
        x - i - 0.5 - 0.36 * (kx - 0.5) - 0.3 * Math.cos(angle),
        y - j - 0.5 - 0.36 * (ky - 0.5) - 0.3 * Math.sin(angle),
      )
      if (distance < first) [first, second] = [distance, first]
      else if (distance < second) second = distance
    }
  }
  // Is 1 where the two nearest points are equally far and falls quickly beside that line: a
  // difference of 0.2 leaves about 0.27.
  return Math.exp(-(second - first) * 6.5)
}

/** Lent: violet cloth in soft folds. */
export function violetCloth(picture: Picture) {
  picture.values.set(clothAt(picture.width, picture.height, 0, 0).values)
}

/**
 * `u` and `v` shift the noise that bends the folds, so a closed path through them gives a film
 * that ends where it began. `clothNoise` is a constant declared further down, so this can't be
 * called while the module is still loading above it.
 */
export function clothAt(width: number, height: number, u: number, v: number) {
  const { noise } = clothNoise
  const cloth = gradient([
    [0, '#0a0611'],
    [0.3, '#1d0f30'],
    [0.6, '#3c2160'],
    [0.85, '#684190'],
    [1, '#9a74b8'],
  ])
  const light = softField(width, height, 4, (x, y) => {
    const sway = 0.28 * noise(x * 0.9 + u, y * 0.5 + v) + 0.2 * (1 - y) * noise(x * 0.6 - v, 2)
    const fold = Math.sin((x + sway) * 9.5 + 1.4 * noise(x * 1.3, y * 0.3 + 4 + u))
    // Fine pleats, nearly three to a broad fold. They are multiplied by `shape` below, so they
    // show on the raised parts and vanish in the valleys.
    const fine = Math.sin((x + sway * 1.3) * 27 + 3 * noise(x * 2 + v, y * 0.4))
    const shape = 0.5 + 0.5 * fold
    return 0.08 + smooth(0.1, 1.12, y) ** 1.4 * (0.12 + 0.52 * shape ** 1.5 + 0.06 * fine * shape)
  })
  return new Picture(width, height).fill((_x, _y, column, row) => cloth(clamp(light(column, row))))
}

const clothNoise = createNoise(391)

/** After the rain: the sign of the covenant. */
export function rainbowOverHills(picture: Picture) {
  const sky = gradient([
    [0, '#0d131c'],
    [0.4, '#1a2632'],
    [0.7, '#2c3e49'],
    [0.9, '#56666a'],
    [1, '#8a8f84'],
  ])
  const bow = gradient([
    [0, '#5b3d86'],
    [0.2, '#3a5fa8'],
    [0.4, '#3f9a8a'],
    [0.58, '#7fae4c'],
    [0.76, '#d8a93f'],
    [1, '#c2503c'],
  ])
  const { fractal } = createNoise(401)
  // Listed from far to near. The loop in the fill blends them in this order over the sky and the
  // bow, so the rainbow passes behind the hills.
  const layers: { crest(x: number): number; tone: Colour }[] = [
    { crest: mountainLine(402, { base: 0.86, rise: 0.05, scale: 0.9 }), tone: [52, 68, 72] },
    { crest: mountainLine(403, { base: 0.92, rise: 0.06, scale: 1.2 }), tone: [28, 42, 42] },
    { crest: mountainLine(404, { base: 1.01, rise: 0.07, scale: 1.5 }), tone: [10, 18, 17] },
  ]
  picture.fill((x, y) => {
    const cloud = fractal(x * 1.2, y * 3.4, 6, 0.55)
    let colour = sky(clamp(y / 0.88 + 0.09 * cloud))
    // Position across the bow: 0 at the inner rim, 0.62 from the centre, and 1 at the outer rim,
    // 0.672 from it. A distance of 0.646 gives 0.5.
    const place = (Math.hypot(x - 1.62, (y - 1.12) * 1.05) - 0.62) / 0.052
    const inside = smooth(-0.25, 0.25, place) * smooth(1.25, 0.75, place)
    // It fades towards the words.
    const strength = 0.5 * inside * smooth(0.42, 0.8, y) * (0.8 + 0.5 * cloud)
    // The soft rims reach from -0.25 to 1.25, beyond the colours of the bow, so `place` is held to
    // 0 to 1 and the outermost colours run on while they fade.
    colour = glow(colour, bow(clamp(place)), clamp(strength))
    for (const { crest, tone } of layers) {
      const share = below(y, crest(x))
      if (share === 0) continue
      const ground = glow(
        tone,
        [200, 190, 130],
        0.16 * halo(x, y, 1.0, 0.9, 0.5, 0.07) * (1 + fractal(x * 6, y * 12, 3)),
      )
      colour = mix(colour, ground, share)
    }
    return colour
  })
}

/** For announcements and long readings: folded linen in lamplight. */
export function lamplitLinen(picture: Picture) {
  const { fractal, noise } = createNoise(411)
  const paper = gradient([
    [0, '#0f0b08'],
    [0.4, '#241a12'],
    [0.7, '#3d2c1d'],
    [1, '#6d4f31'],
  ])
  picture.fill((x, y) => {
    // Each noise is stretched along one direction, the first down and the second across, which
    // together look like woven threads.
    const fibre = 0.5 * fractal(x * 26, y * 3.2, 3) + 0.5 * fractal(x * 4, y * 30, 3)
    const stain = fractal(x * 1.5, y * 1.5, 5)
    // Two thin lines, one level at half the height and one upright at the middle, each bent by up
    // to a few thousandths through the noise. They are subtracted below, so the folds are darker
    // than the cloth.
    const crease =
      Math.exp(-(((y - 0.5 + 0.004 * noise(x * 6)) / 0.0022) ** 2)) +
      Math.exp(-(((x - 0.889 + 0.004 * noise(y * 6, 4)) / 0.0022) ** 2))
    const lamp = halo(x, y, 0.89, 1.14, 1.0, 0.52)
    return paper(clamp(0.24 + 0.72 * lamp + 0.2 * stain + 0.12 * fibre - 0.1 * crease))
  })
}
