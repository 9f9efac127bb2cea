// How soon the editor answers in a programme far longer than any service, beside the same steps in a short one.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Slide } from '../../bridge/records'
import { DEFAULT_STYLE } from '../../renderer/program/style'
import { SAMPLE_OUTPUTS, writeProgram } from '../../tests/support/sample-program'
import { Selvane } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'

const ROUNDS = amount(40)
/**
 * These rounds get negative numbers and are thrown away: with 5 and 40 the loop runs from -5 to 39
 * and keeps 0 to 39.
 */
const WARM_UP = amount(5, 0)

/**
 * The keys are the texts of the rows, the values the names by which timeAction finds the step in
 * the page.
 */
const ACTIONS = {
  'a step to the next section of the song': 'step',
  'a click on another item': 'select',
  'dragging an item over another one': 'dragOver',
  'dropping it there': 'drop',
} as const

type Action = (typeof ACTIONS)[keyof typeof ACTIONS]

/**
 * Keeps two programs open at once, one with a long programme and one with a short one, and times
 * each action in both by turns.
 */
export async function benchEditor(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  const programs: Selvane[] = []
  const open = async (items: number, sections: number): Promise<Page> => {
    const file = await writeSongs(join(folder, `${items}.qz`), items, sections)
    const program = await Selvane.startSignedIn({ args: [file] })
    // Noted before anything else is awaited, so that the program is closed at the end even if its
    // editor never appears.
    programs.push(program)
    const page = await program.editor()
    // An item marked as current shows that the programme is loaded and drawn; before that there
    // would be no rows to act on.
    await page.locator('li[aria-current]').waitFor()
    return page
  }
  try {
    const long = await open(300, 100)
    // Three items are the least that will do, since dragging over alternates between the second
    // and the third row.
    const short = await open(3, 4)
    const rows: BenchRow[] = []
    for (const [what, action] of Object.entries(ACTIONS)) {
      const times = { long: [] as number[], short: [] as number[] }
      // Side by side in each round, so that a busy moment of the machine meets both.
      for (let round = -WARM_UP; round < ROUNDS; round++) {
        // The entries are awaited in order, so the two programs never work on a measured step at
        // the same time.
        const [slow, quick] = [
          await long.evaluate(timeAction, { action, round }),
          await short.evaluate(timeAction, { action, round }),
        ]
        if (round < 0) continue
        times.long.push(slow)
        times.short.push(quick)
      }
      rows.push({
        what: `${what}, among 300 items`,
        ours: `${median(times.long).toFixed(1)} ms`,
        yardstick: `among 3 items ${median(times.short).toFixed(1)} ms`,
        aim: 'at most 50 ms and 1.1 times the short one',
      })
    }
    return rows
  } finally {
    for (const program of programs) await program.dispose()
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Songs of four sections, but the first one has more. */
function writeSongs(file: string, items: number, sections: number): Promise<string> {
  // Only the first song takes the given number of sections. The long programme thus has 100 + 299
  // × 4 = 1296 of them, the short one 12.
  const song = (_: unknown, index: number): Slide => ({
    type: 'lyrics',
    id: `song-${index}`,
    title: `第 ${index + 1} 首`,
    sections: Array.from(
      { length: index === 0 ? sections : 4 },
      (_, section) => `第 ${section + 1} 段\n你是灯`,
    ),
    currentSection: 0,
  })
  return writeProgram(file, {
    program: Array.from({ length: items }, song),
    defaultStyle: DEFAULT_STYLE,
    profiles: SAMPLE_OUTPUTS,
    displayAssignments: {},
  })
}

/** Runs in the page. Answers the milliseconds from the event to the picture that shows its effect. */
async function timeAction({ action, round }: { action: Action; round: number }): Promise<number> {
  // A frame callback runs before the browser paints. The message sent from it arrives as a task of
  // its own, normally after that painting, so the time includes layout and drawing.
  const afterPainting = () =>
    new Promise<void>((resolve) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve()
        port2.postMessage('')
      })
    })
  // Looked up anew in each call, so the positions below mean the order on the screen now, whatever
  // earlier drops have changed.
  const rows = document.querySelectorAll('li[draggable]')
  const isEven = round % 2 === 0
  // Each event gets a new DataTransfer, so nothing put into it at dragstart reaches the later
  // events.
  const drag = (type: string, row: Element) =>
    row.dispatchEvent(
      new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer: new DataTransfer() }),
    )

  const act: Record<Action, () => void> = {
    // Forward in even rounds and back in odd ones, so the steps go to and fro between neighbouring
    // sections and do not run into the end of the song.
    step: () => {
      const key = isEven ? 'ArrowRight' : 'ArrowLeft'
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    },
    // Alternates between the first two rows, so that each counted click goes to another item than
    // the click before it.
    select: () => (rows[isEven ? 1 : 0] as HTMLElement).click(),
    dragOver: () => drag('dragover', rows[isEven ? 1 : 2]),
    drop: () => drag('drop', rows[1]),
  }
  // Picking the item up is preparation: it is done and painted before the clock starts.
  if (action === 'dragOver' || action === 'drop') {
    drag('dragstart', rows[0])
    await afterPainting()
  }
  // Starts just after a painting, so that work left over from before is not counted with the
  // action.
  await afterPainting()
  const start = performance.now()
  act[action]()
  await afterPainting()
  const time = performance.now() - start
  // Ends the drag after the clock has stopped, so that the next round can begin a new one.
  if (action === 'dragOver') drag('dragend', rows[0])
  return time
}
