// Published videos for the church's year. Like the shipped ones, each ends where it began and moves slowly.
import { type Animation, Picture, softField } from './canvas'
import { clamp, glow, gradient, mix, smooth } from './colour'
import { circle, createNoise, dice } from './noise'
import { ASPECT, halo } from './shapes'
import {
  addFlame,
  addStar,
  adventCandles,
  adventFlames,
  bethlehem,
  clothAt,
  snowyNight,
  stainedGlass,
  starOverBethlehem,
  waterAt,
} from './year'

/**
 * Turns a share of the round into radians. A sine of it closes its loop between time 0 and 1 only
 * when `times` is a whole number, so keep to whole numbers when changing a speed.
 */
const turn = (time: number, times = 1) => 2 * Math.PI * time * times

/** Lights stay faint where the words stand. */
const quiet = (x: number, y: number) => 1 - 0.75 * halo(x, y, 0.89, 0.42, 0.7, 0.4)

/**
 * The land is painted once and each frame adds its flakes to a fresh copy, so the light of one
 * frame doesn't pile up in the next. The flakes' paths depend on nothing but `time`, so frames can
 * be asked for in any order.
 */
export function snowfall(width: number, height: number): Animation {
  const land = new Picture(width, height)
  snowyNight(land)
  const roll = dice(501)
  const flakes = Array.from({ length: 240 }, () => {
    // Squaring pushes the values towards 0, which makes small, faint flakes the common ones. A
    // roll of 0.5 gives 0.25 and one fall in a round; from a roll of about 0.71 on, `near` rounds
    // to 1 and the flake falls twice.
    const near = roll() ** 2
    return {
      x: roll() * 1.9 - 0.05,
      y: roll(),
      radius: 0.0018 + 0.0042 * near,
      strength: 0.3 + 0.35 * near,
      // Whole falls in a round, so that the last frame meets the first.
      falls: 1 + Math.round(near),
      sway: 0.01 + 0.02 * roll(),
      phase: roll(),
    }
  })
  return (time: number) => {
    const frame = land.copy()
    for (const { x, y, radius, strength, falls, sway, phase } of flakes) {
      // The remainder is stretched to run from -0.03 to 1.03, so the jump back to the top happens
      // outside the picture: the largest radius is 0.006. With y 0.9, one fall and time 0.2, the
      // sum 1.1 wraps to 0.1 and lands at 0.076.
      const fy = ((y + falls * time) % 1) * 1.06 - 0.03
      const fx = x + sway * Math.sin(turn(time + phase, 2))
      frame.addLight(fx, fy, radius, [225, 235, 250], (d) => strength * quiet(fx, fy) * (1 - d * d))
    }
    return frame
  }
}

/**
 * The night is painted without its great star, because that star changes in strength. Painted into
 * the background as well, it would be added twice and its pulse would be drowned.
 */
export function shiningStar(width: number, height: number): Animation {
  const night = new Picture(width, height)
  starOverBethlehem(night, { isShining: false })
  const roll = dice(511)
  const stars = Array.from({ length: 70 }, () => ({
    x: roll() * ASPECT,
    y: roll() * 0.74,
    size: 0.0022 + 0.002 * roll(),
    phase: roll(),
    times: 1 + Math.floor(roll() * 3),
  }))
  return (time: number) => {
    const frame = night.copy()
    for (const { x, y, size, phase, times } of stars) {
      // The sine is brought to 0 to 1 and then squared, so a star is dim for longer than it is
      // bright. `times` is 1, 2 or 3 and multiplies the time alone; the phase stays outside and
      // merely shifts the start.
      const strength = 0.6 * quiet(x, y) * (0.5 + 0.5 * Math.sin(turn(time * times + phase))) ** 2
      frame.addLight(x, y, size, [220, 230, 255], (d) => strength * (1 - d * d))
    }
    // Two sines of 2 and 5 swings a round keep the strength between 0.75 and 1.05 without an
    // evident beat.
    addStar(frame, bethlehem.star, 0.9 + 0.1 * Math.sin(turn(time, 2)) + 0.05 * Math.sin(turn(time, 5)))
    return frame
  }
}

