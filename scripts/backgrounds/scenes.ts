// The shipped pictures. Each keeps the middle dark and quiet for the words and has its light below or beside them.
import type { Picture } from './canvas'
import { type Colour, clamp, glow, gradient, hex, mix, smooth } from './colour'
import { createNoise, dice } from './noise'
import { ASPECT, below, halo, line, mountainLine, type Point } from './shapes'

export function dawnRidges(picture: Picture) {
  const sky = gradient([
    [0, '#070d1f'],
    [0.25, '#0f1d3d'],
    [0.48, '#232a52'],
    [0.64, '#3a3159'],
    [0.74, '#68455f'],
    [0.81, '#a9674f'],
    [0.86, '#c98055'],
  ])
  const haze = createNoise(4).fractal
  // Ordered from far to near, since a later ridge is painted over the earlier ones. The last two
  // bases lie beneath the lower edge at 1, so just their tops show: with mass 0 and folds 1 the
  // nearest crest comes to 1.07 - 0.11 = 0.96.
  const layers = [
    { crest: mountainLine(11, { base: 0.83, rise: 0.05, scale: 1.1 }), top: '#7b5161', foot: '#94606a' },
    { crest: mountainLine(23, { base: 0.885, rise: 0.075, scale: 1.3 }), top: '#4f3b50', foot: '#74505e' },
    { crest: mountainLine(37, { base: 0.942, rise: 0.085, scale: 1.5 }), top: '#30293e', foot: '#513f50' },
    { crest: mountainLine(41, { base: 1.005, rise: 0.1, scale: 1.7 }), top: '#171a2b', foot: '#2c2938' },
    { crest: mountainLine(59, { base: 1.07, rise: 0.11, scale: 2.1 }), top: '#090d18', foot: '#0d1220' },
  ].map((layer) => ({ ...layer, top: hex(layer.top), foot: hex(layer.foot) }))
  const sun: Point = [1.29, 0.805]

  picture.fill((x, y) => {
    const drift = 0.012 * haze(x * 1.2, y * 7, 4)
    let colour = sky(y + drift)
    colour = glow(colour, [255, 150, 90], 0.42 * halo(x, y, ...sun, 0.34, 0.1))
    colour = glow(colour, [255, 205, 150], 0.5 * halo(x, y, ...sun, 0.1, 0.045))
    for (const { crest, top, foot } of layers) {
      const edge = crest(x)
      // The soft edge reaches 0.0012 above the crest, so this skips pixels the ridge can't touch
      // and spares their noise. A softness above 0.002 would need a larger margin here, or the
      // edge is cut.
      if (y < edge - 0.002) continue
      let ground = mix(top, foot, smooth(0, 0.085, y - edge + 0.012 * haze(x * 5, y * 9, 3)))
      ground = glow(ground, [255, 140, 90], 0.16 * halo(x, y, sun[0], 0.8, 0.38, 0.1))
      colour = mix(colour, ground, below(y, edge))
    }
    return colour
  })
}

export function stillWater(picture: Picture) {
  const shore = 0.735
  const sky = gradient([
    [0, '#040b12'],
    [0.3, '#0a1c28'],
    [0.6, '#142c38'],
    [0.8, '#263740'],
    [0.92, '#4c4544'],
    [1, '#8d6145'],
  ])
  const { fractal } = createNoise(8)
  const far = mountainLine(71, { base: shore + 0.004, rise: 0.052, scale: 1 })
  const near = mountainLine(83, { base: shore + 0.014, rise: 0.04, scale: 1.9 })
  /** A wooded spit of land that comes in from the right. */
  const spit = line((x) => {
    // Left of about 1.17 the reach is 0 and the crest lies at 0.738, under the shore at 0.735, so
    // no land shows; from there it climbs to the right, and trees raise it further.
    const reach = smooth(1.17, 1.82, x + 0.03 * fractal(x * 6, 2, 3))
    return shore + 0.003 - reach ** 0.7 * (0.034 + 0.014 * fractal(x * 9, 5, 4) + 0.005 * createTrees(x))
  })
  // Used for the land and again for its reflection, so whatever is added here shows up in the
  // water too. Both callers keep y above the shore.
  const above = (x: number, y: number) => {
    let colour = sky((y + 0.02 * fractal(x * 1.1, y * 9, 4)) / shore)
    colour = glow(colour, [255, 170, 110], 0.36 * halo(x, y, 0.6, shore, 0.4, 0.05))
    colour = mix(colour, [36, 50, 58], 0.92 * below(y, far(x), 0.002))
    colour = mix(colour, [15, 25, 32], 0.96 * below(y, near(x)))
    return mix(colour, [5, 10, 15], below(y, spit(x)))
  }
  picture.fill((x, y) => {
    if (y < shore) return above(x, y)
    const depth = (y - shore) / (1 - shore)
    // Ripples lie flatter towards the far shore, and the picture in the water grows longer towards us.
    const ripple = fractal(x * 2.2, 7 / (depth + 0.11), 4) * (0.004 + 0.05 * depth)
    // The water looks up at the mirrored place: at the bottom edge that is 0.735 - 0.265 * 1.15 =
    // 0.43 before the ripple. The clamp keeps a ripple close to the shore from landing beneath it.
    const mirrored = clamp(shore - (y - shore) * 1.15 + ripple, 0, shore - 0.0005)
    const water = mix(above(x + ripple * 0.3, mirrored), [3, 9, 14], 0.26 + 0.5 * depth ** 0.7)
    // With x held at 0 this halo is a thin pale line along the whole shore.
    return mix(water, [70, 80, 82], 0.16 * halo(0, y, 0, shore, 1, 0.0035))
  })
}

