import type { Picture } from './canvas'
import { luminance } from './colour'

/** White on grey needs this for readers at the back of a bright hall. */
const LEAST_CONTRAST = 7
/** Smaller than a stroke of the letters: a single star doesn't spoil a line. */
const SPOT = 12
const MARGIN = 0.08

const contrastWithWhite = (light: number) => 1.05 / (light + 0.05)

/** How far down white text can be read, as the margins of the text area, and its contrast at the brightest spot. */
export function measureRoom({ width, height, values }: Picture) {
  const [left, right] = [MARGIN * width, (1 - MARGIN) * width]
  let lowest = MARGIN * height
  let brightest = 0
  for (let top = MARGIN * height; top + SPOT <= (1 - MARGIN) * height; top += SPOT) {
    let rowLight = 0
    for (let x = left; x + SPOT <= right; x += SPOT) rowLight = Math.max(rowLight, spotLight(x, top))
    if (contrastWithWhite(rowLight) < LEAST_CONTRAST) break
    brightest = Math.max(brightest, rowLight)
    lowest = top + SPOT
  }
  const percent = (share: number) => `${Math.ceil(share * 100)}%`
  const side = percent(MARGIN)
  return {
    safeZone: { top: side, right: side, bottom: percent(1 - lowest / height), left: side },
    contrast: Math.floor(contrastWithWhite(brightest) * 10) / 10,
  }

  function spotLight(x0: number, y0: number): number {
    const sum: [number, number, number] = [0, 0, 0]
    for (let y = Math.floor(y0); y < Math.floor(y0) + SPOT; y++) {
      for (let x = Math.floor(x0); x < Math.floor(x0) + SPOT; x++) {
        for (let c = 0; c < 3; c++) sum[c] += values[(y * width + x) * 3 + c]
      }
    }
    const [red, green, blue] = sum
    return luminance([red / SPOT ** 2, green / SPOT ** 2, blue / SPOT ** 2])
  }
}