export function candleFlames(width: number, height: number): Animation {
  const room = new Picture(width, height)
  adventCandles(room, { isLit: false })
  return (time: number) => {
    const frame = room.copy()
    adventFlames.forEach((flame, i) => {
      // The shift grows with the candle's index, so the four flames use the same speeds but don't
      // flicker in step. The speeds 5, 13, 3 and 11 are whole, which brings each wave back at time
      // 1.
      const wave = (times: number, shift: number) => Math.sin(turn(time * times + shift * (i + 1)))
      // Strength stays within 0.85 and 1.01, and the tip moves at most 0.0034 to either side.
      const strength = 0.93 + 0.05 * wave(5, 0.31) + 0.03 * wave(13, 0.17)
      addFlame(frame, flame, strength, 0.0022 * wave(3, 0.23) + 0.0012 * wave(11, 0.4))
    })
    return frame
  }
}

/** Pentecost: fire that doesn't consume. */
export function tonguesOfFire(width: number, height: number): Animation {
  const fire = gradient([
    [0, '#0b0607'],
    [0.25, '#21090b'],
    [0.48, '#54140f'],
    [0.68, '#a83a16'],
    [0.85, '#e58732'],
    [1, '#ffd98a'],
  ])
  const ROUND = 8
  const { noise } = createNoise(521, ROUND)
  return (time: number) => {
    const light = softField(width, height, 5, (x, y) => {
      // The noise comes round in its first direction: that one rises.
      const up = y * 2.1 + ROUND * time * 0.5
      const sway = 0.22 * noise(up, x * 1.3)
      // Adding to the first argument as time grows moves the pattern up the picture. Broad and
      // fine noise rise at nearly the same pace, 4 / 1.6 = 2.5 and 8 / 3.1 = 2.6 heights a round,
      // so the small tongues travel with the large ones.
      const broad = noise(y * 1.6 + ROUND * time * 0.5, (x + sway) * 2.6 + 11)
      const fine = noise(y * 3.1 + ROUND * time, (x + sway) * 5.5 + 3)
      // The edge of the fire lies near 0.62 of the height and is moved by both noises. Above it
      // `reach` is 0 and just the dark ground tone is left.
      const reach = smooth(0.62 + 0.1 * broad, 1.12, y + 0.07 * fine)
      return 0.05 + 0.12 * smooth(0.3, 1, y) + reach * (0.62 + 0.42 * broad + 0.2 * fine)
    })
    return new Picture(width, height).fill((_x, _y, column, row) => fire(clamp(light(column, row))))
  }
}

export const clearWater = (width: number, height: number) => (time: number) => waterAt(width, height, time)

/** Lent: cloth that breathes. */
export const flowingCloth = (width: number, height: number) => (time: number) =>
  clothAt(width, height, ...circle(time, 0.3))

/** Prayer: smoke that rises like incense. */
export function risingIncense(width: number, height: number): Animation {
  const air = gradient([
    [0, '#07080c'],
    [0.35, '#11151e'],
    [0.65, '#2a3242'],
    [1, '#7d879a'],
  ])
  const ROUND = 8
  const { noise } = createNoise(541, ROUND)
  return (time: number) => {
    const [u] = circle(time, 0.2)
    const light = softField(width, height, 5, (x, y) => {
      const up = y * 1.5 + ROUND * time * 0.25
      // The factor 1.15 - y lets the smoke wander widely at the top and hardly at all at the foot:
      // 1.15 at y 0 against 0.15 at y 1.
      const bend = 0.17 * (1.15 - y) * noise(up, 3) + 0.07 * noise(y * 3.4 + ROUND * time * 0.5, x * 1.2 + 9)
      let smoke = 0
      for (const [place, width_] of [
        [0.38, 0.055],
        [1.4, 0.07],
      ]) {
        // A column widens as it rises. The first one has a spread of about 0.033 at the bottom
        // edge and 0.137 at the top. The bracket must stay above 0, since the next line divides by
        // the result.
        const spread = width_ * (0.5 + 1.9 * (1.05 - y))
        const away = (x - place - bend) / spread
        const strands = 0.55 + 0.45 * Math.sin(away * 5 + 4 * noise(up * 1.6, place + u))
        smoke += Math.exp(-away * away) * strands * smooth(0.02, 0.85, y)
      }
      return 0.1 + 0.13 * smooth(0.2, 1.1, y) + 0.66 * smoke
    })
    return new Picture(width, height).fill((_x, _y, column, row) => air(clamp(light(column, row))))
  }
}

