// Colours are mixed in OKLab, where halfway between two colours looks halfway, and kept as sRGB numbers of 0 to 255.

/** Red, green and blue, 0 to 255 each. */
export type Colour = readonly [red: number, green: number, blue: number]

const toLinear = (value: number) => {
  const v = value / 255
  return v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4
}
/**
 * Undoes `toLinear`. A mix in OKLab can leave the range of sRGB: a negative amount becomes 0,
 * while one above 1 comes out above 255.
 */
const fromLinear = (v: number) =>
  255 * (v <= 0.0031308 ? 12.92 * Math.max(0, v) : 1.055 * v ** (1 / 2.4) - 0.055)

/**
 * Linear light goes through three cone-like responses, whose cube roots give lightness and two
 * colour axes. Greys end up with both axes near 0.
 */
function toLab([r, g, b]: Colour): Colour {
  const [x, y, z] = [toLinear(r), toLinear(g), toLinear(b)]
  const l = Math.cbrt(0.4122214708 * x + 0.5363325363 * y + 0.0514459929 * z)
  const m = Math.cbrt(0.2119034982 * x + 0.6806995451 * y + 0.1073969566 * z)
  const s = Math.cbrt(0.0883024619 * x + 0.2817188376 * y + 0.6299787005 * z)
  return [
    0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ]
}

/**
 * The way back: the same steps in reverse order, with cubes in place of the cube roots.
 */
function fromLab([lightness, a, b]: Colour): Colour {
  const l = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const m = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const s = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  return [
    fromLinear(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s),
    fromLinear(-1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s),
    fromLinear(-0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s),
  ]
}

/** "#rrggbb" */
export const hex = (text: string): Colour => {
  const channel = (start: number) => Number.parseInt(text.slice(start, start + 2), 16)
  return [channel(1), channel(3), channel(5)]
}

export const clamp = (value: number, low = 0, high = 1) => Math.min(high, Math.max(low, value))

/** 0 before `from`, 1 after `to`, without a corner between. */
export function smooth(from: number, to: number, value: number): number {
  // `from` and `to` must differ. From 2 to 4, the value 2.5 gives t = 0.25 and a result of 0.0625
  // * 2.5 = 0.156.
  const t = clamp((value - from) / (to - from))
  return t * t * (3 - 2 * t)
}

/**
 * Mixes the sRGB numbers directly, without the way through OKLab.
 */
export const mix = (one: Colour, other: Colour, share: number): Colour => [
  one[0] + (other[0] - one[0]) * share,
  one[1] + (other[1] - one[1]) * share,
  one[2] + (other[2] - one[2]) * share,
]

/** Light on top of a colour; it never burns out. */
export const glow = (colour: Colour, light: Colour, amount: number): Colour => [
  colour[0] + light[0] * amount * (1 - colour[0] / 255),
  colour[1] + light[1] * amount * (1 - colour[1] / 255),
  colour[2] + light[2] * amount * (1 - colour[2] / 255),
]

const eachChannel = (value: (channel: 0 | 1 | 2) => number): Colour => [value(0), value(1), value(2)]

/**
 * The curve is worked out once at this many steps, so that asking for a colour costs only a look
 * into a table.
 */
const STEPS = 4096

/** Stops: `[[0, '#001122'], [1, '#334455']]`. Curved between the stops, since a kink shows as a line in the sky. */
export function gradient(stops: readonly (readonly [place: number, colour: string])[]) {
  // Needs two stops or more, in rising order and at different places, since the gaps between them
  // are divisors.
  const places = stops.map(([place]) => place)
  const labs = stops.map(([, colour]) => toLab(hex(colour)))
  // The slope at a stop is that of the line between its two neighbours. The first and last stop
  // have one neighbour and use themselves as the other.
  const slopes = labs.map((_lab, i) => {
    const before = Math.max(0, i - 1)
    const after = Math.min(labs.length - 1, i + 1)
    return eachChannel((c) => (labs[after][c] - labs[before][c]) / (places[after] - places[before]))
  })
  const table = Array.from({ length: STEPS + 1 }, (_, step) => {
    // Before the first stop and after the last, the colour stays that of the stop.
    const place = clamp(step / STEPS, places[0], places.at(-1)!)
    // At the last stop the search finds the last index, which has no successor. The limit keeps it
    // in the final section, where t is then 1.
    const i = Math.min(
      places.findLastIndex((start) => start <= place),
      places.length - 2,
    )
    const width = places[i + 1] - places[i]
    const t = (place - places[i]) / width
    return fromLab(
      eachChannel((c) => {
        const [a, b] = [labs[i][c], labs[i + 1][c]]
        // The slopes are per unit of place, but t runs from 0 to 1 within a section, so they are
        // scaled by its width.
        const [ma, mb] = [slopes[i][c] * width, slopes[i + 1][c] * width]
        return (
          (2 * t ** 3 - 3 * t ** 2 + 1) * a +
          (t ** 3 - 2 * t ** 2 + t) * ma +
          (-2 * t ** 3 + 3 * t ** 2) * b +
          (t ** 3 - t ** 2) * mb
        )
      }),
    )
  })
  return (place: number): Colour => {
    const at = clamp(place) * STEPS
    // At place 1, `at` is 4096; the step stays at 4095 and the share becomes 1, which gives the
    // last entry without reading past it.
    const step = Math.min(STEPS - 1, Math.floor(at))
    return mix(table[step], table[step + 1], at - step)
  }
}

/** Relative luminance as the contrast of texts is reckoned. */
export const luminance = ([r, g, b]: Colour) =>
  0.2126 * toLinear(r) + 0.7152 * toLinear(g) + 0.0722 * toLinear(b)
