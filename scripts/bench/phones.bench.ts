// From the operator's key to the new text on a hundred phones, beside the projector window.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { ProjectionData } from '../../bridge/records'
import { TestPhone } from '../../main/sync/phone.fixture'
import { Operator } from '../../tests/support/operator'
import { openPhoneBrowser, Phone } from '../../tests/support/phone'
import { HALL } from '../../tests/support/sample-program'
import { Selvane, until } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'
import { measureMemory, signed, stepThrough, timeStep, watch, writeLongProgram } from './steps'

/**
 * Measures how much later a page appears on phones than in the projector window, and whether
 * memory grows over a very long service. Two phones are real browser pages, and the rest are bare
 * connections that only take messages in. All follow the same profile, so one key press reaches
 * the window and every phone. After the timed steps, sendPages sends two equal runs of pages past
 * the editor's keys, and memory is compared before and after the second.
 */
const PHONES = amount(100, 3)
/** These draw the page too; a hundred browsers would only measure this computer. */
const DRAWN = 2
/**
 * Five more steps come first and are not counted.
 */
const STEPS = amount(40, 2)
const LONG_SERVICE = amount(10_000, 20)

export async function benchPhones(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  const browser = await openPhoneBrowser()
  const program = await Selvane.startSignedIn({ args: [await writeLongProgram(folder)] })
  // Stands outside the try block, so that those already connected can leave if something fails
  // halfway.
  const listeners: TestPhone[] = []
  try {
    const operator = await Operator.sitsDownAt(program)
    await operator.opensOutput('主堂', 'Hall')
    const { page: wall } = await operator.output(HALL)
    const { port } = await operator.editor.evaluate(() => sync.start(0))
    const phones = await Promise.all(
      Array.from({ length: DRAWN }, () => Phone.scans(browser, `http://127.0.0.1:${port}/`)),
    )
    for (const { page } of phones) await page.getByLabel('选择 Profile').selectOption(HALL)
    // The drawn phones are part of the hundred, which leaves 98 to connect here, one after
    // another.
    while (listeners.length < PHONES - DRAWN) {
      const phone = await TestPhone.connect(port)
      phone.send({ type: 'subscribe', mode: 'projector', profileId: HALL })
      listeners.push(phone)
    }
    // Subscribing gives no answer to wait for, so the service is stepped through until the phone
    // that connected last has a page with content. Messages without data or content do not count.
    await until('pages on their way to phones', async () => {
      await stepThrough(operator.editor, 8, 100)
      return listeners.at(-1)?.received.some(({ data }) => (data as ProjectionData | null)?.content)
    })

    // The window has to come first: the times come back in this order and are taken apart by it
    // below.
    const setting = { keys: operator.editor, screens: [wall, ...phones.map(({ page }) => page)] }
    await watch(setting)
    const times = { wall: [] as number[], phones: [] as number[] }
    for (let step = -5; step < STEPS; step++) {
      // Emptied before the step, so that the check after it sees only messages of this step.
      for (const { received } of listeners) received.length = 0
      const [onWall, ...onPhones] = await timeStep(setting)
      // These phones are not timed, but each must have got something by the time the drawn ones
      // show the text. Otherwise the figure would stand for fewer phones than it says.
      if (listeners.some(({ received }) => received.length === 0)) throw new Error('A phone missed a page')
      if (step < 0) continue
      times.wall.push(onWall)
      // The slower of the drawn phones counts.
      times.phones.push(Math.max(...onPhones))
    }

    // As after any long service: what is loaded once is there.
    await sendPages(operator.editor, LONG_SERVICE)
    const before = await measureMemory(program, { keys: operator.editor, screens: [phones[0].page] })
    await sendPages(operator.editor, LONG_SERVICE)
    const after = await measureMemory(program, { keys: operator.editor, screens: [phones[0].page] })
    // Both measurements cover the same parts, which are matched by name: 210 MB before and 214 MB
    // after is a growth of 4.
    const growth = Object.entries(after).map(([part, size]) => `${part} ${signed(size - before[part])} MB`)
    return [
      {
        what: `from the key to the new text on the last of ${PHONES} phones, median`,
        ours: `${median(times.phones).toFixed(1)} ms`,
        yardstick: `projector window ${median(times.wall).toFixed(1)} ms`,
        aim: 'at most 100 ms more',
      },
      {
        what: `memory taken by ten thousand pages on ${PHONES} phones`,
        ours: growth.join(', '),
        yardstick: Object.entries(before)
          .map(([part, size]) => `${part} ${size.toFixed(0)} MB`)
          .join(', '),
        aim: 'level',
      },
    ]
  } finally {
    // Phones and browser go first, then the program they are connected to, and the folder last.
    for (const phone of listeners) phone.leave()
    await browser.close()
    await program.dispose()
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Straight to the phones: the editor's own steps are measured beside the screens. */
function sendPages(editor: Page, count: number): Promise<void> {
  // The function runs inside the editor page and sees nothing of this file, so count and profile
  // are handed over as arguments. One call sends all pages, without a trip to the page for each.
  return editor.evaluate(
    async ({ count, profileId }) => {
      for (let page = 0; page < count; page++) {
        // The number makes each page differ from the one before, so none is a mere repeat.
        const content = `第 ${page + 1} 页\n照亮我今天要走的路`
        const data = { type: 'lyrics', title: '脚前的灯', content, style: {} } as ProjectionData
        await sync.updateProjectorStateForProfile(profileId, data)
      }
    },
    { count, profileId: HALL },
  )
}