/** Easter: the first light, in broad rays. */
export function morningRays(width: number, height: number): Animation {
  const sky = gradient([
    [0, '#0a1224'],
    [0.3, '#16233f'],
    [0.55, '#3b3a50'],
    [0.75, '#8a6650'],
    [0.9, '#dba35f'],
    [1, '#ffe3a6'],
  ])
  const { noise } = createNoise(551)
  // The source lies below the bottom edge, so `sy - y` is positive across the picture. The angle
  // therefore runs between 0 and pi and never meets the jump of atan2, which would show as a hard
  // seam in the rays.
  const [sx, sy] = [0.89, 1.16]
  return (time: number) => {
    const [u, v] = circle(time, 0.3)
    const light = softField(width, height, 4, (x, y) => {
      const angle = Math.atan2(sy - y, x - sx)
      const far = Math.hypot(x - sx, sy - y)
      // The noise is asked by angle and not by distance, which makes a streak keep its brightness
      // pattern along its whole length. The distance comes in below, as two fades of different
      // reach.
      const rays = noise(angle * 3.1 + u, v) + 0.5 * noise(angle * 8.3 - v, 5 + u)
      return 0.07 + Math.exp(-far / 0.37) * (1.12 + 0.5 * rays) + 0.06 * rays * Math.exp(-far / 0.8)
    })
    return new Picture(width, height).fill((_x, _y, column, row) => sky(clamp(light(column, row))))
  }
}

/** Ascension: clouds that take up the last light. */
export function eveningClouds(width: number, height: number): Animation {
  const sky = gradient([
    [0, '#0b1124'],
    [0.4, '#1b2748'],
    [0.7, '#3d3f68'],
    [0.88, '#86607a'],
    [1, '#d59a80'],
  ])
  const { fractal } = createNoise(561)
  return (time: number) => {
    const [u, v] = circle(time, 0.16)
    const cloud = softField(width, height, 4, (x, y) => {
      // Gives the clouds depth: the factor grows from 0.4 at the top to 2.1 at the bottom, so the
      // noise is packed closer near the horizon. The divisor stays positive as long as y is below
      // 1.24.
      const far = 0.5 / (1.24 - y)
      const [px, py] = [(x - 0.89) * far * 2.2 + u, far * 3.4 + v]
      return smooth(-0.12, 0.42, fractal(px, py, 5, 0.52) + 0.26 * smooth(0.55, 1.0, y) - 0.12)
    })
    return new Picture(width, height).fill((_x, y, column, row) => {
      const colour = sky(y * 0.98)
      const thick = cloud(column, row)
      const lit = mix([30, 34, 62], [226, 146, 122], smooth(0.5, 1.05, y) ** 1.3)
      // Zero where the cloud is absent or full and 1 at half thickness, so the glow gathers on the
      // rims.
      const edge = thick * (1 - thick) * 4
      const veil = thick * (0.18 + 0.62 * smooth(0.45, 1, y))
      return glow(mix(colour, lit, veil), [255, 190, 150], 0.26 * edge * smooth(0.55, 1.05, y))
    })
  }
}

/** For sermon and communion: dust in a beam of light. */
export function goldenDust(width: number, height: number): Animation {
  const { fractal } = createNoise(571)
  const room = gradient([
    [0, '#0a0908'],
    [0.4, '#1a1410'],
    [0.7, '#34261a'],
    [1, '#644628'],
  ])
  const air = new Picture(width, height).fill((x, y) => {
    // The beam falls from the upper right to the lower left.
    const across = (x * 0.5 + y * 0.87 - 1.22) / 0.3
    return room(
      clamp(
        0.15 +
          0.72 * Math.exp(-across * across) * smooth(0.2, 1, y) +
          0.26 * halo(x, y, 0.5, 1.1, 0.8, 0.3) +
          0.06 * fractal(x * 2, y * 2, 4),
      ),
    )
  })
  const roll = dice(572)
  const motes = Array.from({ length: 150 }, () => ({
    x: roll() * ASPECT,
    y: 0.3 + 0.74 * roll() ** 0.7,
    radius: 0.002 + 0.011 * roll() ** 4,
    strength: 0.35 + 0.6 * roll(),
    reach: [0.03 + 0.05 * roll(), 0.015 + 0.03 * roll()],
    phase: roll(),
    times: 1 + Math.floor(roll() * 2),
  }))
  return (time: number) => {
    const frame = air.copy()
    for (const { x, y, radius, strength, reach, phase, times } of motes) {
      // A mote goes once round a small ellipse in a round of the film. Its gleam uses three times
      // the phase and one or two swings, so brightness isn't tied to the place on the ellipse.
      const angle = turn(time + phase)
      const [mx, my] = [x + reach[0] * Math.cos(angle), y + reach[1] * Math.sin(angle)]
      const gleam = (0.5 + 0.5 * Math.sin(turn(time * times + phase * 3))) * smooth(0.3, 0.95, my)
      frame.addLight(mx, my, radius, [255, 205, 130], (d) => strength * gleam * quiet(mx, my) * (1 - d * d))
    }
    return frame
  }
}

