// What a logo with a photo in it costs each page: the same service with and without one, in two programs side by side.
import { randomFillSync } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCanvas, ImageData } from '@napi-rs/canvas'
import type { Widget } from '../../bridge/records'
import { TestPhone } from '../../main/sync/phone.fixture'
import { Operator } from '../../tests/support/operator'
import { HALL, STAGE } from '../../tests/support/sample-program'
import { Selvane } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'
import { type Setting, timeStep, watch, writeLongProgram } from './steps'

/**
 * Runs the same long service in two programs, one of them with a large picture among its widgets,
 * and compares how long a step takes to reach the screens. openHall starts a program with two
 * outputs and a connected phone, and returns the pages that timeStep works on. The steps alternate
 * between the programs, and the medians form a single row. Each program is also noted in a shared
 * list, from which the end of the run clears up.
 */
const STEPS = amount(100, 2)
const LOGO_LETTERS = amount(5_000_000, 100_000)

export async function benchLogo(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  // openHall adds to this list itself, so a program is ended even if a later step of its opening
  // fails.
  const places: Place[] = []
  try {
    const plain = await openHall(folder, places)
    const withLogo = await openHall(folder, places, [drawLogo(LOGO_LETTERS)])
    const times = { plain: [] as number[], withLogo: [] as number[] }
    // Ten steps from -10 to -1 warm up and are not counted; the usual 100 follow.
    for (let step = -10; step < STEPS; step++) {
      const [without, own] = [await timeStep(plain), await timeStep(withLogo)]
      if (step < 0) continue
      // The slower screen decides: 12 ms on one and 15 ms on the other count as 15.
      times.plain.push(Math.max(...without))
      times.withLogo.push(Math.max(...own))
    }
    return [
      {
        what: 'from the key to the new text on two screens with a logo of 5 MB, median',
        ours: `${median(times.withLogo).toFixed(1)} ms`,
        yardstick: `without it ${median(times.plain).toFixed(1)} ms`,
        aim: 'at most 16 ms more',
      },
    ]
  } finally {
    // The phone is missing if the opening failed before it connected. It leaves before its program
    // ends.
    for (const { phone, program } of places) {
      phone?.leave()
      await program.dispose()
    }
    forget()
    // The retries help where a process that has just ended still holds files for a moment.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

interface Place {
  readonly program: Selvane
  phone?: TestPhone
}

/** Two screens, and a phone that follows. */
async function openHall(folder: string, places: Place[], widgets?: readonly Widget[]): Promise<Setting> {
  const program = await Selvane.startSignedIn({ args: [await writeLongProgram(folder, widgets)] })
  const place: Place = { program }
  places.push(place)
  const operator = await Operator.sitsDownAt(program)
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  // Both programs run at the same time, so neither can have a fixed port; the phone needs the one
  // that comes back.
  const { port } = await operator.editor.evaluate(() => sync.start(0))
  place.phone = await TestPhone.connect(port)
  place.phone.send({ type: 'subscribe', mode: 'projector', profileId: HALL })
  const screens = [(await operator.output(HALL)).page, (await operator.output(STAGE)).page]
  const setting = { keys: operator.editor, screens }
  await watch(setting)
  return setting
}

/** As design programs export it: one photo that nothing can make smaller, and letters above it. */
function drawLogo(letters: number): Widget {
  // Three bytes of noise for each pixel, which are four letters.
  const edge = Math.round(Math.sqrt(letters / 4))
  // For 5,000,000 letters the edge is 1118 pixels: 1118 × 1118 × 4 gives 4,999,696 letters.
  const canvas = createCanvas(edge, edge)
  // Every fourth byte is the opacity. At a constant 255 it packs to almost nothing, which leaves
  // the three noisy colour bytes per pixel that the size is reckoned with.
  const noise = randomFillSync(new Uint8ClampedArray(edge * edge * 4)).map((value, index) =>
    index % 4 === 3 ? 255 : value,
  )
  canvas.getContext('2d').putImageData(new ImageData(noise, edge, edge), 0, 0)
  // The photo becomes text inside the SVG, so the widget carries all of it and needs no file.
  const photo = canvas.toDataURL('image/png')
  const svgContent = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><image width="100" height="100" href="${photo}"/><text y="50">Logo</text></svg>`
  return { type: 'svg-animation', id: 'logo', position: 'top-right', svgContent, width: 200, height: 200 }
}