const treeNoise = createNoise(19).noise
/**
 * Both parts are absolute values, so trees can raise a crest but never lower it.
 */
const createTrees = (x: number) => Math.abs(treeNoise(x * 90)) + 0.6 * Math.abs(treeNoise(x * 210 + 5))

export function seaOfClouds(picture: Picture) {
  const horizon = 0.75
  const sky = gradient([
    [0, '#0a1026'],
    [0.35, '#17244a'],
    [0.66, '#24335f'],
    [0.88, '#454a76'],
    [0.96, '#96788c'],
    [1, '#d3a08e'],
  ])
  const { fractal } = createNoise(31)
  // Nine banks from far to near: their bases go down from 0.762 to 1.032, while the puffs grow
  // wider and the swell higher. The order matters, since a nearer bank is painted over those
  // behind it.
  const banks = Array.from({ length: 9 }, (_, i) => {
    const near = i / 8
    const puffs = createNoise(101 + i).fractal
    const scale = 5.2 - 3.4 * near
    const base = horizon + 0.012 + 0.27 * near ** 1.5
    // A crest stands highest, 0.9 of this above its base, where the noise crosses 0, and sinks to
    // the base where the noise is about 0.53 either way.
    const swell = 0.014 + 0.075 * near
    return {
      crest: line(
        (x) =>
          base - swell * (0.9 - 1.7 * Math.abs(puffs(x * scale, i * 3 + 0.4 + x * scale * 0.43, 5, 0.47))),
      ),
      depth: 0.03 + 0.12 * near,
      lit: mix([205, 156, 150], [92, 98, 140], near ** 0.7),
      shade: mix([128, 112, 140], [26, 33, 66], near ** 0.6),
      softness: 0.003 + 0.01 * near,
    }
  })
  const sun: Point = [0.52, horizon - 0.004]
  picture.fill((x, y) => {
    let colour = sky((y + 0.01 * fractal(x, y * 8, 4)) / horizon)
    colour = glow(colour, [255, 190, 140], 0.55 * halo(x, y, ...sun, 0.3, 0.048))
    colour = glow(colour, [255, 235, 200], 0.7 * halo(x, y, ...sun, 0.07, 0.026))
    for (const { crest, depth, lit, shade, softness } of banks) {
      const edge = crest(x)
      if (y < edge - softness) continue
      const folds = 0.35 * fractal(x * 6 + y * 5, y * 16 - x * 2.3, 4)
      let cloud = mix(lit, shade, smooth(-0.1, 1, (y - edge) / depth + folds))
      cloud = glow(cloud, [255, 180, 130], 0.3 * halo(x, y, sun[0], horizon + 0.03, 0.36, 0.08))
      colour = mix(colour, cloud, below(y, edge, softness))
    }
    return colour
  })
}

