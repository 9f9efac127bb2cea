import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'

const run = promisify(execFile)

/** Bars of white and black that count the pictures, ten in a second: the lowest bit stands on the left. */
const BITS = 12
const BAR = 20
const PICTURES_IN_A_SECOND = 10

/** Makes a film with sound whose picture tells its second. */
export async function makeCountingFilm(path: string, seconds: number): Promise<string> {
  const bars = Array.from({ length: BITS }, (_, bit) => {
    const isWhite = `mod(floor(n/${2 ** bit}),2)`
    return `drawbox=x=${bit * BAR}:y=0:w=${BAR}:h=ih:color=white:t=fill:enable='${isWhite}'`
  })
  const picture = `color=black:s=${BITS * BAR}x136:r=${PICTURES_IN_A_SECOND}:d=${seconds},${bars.join()}`
  await run('ffmpeg', [
    ...['-y', '-loglevel', 'error', '-f', 'lavfi', '-i', picture],
    ...['-f', 'lavfi', '-i', `sine=frequency=220:duration=${seconds}`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '20', '-pix_fmt', 'yuv420p', '-c:a', 'aac', path],
  ])
  return path
}

/** What somebody in front of a window sees and hears of a film. */
export interface SeenFilm {
  /** the second that its picture tells */
  readonly second: number
  /** the same moment by the clock, in seconds */
  readonly at: number
  readonly runs: boolean
  readonly isHeard: boolean
  readonly volume: number
}

const ON_SCREEN = '.slide-display .current video'
export const IN_PREVIEW = 'article video'

/** Nothing while the window shows no film, or hasn't found its place yet. */
export const readFilm = (page: Page, selector = ON_SCREEN): Promise<SeenFilm | null> =>
  page.evaluate(lookAtFilm, { selector, bits: BITS, rate: PICTURES_IN_A_SECOND })

/** Runs in the page. */
function lookAtFilm({ selector, bits, rate }: { selector: string; bits: number; rate: number }) {
  const film = document.querySelector<HTMLVideoElement>(selector)
  if (
    !film?.videoWidth ||
    film.seeking ||
    !film.checkVisibility({ visibilityProperty: true, opacityProperty: true })
  )
    return null
  const context = new OffscreenCanvas(bits, 1).getContext('2d', { willReadFrequently: true })!
  context.drawImage(film, 0, 0, bits, 1)
  const at = Date.now() / 1000
  const { data } = context.getImageData(0, 0, bits, 1)
  let picture = 0
  for (let bit = 0; bit < bits; bit++) if (data[bit * 4] > 127) picture += 2 ** bit
  const runs = !film.paused && !film.ended
  const volume = film.muted ? 0 : film.volume
  return { second: picture / rate, at, runs, isHeard: runs && volume > 0, volume }
}

/** Writes down every second that a screen shows from now on. Answers how to read them. */
export async function watchFilm(page: Page): Promise<() => Promise<readonly number[]>> {
  const watch = await page.evaluateHandle(
    `(() => {
      const look = ${lookAtFilm}
      const seen = new Set()
      const watch = () => {
        const film = look(${JSON.stringify({ selector: ON_SCREEN, bits: BITS, rate: PICTURES_IN_A_SECOND })})
        if (film) seen.add(film.second)
        requestAnimationFrame(watch)
      }
      watch()
      return seen
    })()`,
  )
  return () => watch.evaluate((seen) => [...(seen as Set<number>)])
}
