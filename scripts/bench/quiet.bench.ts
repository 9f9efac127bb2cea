// What a service costs while nobody touches it: a small computer without a fan stands in the hall for hours.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Widget } from '../../bridge/records/widgets'
import { createDefaultWidget } from '../../renderer/program/widgets'
import { Operator } from '../../tests/support/operator'
import { writeSampleProgram } from '../../tests/support/sample-program'
import { Selvane } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow } from './figures'

const WATCHED_MS = amount(20_000, 500)
/** Pages fade in, pictures are decoded, the editor reads what it needs later. */
const SETTLED_MS = amount(10_000, 500)

export async function benchQuiet(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  const program = await Selvane.startSignedIn({ args: [(await writeSampleProgram(folder)).file] })
  try {
    const operator = await Operator.sitsDownAt(program)
    await operator.opensOutput('主堂', 'Hall')
    await operator.opensOutput('领唱返送', 'Stage')
    await operator.editor.evaluate(() => church.openProjector())
    const project = (widgets: readonly Widget[], isRunning = false) =>
      operator.editor.evaluate(
        ([widgets, isRunning]) => {
          const widgetStates = Object.fromEntries(
            widgets.map(({ id }) => [id, { isRunning, remainingTime: 600 }]),
          )
          const page = { type: 'announcement', title: '', content: '欢迎', widgets, widgetStates } as const
          for (const output of ['hall', 'stage']) church.projectSlideTo(output, page as never)
          church.projectSlide(page as never)
        },
        [widgets, isRunning] as const,
      )
    const widget = (type: Widget['type']) => [
      { ...createDefaultWidget(type)!, id: 'w', text: '欢迎' } as Widget,
    ]

    const shares: Record<string, string> = {}
    for (const [name, widgets] of Object.entries({
      still: [],
      countdown: widget('countdown'),
      clock: widget('clock'),
      marquee: widget('marquee'),
    })) {
      await project(widgets, name === 'countdown')
      await wait(SETTLED_MS)
      const before = program.workedSeconds
      await wait(WATCHED_MS)
      const share = ((program.workedSeconds - before) * 1000) / WATCHED_MS
      shares[name] = `${(100 * share).toFixed(1)} %`
    }
    return [
      {
        what: 'a page that stands still on three outputs, of one core',
        ours: shares.still,
        yardstick: 'nothing to draw',
        aim: 'below 1 %',
      },
      {
        what: 'a running countdown on three outputs',
        ours: shares.countdown,
        yardstick: `a clock ${shares.clock}, a marquee ${shares.marquee}`,
        aim: 'as a clock',
      },
    ]
  } finally {
    await program.dispose()
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