export function starryNight(picture: Picture) {
  const sky = gradient([
    [0, '#04081a'],
    [0.45, '#091533'],
    [0.75, '#12264d'],
    [0.92, '#27426a'],
    [1, '#3c5878'],
  ])
  const { fractal } = createNoise(53)
  const far = mountainLine(131, { base: 0.925, rise: 0.06, scale: 1.2 })
  const near = mountainLine(149, { base: 0.99, rise: 0.07, scale: 1.8 })
  /** The band of our galaxy, from the lower right up. */
  const band = (x: number, y: number) => {
    const along = x * 0.42 + y * 0.9
    // This is 0 along the middle of the band, which crosses the top edge at x = 1.64 and the
    // bottom edge at x = 1.12; light and dust are reckoned from it.
    const across = (x - 1.42) * 0.9 + (y - 0.42) * 0.47
    const width = 0.12 + 0.03 * fractal(along * 2, 2, 3)
    const cloud = 0.62 + 0.75 * fractal(x * 3.1 + 2, y * 3.1, 6, 0.55)
    const dust = smooth(0.05, 0.5, fractal(x * 4.2 + 7, y * 3.4, 5) + 0.42 - Math.abs(across) * 4)
    return clamp(Math.exp(-((across / width) ** 2)) * cloud * (1 - 0.5 * dust))
  }
  picture.fill((x, y) => {
    let colour = sky(y / 0.93 + 0.015 * fractal(x, y * 4, 3))
    const light = band(x, y)
    colour = glow(colour, [104, 118, 190], 0.46 * light)
    colour = glow(colour, [180, 150, 190], 0.16 * light ** 2.4)
    return colour
  })
  const roll = dice(7)
  for (let i = 0; i < 760; i++) {
    const [x, y] = [roll() * ASPECT, roll() * 0.9]
    // Which numbers come next depends on the band, because the roll below is taken just for stars
    // outside it: a change to the band or to this order moves the stars that follow.
    const isInBand = roll() < band(x, y) * 1.6
    // The ninth power keeps large stars rare: a roll of 0.5 gives 0.002, one of 0.9 gives 0.39.
    const size = roll() ** 9
    if (!isInBand && roll() < 0.35) continue
    // Behind the words the stars hold back.
    const quiet = 1 - 0.72 * halo(x, y, 0.86, 0.46, 0.62, 0.34)
    const strength = (0.2 + 0.8 * size) * quiet * (1 - smooth(0.72, 0.92, y) * 0.7)
    const tint: Colour = roll() < 0.3 ? [255, 226, 200] : [205, 220, 255]
    picture.addLight(x, y, 0.0016 + 0.0022 * size, tint, (d) => strength * (1 - d * d))
  }
  const { values, width, height } = picture
  // The mountains come after the stars, so that they hide those behind them, and are mixed over
  // the pixels already there. Starting at 0.8 leaves room: with mass 0.6 and folds 1 the far crest
  // rises to about 0.83.
  for (let row = Math.floor(height * 0.8), at = row * width * 3; row < height; row++) {
    for (let column = 0; column < width; column++, at += 3) {
      const [x, y] = [(column + 0.5) / height, (row + 0.5) / height]
      let colour: Colour = [values[at], values[at + 1], values[at + 2]]
      colour = mix(colour, mix([21, 36, 62], [30, 48, 76], smooth(0, 0.06, y - far(x))), below(y, far(x)))
      colour = mix(colour, [5, 9, 18], below(y, near(x) - 0.004 * createTrees(x)))
      values.set(colour, at)
    }
  }
}

