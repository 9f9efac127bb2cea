/*
 * Runs the app on three simulated displays and follows which page fills which of them through F5,
 * assigned outputs, an unplugged projector, a lost editor page and a new programme. A display is
 * recognised by the size of the page on it, and the number of lit screens shows whether a page
 * joined another or replaced it. The tests share one app and one operator, and the later ones
 * start from the screens that were left lit before them, so their order matters.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, STAGE, writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

/** A church with a projector and a small monitor for its singers, which stands before it in the system's list. */
const SINGERS_FIRST = '{0,0 1600x1000 label=Desk}{1600,0 1024x768 label=Stage}{2624,0 1920x1080 label=Hall}'

let folder: string
let app: Selvane
let operator: Operator

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-seats-'))
  const { file } = await writeSampleProgram(folder)
  app = await Selvane.startSignedIn({ args: [file], screens: SINGERS_FIRST })
  operator = await Operator.sitsDownAt(app)
})
// The app is undefined when the setup failed early, and the folder still has to go. It goes last,
// because the app has a file from it open.
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * The three displays differ in size, so 1920 by 1080 can mean the hall alone. It is polled, since
 * a window takes a moment to move.
 */
const isOnHalls = (screen: OutputPage) =>
  expect.poll(() => screen.size()).toEqual({ width: 1920, height: 1080 })

async function pressesF5(): Promise<void> {
  // The second half of a double press closes no screen.
  await new Promise((resolve) => setTimeout(resolve, 600))
  await operator.press('F5')
}

async function puts(output: string, display: string): Promise<void> {
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('combobox', { name: output }).click()
  const list = operator.editor.locator('.ant-select-dropdown:visible')
  // More text follows the display's name in the title, hence the pattern with a space after it.
  // The list is looked up in the whole page, because the select renders its options outside the
  // panel.
  await list.getByTitle(new RegExp(`^${display} `)).click()
  await operator.closesOutputPanel()
}

/** How many screens are lit. */
const lit = () => app.pages.filter((page) => page.url().includes('/projector.html')).length

test('F5 lights the hall, also where the singers’ display comes first, and their own output joins it', async () => {
  // This leaves the hall for F5, although Stage is the first display after the desk.
  await puts('领唱返送', 'Stage')
  await operator.press('F5')
  const hall = await operator.output()
  await isOnHalls(hall)
  await hall.shows({ text: '欢迎\n崇拜十点开始\n请把手机调成静音' })
  const { isStillThere } = await hall.marks('.slide-content-layer.current')
  await operator.editor.getByRole('button', { name: '打开所有投影' }).click()
  const stage = await operator.output(STAGE)
  await stage.shows({ background: 'rgb(16, 20, 28)' })
  // It has never been dark in between.
  expect([await isStillThere(), lit()]).toEqual([true, 2])
  await isOnHalls(hall)
})

test('an output that was put on the hall’s display by mistake gives it back to F5’s page', async () => {
  await operator.opensOutput('主堂', 'Hall')
  const hall = await operator.output(HALL)
  await isOnHalls(hall)
  // Two were lit before as well, so the output has taken the place of F5's page and didn't open
  // beside it.
  expect(lit()).toBe(2)
  await puts('主堂', 'Stage')
  const single = await operator.output()
  await isOnHalls(single)
  await single.shows({ text: '欢迎\n崇拜十点开始\n请把手机调成静音' })
  expect(lit()).toBe(2)
})

test('the page goes to the hall when its projector is switched on after F5', async () => {
  await pressesF5()
  await expect.poll(lit).toBe(0)
  await puts('主堂', 'Hall')
  await app.unplugs('Hall')
  // A cable that goes only after F5 is waited for.
  const countDisplays = () => operator.editor.evaluate(async () => (await church.getDisplays()).length)
  // One of three displays has to be gone for the app before F5 is pressed, or F5 could still
  // choose the hall.
  await expect.poll(countDisplays).toBe(2)
  await operator.press('F5')
  // Somebody sees it at least, on what is meant for the singers.
  const single = await operator.output()
  await expect.poll(() => single.size()).toEqual({ width: 1024, height: 768 })
  // The same place and size as at the start: 2624 is 1600 plus 1024, the widths of the two
  // displays before it.
  await app.plugsIn('Hall', 2624, 1920, 1080)
  await isOnHalls(single)
  expect(lit()).toBe(1)
})

test('the screens go on while the editor’s page is gone', async () => {
  await app.losesEditorPage()
  // The former operator holds the page that is gone, so the keys here and in the last test need a
  // new one.
  operator = await Operator.sitsDownAt(app)
  await isOnHalls(await operator.output())
  await operator.press('ArrowDown')
  await (await operator.output()).shows({ header: '脚前的灯 1 / 3' })
  expect(lit()).toBe(1)
})

test('another programme leaves the hall lit', async () => {
  const single = await operator.output()
  await operator.press('ControlOrMeta+n')
  // The singers' tab belongs to the former programme. Once it is gone, the new one is in place.
  await expect.poll(() => operator.editor.getByRole('tab', { name: /^领唱返送/ }).count()).toBe(0)
  // Longer than the windows take to follow.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  // The count would also be 1 if the page had been closed and another opened, so the very same
  // page is asked, too.
  expect([lit(), single.page.isClosed()]).toEqual([1, false])
  await single.shows({ header: '脚前的灯 1 / 3' })
})
