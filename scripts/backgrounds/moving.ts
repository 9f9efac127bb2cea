// The shipped videos. Each comes back to where it began, so slowly that nobody looks up from the words.

import { type Animation, Picture, softField } from './canvas'
import { clamp, gradient, mix, smooth } from './colour'
import { circle, createNoise, dice } from './noise'
import { dawnRidges } from './scenes'

/** Warm lights that rise out of the dark and go out again. */
export function risingLights(width: number, height: number): Animation {
  const { fractal } = createNoise(211)
  const warm = gradient([
    [0, '#0a0708'],
    [0.4, '#160d0b'],
    [0.7, '#2a160e'],
    [1, '#482310'],
  ])
  // The room stands still, so it is worked out once here and each frame starts from a copy. Its
  // warmth falls with the distance from a point below the lower edge: the sum is about 0.89 at the
  // bottom middle and -0.11 at the top, before the noise.
  const room = new Picture(width, height).fill((x, y) => {
    const near = Math.hypot((x - 0.88) * 0.5, (1.15 - y) * 0.95)
    return warm(1.04 - near * 1.05 + 0.05 * fractal(x * 1.4, y * 1.4, 4))
  })
  const roll = dice(35)
  // All lights draw on one sequence of numbers, eight apiece in the order below, so a roll added,
  // dropped or moved changes the lights that follow.
  const lights = Array.from({ length: 84 }, () => {
    const x = roll() * 1.9 - 0.06
    const side = Math.abs(x - 0.889) / 0.889
    return {
      x,
      y: 1.06 - roll() ** 1.5 * (0.06 + 0.3 * side ** 2),
      radius: 0.014 + 0.05 * roll() ** 1.6,
      strength: 0.14 + 0.38 * roll() ** 2,
      tint: mix([255, 150, 62], [255, 206, 130], roll() * 0.8),
      rise: 0.05 + 0.07 * roll(),
      sway: 0.012 * (roll() - 0.5),
      start: roll(),
    }
  })
  return (time: number) => {
    const frame = new Picture(width, height)
    frame.values.set(room.values)
    for (const light of lights) {
      const age = (time + light.start) % 1
      // The squared sine is 0 at age 0 and 1, so a light is dark when it jumps from the top of its
      // rise back to the start, and brightest halfway.
      const strength = light.strength * Math.sin(Math.PI * age) ** 2
      const x = light.x + light.sway * Math.sin(2 * Math.PI * age)
      frame.addLight(x, light.y - light.rise * (age - 0.5), light.radius, light.tint, (distance) => {
        return strength * smooth(1, 0.86, distance) * (0.75 + 0.25 * distance ** 4)
      })
    }
    return frame
  }
}

/** Folds of light in the night sky. */
export function nightVeils(width: number, height: number): Animation {
  const depth = gradient([
    [0, '#04101a'],
    [0.25, '#07202e'],
    [0.5, '#0e3d4a'],
    [0.72, '#1f6a6c'],
    [0.88, '#4a9a88'],
    [1, '#8cc4a4'],
  ])
  const { noise } = createNoise(223)
  return (time: number) => {
    // Time enters through these two alone, and they are the same at 1 as at 0, which closes the
    // loop.
    const [u, v] = circle(time, 0.17)
    const light = softField(width, height, 8, (x, y) => {
      const sway = 0.5 * noise(x * 0.7 + u, y * 0.55 + v) + 0.1 * noise(x * 1.7 - v, y * 1.1 + u)
      // The noise runs much faster across than down, 2.3 against 0.3, so the folds stand upright;
      // the sway bends them.
      const fold = noise((x + sway) * 2.3 + 0.5 * v, y * 0.3 + 7 + 0.5 * u)
      const fine = noise((x + sway * 1.4) * 5.6, y * 0.5 + 1 + v)
      const source = Math.exp(-(((y - 1.08 + 0.16 * Math.sin(x * 2.1 + 0.6)) / 0.4) ** 2))
      return 0.08 + source * (0.4 + 0.44 * fold + 0.13 * fine)
    })
    return new Picture(width, height).fill((_x, _y, column, row) => depth(light(column, row)))
  }
}

/** Mist that breathes in the valleys at dawn. */
export function valleyMist(width: number, height: number): Animation {
  const land = new Picture(width, height)
  dawnRidges(land)
  const { fractal } = createNoise(227)
  return (time: number) => {
    const [u, v] = circle(time, 0.33)
    const mist = softField(width, height, 12, (x, y) => {
      const swathe = fractal(x * 1.5 + u, y * 6 + v, 4) + 0.5 * fractal(x * 3.1 - v, y * 9 + u, 3)
      // This height is the mist's strength at a level, not the frame's: it grows from 0.78 to 0.88
      // down, then sinks to 0.55 at the bottom.
      const height = smooth(0.78, 0.88, y) * (1 - 0.45 * smooth(0.92, 1, y))
      return clamp(0.3 + 0.85 * swathe) * height * 0.62
    })
    const frame = new Picture(width, height)
    for (let row = 0, at = 0; row < height; row++) {
      for (let column = 0; column < width; column++, at += 3) {
        // Above 0.78 the mist has no strength, so the upper rows skip it and keep the land as it
        // is.
        const share = row < height * 0.77 ? 0 : mist(column, row)
        frame.values[at] = land.values[at] + (150 - land.values[at]) * share
        frame.values[at + 1] = land.values[at + 1] + (104 - land.values[at + 1]) * share
        frame.values[at + 2] = land.values[at + 2] + (112 - land.values[at + 2]) * share
      }
    }
    return frame
  }
}
