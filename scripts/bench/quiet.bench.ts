// What a service costs while nobody touches it: a small computer without a fan stands in the hall for hours.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import type { Widget } from '../../bridge/records/widgets'
import { createDefaultWidget } from '../../renderer/program/widgets'
import { findChromium } from '../../shell/browser/find'
import { Operator } from '../../tests/support/operator'
import { writeSampleProgram } from '../../tests/support/sample-program'
import { Selvane, until } from '../../tests/support/selvane'
import { shareOfCore } from '../../tests/support/share-of-core'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow } from './figures'

/**
 * Processor use is counted for this long once a settling time is over, for our own outputs and for
 * the bare pages alike, so that the shares can be compared.
 */
const WATCHED_MS = amount(20_000, 500)
/** Pages fade in, pictures are decoded, the editor reads what it needs later. */
const SETTLED_MS = amount(10_000, 500)
/** After half an hour of service nothing is left to clear up. Here that takes its time. */
const RESTED_MS = amount(150_000, 500)
/** Each output reads a hundred font files ahead, for which only the long form waits. */
const FONTS_TO_COME = amount(0, 1000)
const FONTS_MS = 120_000

/**
 * Takes a fraction of one core: 0.0123 becomes "1.2 %".
 */
const percent = (share: number) => `${(100 * share).toFixed(1)} %`

export async function benchQuiet(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  const program = await Selvane.startSignedIn({ args: [(await writeSampleProgram(folder)).file] })
  try {
    const operator = await Operator.sitsDownAt(program)
    await operator.opensOutput('主堂', 'Hall')
    await operator.opensOutput('领唱返送', 'Stage')
    await operator.editor.evaluate(() => church.openProjector())
    // The function inside evaluate runs in the editor's page and sees nothing of this scope, so
    // the widgets and the flag travel as arguments.
    const project = async (widgets: readonly Widget[], isRunning = false) =>
      (await program.editor()).evaluate(
        ([widgets, isRunning]) => {
          // The states are keyed by widget id. With no widgets this is an empty object, which is
          // what the still page gets.
          const widgetStates = Object.fromEntries(
            widgets.map(({ id }) => [id, { isRunning, remainingTime: 600 }]),
          )
          const page = { type: 'announcement', title: '', content: '欢迎', widgets, widgetStates } as const
          // The same page goes to both named outputs and then through projectSlide, so one call of
          // project changes what is shown everywhere before a measurement begins.
          for (const output of ['hall', 'stage']) church.projectSlideTo(output, page as never)
          church.projectSlide(page as never)
        },
        [widgets, isRunning] as const,
      )
    // One widget in a list, with a fixed id that project uses as the key of its state. The text is
    // set for each type, whether it shows one or not, hence the cast.
    const widget = (type: Widget['type']) => [
      { ...createDefaultWidget(type)!, id: 'w', text: '欢迎' } as Widget,
    ]

    // Reading fonts is work, too. Were it still going on, it would be counted as the cost of a
    // page that stands still.
    await until('all fonts', () => haveAllFonts(program), FONTS_MS)
    const shares: Record<string, string> = {}
    // The entries run in this order, one after another, and each page replaces the one before. The
    // still page comes first and rests longest, so the work of starting up has ebbed away before
    // the widgets have their turn.
    for (const [name, widgets] of Object.entries({
      still: [],
      countdown: widget('countdown'),
      clock: widget('clock'),
      marquee: widget('marquee'),
    })) {
      // The countdown alone is projected as running.
      await project(widgets, name === 'countdown')
      const settledMs = name === 'still' ? RESTED_MS : SETTLED_MS
      shares[name] = percent(await program.shareWhileAlone(settledMs, WATCHED_MS))
    }
    // The rows are built from top to bottom, so the browser with four still pages is closed again
    // before the one with three moving pages starts.
    return [
      {
        what: 'a page that stands still on three outputs, of one core',
        ours: shares.still,
        yardstick: `four bare pages ${percent(await watchBarePages(4, 0))}`,
        aim: 'below 1 %',
      },
      {
        what: 'a running countdown on three outputs',
        ours: shares.countdown,
        yardstick: `a clock ${shares.clock}`,
        aim: 'as a clock',
      },
      {
        what: 'a marquee on three outputs, two of them seen in the preview',
        ours: shares.marquee,
        yardstick: `three bare pages ${percent(await watchBarePages(3, 60_000))}`,
        aim: 'the same and the preview',
      },
    ]
  } finally {
    // The program goes first, as its file lies in the folder that is removed last.
    await program.dispose()
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * A font that failed to load counts as done, or a single broken file would hold up the wait until
 * its time is over.
 */
async function haveAllFonts(program: Selvane): Promise<boolean> {
  const outputs = program.pages.filter((page) => page.url().includes('/projector.html'))
  const toCome = await Promise.all(
    outputs.map((page) =>
      page.evaluate(
        () =>
          [...document.fonts].filter(({ status }) => status === 'unloaded' || status === 'loading').length,
      ),
    ),
  )
  return toCome.every((count) => count <= FONTS_TO_COME)
}

/** One line of text on each page of an empty browser, which moves it by itself for that long. */
async function watchBarePages(pages: number, duration: number): Promise<number> {
  // A launched server gives access to its process, whose id shareOfCore needs; a browser from a
  // plain launch doesn't offer it.
  const server = await chromium.launchServer({ executablePath: findChromium() })
  try {
    const browser = await chromium.connect(server.wsEndpoint())
    for (let count = 0; count < pages; count++) {
      const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } })
      // A duration of 0 also makes the iterations 0, so the animation is over at once and the text
      // stands still. With 60,000 the text crosses the page once a minute without end.
      await page.setContent(`<body style="background: black; color: white; font-size: 32px"><p>欢迎</p><script>
        const frames = [{ transform: 'translateX(100%)' }, { transform: 'translateX(-100%)' }]
        document.querySelector('p').animate(frames, { duration: ${duration}, iterations: ${duration && 'Infinity'} })</script>`)
    }
    await wait(SETTLED_MS)
    return await shareOfCore(server.process().pid!, WATCHED_MS)
  } finally {
    await server.close()
  }
}