export function quietDunes(picture: Picture) {
  const horizon = 0.755
  const sky = gradient([
    [0, '#0a0b1a'],
    [0.3, '#171530'],
    [0.6, '#2e2142'],
    [0.82, '#50304a'],
    [0.93, '#8a4b46'],
    [1, '#c4834f'],
  ])
  const { noise, fractal } = createNoise(67)
  const sun: Point = [0.36, horizon]
  // Each dune is a ridge: from its crest the lit side falls towards the sun, the other lies in its own shadow. The
  // edge between them runs down from the top in a curve.
  const dunes = [
    { peak: 1.02, top: 0.748, foot: 0.785, reach: 0.75, bend: 0.1 },
    { peak: 0.28, top: 0.772, foot: 0.815, reach: 0.62, bend: -0.12 },
    { peak: 1.5, top: 0.778, foot: 0.88, reach: 0.78, bend: 0.2 },
    { peak: 0.52, top: 0.85, foot: 0.95, reach: 0.85, bend: -0.24 },
    { peak: 1.28, top: 0.905, foot: 1.05, reach: 1.15, bend: 0.42 },
  ].map(({ peak, top, foot, reach, bend }, i, all) => {
    // 0 for the farthest dune and 1 for the nearest; with a single dune this would divide 0 by 0.
    const near = i / (all.length - 1)
    return {
      near,
      crest: line((x) => {
        const away = Math.abs(x - peak) / reach
        // 1 at the peak and 0 from the reach outwards, so the crest runs from top to foot: the
        // first dune stands at 0.748 at x = 1.02 and is down to 0.785 at x = 0.27, before the
        // noise.
        const hill = (1 - smooth(0, 1, away)) ** 1.25
        return foot - (foot - top) * hill + 0.006 * (1 + near) * noise(x * 2.3 + i * 7, i)
      }),
      /** Where light and shadow part, at some way down the slope. */
      edge: (down: number) => peak + bend * down ** 0.8 + 0.05 * Math.sin(down * 5 + i) * down,
      height: foot - top + 0.12,
      lit: mix([186, 112, 78], [118, 66, 56], near),
      shade: mix([92, 52, 66], [22, 15, 30], near ** 0.7),
      side: Math.sign(sun[0] - peak) || 1,
    }
  })
  picture.fill((x, y) => {
    let colour = sky((y + 0.012 * fractal(x * 0.9, y * 9, 4)) / horizon)
    colour = glow(colour, [255, 165, 90], 0.46 * halo(x, y, ...sun, 0.42, 0.058))
    colour = glow(colour, [255, 215, 155], 0.5 * halo(x, y, ...sun, 0.1, 0.034))
    for (const { near, crest, edge, height, lit, shade, side } of dunes) {
      const top = crest(x)
      if (y < top - 0.003) continue
      const down = clamp((y - top) / height)
      // The side turns the sign so that a positive distance means towards the sun: for the peak at
      // 1.02 it is -1, and places left of the edge are lit. The passage widens from 0.012 at the
      // crest to 0.112 at the foot, either way.
      const facing = smooth(-0.012 - 0.1 * down, 0.012 + 0.1 * down, (x - edge(down)) * side)
      const wind = Math.sin(170 * (down * (1.1 - 0.6 * near) + 0.12 * noise(x * 3, y * 7 + near * 9)))
      // Ripples show on the lit side alone, start a little beneath the crest and are missing on
      // the farthest dune, where near is 0.
      const ripples = 0.02 * near * facing * wind * smooth(0.02, 0.3, down)
      let sand = mix(shade, lit, clamp(facing * (0.88 - 0.62 * down) + 0.06 * (1 - down) + ripples))
      sand = glow(sand, [255, 160, 95], 0.3 * halo(x, y, sun[0], horizon, 0.55, 0.07))
      colour = mix(colour, sand, below(y, top, 0.0013))
    }
    return colour
  })
}

export function candlelight(picture: Picture) {
  const { fractal } = createNoise(79)
  const warm = gradient([
    [0, '#0b0708'],
    [0.4, '#170d0b'],
    [0.7, '#2c170e'],
    [1, '#4a2410'],
  ])
  picture.fill((x, y) => {
    const near = Math.hypot((x - 0.95) * 0.55, (1.12 - y) * 0.95)
    return warm(1.06 - near * 1.05 + 0.05 * fractal(x * 1.4, y * 1.4, 4))
  })
  const roll = dice(24)
  for (let i = 0; i < 74; i++) {
    const x = roll() * 1.9 - 0.06
    // Two crowds of lights, left and right, and a thin row between them.
    const side = Math.abs(x - ASPECT / 2) / (ASPECT / 2)
    // In the middle, where the side is 0, a light stands between 0.94 and 1.04; at the edges of
    // the picture it may rise to 0.58.
    const y = 1.04 - roll() ** 1.6 * (0.1 + 0.36 * side ** 2)
    const radius = 0.012 + 0.05 * roll() ** 1.7
    // The last factor dims lights that stand high, down to nothing at 0.45, which keeps them away
    // from the words.
    const strength = (0.08 + 0.32 * roll() ** 2) * smooth(0.45, 0.8, y)
    const tint: Colour = mix([255, 150, 62], [255, 206, 130], roll() * 0.8)
    picture.addLight(x, y, radius, tint, (d) => strength * smooth(1, 0.9, d) * (0.72 + 0.28 * d ** 5))
  }
}