/** He stills the sea: a long swell under an evening sky. */
export function eveningSwell(width: number, height: number): Animation {
  const horizon = 0.72
  const sky = gradient([
    [0, '#081019'],
    [0.5, '#14242f'],
    [0.82, '#38424b'],
    [0.95, '#8a6b58'],
    [1, '#d09a68'],
  ])
  const { noise, fractal } = createNoise(581)
  const sun = 0.89
  const above = (x: number, y: number) => {
    const colour = sky((y + 0.012 * fractal(x, y * 8, 3)) / horizon)
    return glow(colour, [255, 190, 120], 0.5 * halo(x, y, sun, horizon, 0.3, 0.045))
  }
  const air = new Picture(width, height).fill((x, y) => (y < horizon ? above(x, y) : [0, 0, 0]))
  return (time: number) => {
    const [u, v] = circle(time, 0.5)
    const slope = softField(width, height, 2, (x, y) => {
      // Above the horizon the divisor below would reach zero and turn negative. From the horizon
      // down it is at least 0.012, and `far` falls from about 4.6 there to 0.19 at the bottom,
      // which packs the distant waves closely.
      if (y < horizon) return 0
      const far = 0.055 / (y - horizon + 0.012)
      const [px, py] = [(x - sun) * far * 9, far * 26]
      return (
        0.6 * noise(px * 0.35 + u, py * 0.6 + v) +
        0.4 * noise(px + v, py * 1.5 - u) +
        0.3 * noise(px * 2.3 - u, py * 3 + v)
      )
    })
    const frame = air.copy()
    const { values } = frame
    // `at` walks through the values, three to a pixel, and is advanced by the inner loop alone. It
    // must start at the first value of the first water row and no pixel may be skipped without
    // moving it on.
    for (let row = Math.ceil(horizon * height), at = row * width * 3; row < height; row++) {
      const depth = (row / height - horizon) / (1 - horizon)
      for (let column = 0; column < width; column++, at += 3) {
        const x = column / height
        const wave = slope(column, row)
        // Picks the height of sky that the water shows: close to the bright horizon for flat,
        // distant water, higher and darker for near or steep water. The clamp keeps the share
        // between 0.1 and 0.99.
        const mirrored = horizon * clamp(0.97 - 0.5 * depth - 0.34 * Math.abs(wave), 0.1, 0.99)
        let colour = mix(sky(mirrored / horizon), [5, 12, 18], 0.35 + 0.35 * depth)
        // Both heights are 0, so the vertical part of the halo drops out and the sun's path
        // depends on x alone. It widens from 0.05 at the horizon to 0.35 at the bottom.
        const path = halo(x, 0, sun, 0, 0.05 + 0.3 * depth, 1)
        colour = glow(colour, [255, 186, 118], 0.85 * path * smooth(0.18, 0.5, wave) * (1 - 0.55 * depth))
        values[at] = colour[0]
        values[at + 1] = colour[1]
        values[at + 2] = colour[2]
      }
    }
    return frame
  }
}

/** Sunlight that walks over a church window. */
export function lightThroughGlass(width: number, height: number): Animation {
  const window_ = new Picture(width, height)
  stainedGlass(window_)
  return (time: number) => {
    const light = softField(width, height, 16, (x, y) => {
      // Each beam goes round its own ellipse once in a round; `turnBy` sets the second one off
      // from the first.
      const beam = (place: number, turnBy: number) =>
        halo(
          x,
          y,
          place + 0.24 * Math.sin(turn(time) + turnBy),
          0.72 + 0.2 * Math.cos(turn(time) + turnBy),
          0.36,
          0.5,
        )
      return 0.6 + 0.75 * (beam(0.2, 0) + beam(1.58, 2.4))
    })
    const frame = window_.copy()
    for (let row = 0, at = 0; row < height; row++) {
      for (let column = 0; column < width; column++) {
        const strength = light(column, row)
        // The light multiplies colours already painted and can exceed 1, hence the cap at 255.
        // Working on the copy matters: on the window itself the factors would build up from frame
        // to frame.
        for (let c = 0; c < 3; c++, at++) frame.values[at] = Math.min(255, frame.values[at] * strength)
      }
    }
    return frame
  }
}