export function mistyForest(picture: Picture) {
  const air = gradient([
    [0, '#050f12'],
    [0.35, '#0b1e22'],
    [0.6, '#173136'],
    [0.82, '#3a5655'],
    [1, '#66807a'],
  ])
  const { fractal } = createNoise(97)
  /** Spruces side by side; a far wood has more and smaller ones. */
  const wood = (seed: number, base: number, size: number, count: number) => {
    const roll = dice(seed)
    const trees = Array.from({ length: count }, () => ({
      x: roll() * 1.95 - 0.08,
      height: size * (0.55 + 0.75 * roll()),
      width: 0.13 + 0.05 * roll(),
      phase: roll() * 9,
    }))
    const { fractal: ground, noise: tiers } = createNoise(seed)
    return (x: number, y: number) => {
      const soil = base + 0.05 * ground(x * 1.2, seed, 3)
      // The ground under the trees: its cover begins 0.05 of the size beneath the soil line and is
      // full at 0.45.
      let cover = below(y, soil + size * 0.25, size * 0.2)
      for (const tree of trees) {
        const reach = tree.height * tree.width
        // This is also a limit: branches that the noise makes longer than the reach are cut off
        // here.
        if (Math.abs(x - tree.x) > reach) continue
        const down = (y - (soil - tree.height)) / tree.height
        // Trees go on past the soil, to half their height beneath it, because the ground's cover
        // starts a little lower than the line.
        if (down < 0 || down > 1.5) continue
        // Branches grow longer towards the ground, none like the other.
        const rough = tiers(tree.phase + (x > tree.x ? 40.5 : 0.5), y * 170)
        const branch = reach * down ** 0.9 * (0.72 + 0.5 * rough)
        // The largest share wins, so overlapping trees don't add up to more than 1.
        cover = Math.max(cover, smooth(branch + 0.0014, branch - 0.0014, Math.abs(x - tree.x)))
      }
      return cover
    }
  }
  const woods: { cover(x: number, y: number): number; dark: Colour; mist: number }[] = [
    { cover: wood(5, 0.79, 0.075, 150), dark: [46, 70, 72], mist: 0.09 },
    { cover: wood(15, 0.86, 0.11, 110), dark: [31, 53, 55], mist: 0.11 },
    { cover: wood(28, 0.945, 0.16, 76), dark: [15, 32, 35], mist: 0.13 },
    { cover: wood(36, 1.075, 0.23, 48), dark: [4, 11, 13], mist: 0.3 },
  ]
  picture.fill((x, y) => {
    let colour = air(y / 0.9 + 0.06 * fractal(x * 1.1, y * 4, 4))
    woods.forEach(({ cover, dark, mist }, i) => {
      const share = cover(x, y)
      if (share <= 0) return
      const level = 0.8 + i * 0.085
      // Mist gathers around a level that sinks from 0.8 to 1.055 from wood to wood, and its share
      // falls from 0.62 to 0.14, so the nearest wood stays dark.
      const veil = smooth(level - mist, level + mist, y + 0.05 * fractal(x * 2 + i, y * 5, 4))
      colour = mix(colour, mix(dark, [88, 112, 107], veil * (0.62 - i * 0.16)), share)
    })
    return colour
  })
}

export function deepLight(picture: Picture) {
  const depth = gradient([
    [0, '#050816'],
    [0.25, '#0a1230'],
    [0.5, '#172258'],
    [0.72, '#3b3a86'],
    [0.88, '#7463a8'],
    [1, '#b08fbe'],
  ])
  const { noise, fractal } = createNoise(113)
  // Light behind hanging veils: each fold shows where the veil turns away from it.
  picture.fill((x, y) => {
    const sway = 0.5 * noise(x * 0.7, y * 0.55 + 3) + 0.12 * noise(x * 1.7, y * 1.1)
    const fold = noise((x + sway) * 2.3, y * 0.35 + 7)
    const fine = noise((x + sway * 1.4) * 6.1, y * 0.5 + 1)
    const veil = 0.62 + 0.5 * fold + 0.16 * fine
    // Both lights are centred beneath the lower edge. At x = 0.42 the first gives 0.89 at the
    // bottom and next to nothing at the top, so the upper part stays dark.
    const source = halo(x, y, 0.42, 1.16, 0.95, 0.46) + 0.55 * halo(x, y, 1.62, 1.14, 0.5, 0.36)
    return depth(0.1 + 0.08 * (1 - y) * (0.5 + fold) + source * veil + 0.012 * fractal(x * 2, y * 2, 3))
  })
}
