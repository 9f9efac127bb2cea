/*
 * Takes away parts of a running app, from single pages to the whole browser, and checks that the
 * editor and two outputs come back with the service where it was. The setup opens a sample program
 * and one output each for the hall and the stage. After a loss everybodyLooksAgain fetches the
 * operator and both outputs anew, because the old page objects are dead. The tests run as one
 * service: the song and the page that one leaves on the screens are what the next expects.
 */
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ProgramDocument } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { SETTINGS_KEY } from '../renderer/system/page-storage'
import { instanceAddress } from '../shell/system/instance'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, STAGE, writeProgram, writeSampleProgram } from './support/sample-program'
import { launch, Selvane, until } from './support/selvane'

let folder: string
let file: string
let app: Selvane
let operator: Operator
let hall: OutputPage
let stage: OutputPage

/** The program starts for the first time with a file that is opened while it is still starting. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-faults-'))
  file = (await writeSampleProgram(folder)).file
  const userData = join(folder, 'user-data')
  const starting = Selvane.startSignedIn({ userData })
  // Waits for the address of the starting program, so that the second launch meets a program that
  // is already there.
  await until('the first sign of the program', () => existsSync(instanceAddress(userData)))
  const second = launch(userData, { args: [file] })
  // The second process hands its file over and ends without an error; the first one goes on and
  // opens it.
  expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0)

  app = await starting
  operator = await Operator.sitsDownAt(app)
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  await everybodyLooksAgain()
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

async function everybodyLooksAgain(): Promise<void> {
  operator = await Operator.sitsDownAt(app)
  hall = await operator.output(HALL)
  stage = await operator.output(STAGE)
}

async function countdownsAgree(): Promise<void> {
  const [inEditor, inHall] = [operator.editor, hall.page].map((page) =>
    page.locator('.widget-countdown-time'),
  )
  const read = () => Promise.all([inEditor.textContent(), inHall.textContent()])
  // The windows may be back so soon that the first second still stands there.
  await until('the same second in both', async () => {
    const [one, other] = await read()
    // 10:00 is the full time of 600 seconds. Two windows that both stand there agree without
    // showing that either of them runs.
    return one === other && one !== '10:00'
  })
}

test('a crash of the editor leaves the screens alone, and the service goes on where it was', async () => {
  await operator.choosesItem('脚前的灯')
  await operator.press('ArrowDown')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  await operator.renames('周报', '本周周报')
  await operator.startsCountdown()
  // The crash may come only when the started countdown is in the working copy, because the new
  // page is built from that copy.
  await operator.isSafeFromCrashes('"isRunning":true,"remainingTime":600')
  await app.losesEditorPage()
  await everybodyLooksAgain()
  await expect.poll(() => operator.currentItem.textContent()).toContain('脚前的灯')
  await operator.item('本周周报').waitFor()
  await countdownsAgree()
  // The new page knows what people see: the list tells it, and a song that is looked up begins with its first page.
  await operator.currentItem.getByText('投影中').waitFor()
  await operator.item('圣餐礼文').click()
  await operator.press('ArrowDown')
  await hall.shows({ header: '圣餐礼文 1 / 2' })
  await operator.item('脚前的灯').click()
  await operator.press('ArrowDown', 'ArrowDown')
  await hall.shows({ header: '脚前的灯 3 / 3' })
  await stage.shows({ header: '脚前的灯 3 / 3' })
})

test('when the system takes the memory of every page, all of them come back', async () => {
  // Sections count from zero here, so 2 is the page that the screens call 3 / 3.
  await operator.isSafeFromCrashes('"currentSection":2')
  // Since this page was projected.
  const restartedAt = Date.now()
  // The time is taken before the restart, so a later start in the working copy can only be the new
  // countdown. An older copy would bring the windows back with the old one.
  await operator.restartsCountdown()
  await until('the countdown that runs anew, for the windows that come back', () =>
    operator.editor.evaluate(
      async (since) => (await workingCopy.recover())?.countdowns.some(({ startedAt }) => startedAt > since),
      restartedAt,
    ),
  )
  await app.losesPages()
  await everybodyLooksAgain()
  await hall.shows({ header: '脚前的灯 3 / 3' })
  await countdownsAgree()
  await stage.shows({ header: '脚前的灯 3 / 3' })
})

test('when the browser itself is killed, every window comes back with its page', async () => {
  await operator.press('ArrowUp')
  await stage.shows({ header: '脚前的灯 2 / 3' })
  await operator.isSafeFromCrashes('"currentSection":1')
  await app.losesBrowser()
  await everybodyLooksAgain()
  await hall.shows({ header: '脚前的灯 2 / 3', background: 'waves.mp4' })
  await stage.shows({ header: '脚前的灯 2 / 3' })
  // The windows must fill their displays again, each with its own size, and not just show the
  // right page.
  await expect.poll(() => hall.size()).toEqual({ width: 1920, height: 1080 })
  await expect.poll(() => stage.size()).toEqual({ width: 1024, height: 768 })
  await operator.press('ArrowDown')
  await hall.shows({ header: '脚前的灯 3 / 3' })
  await stage.shows({ header: '脚前的灯 3 / 3' })
})

test('an output that hangs is reported, and holds up nobody', async () => {
  const panel = await operator.opensOutputPanel()
  // The call gives back a function that lets the page go on. Until then the stage has to follow
  // the operator alone.
  const goesOn = await hall.hangs()
  await panel.getByText('无响应').waitFor()
  await operator.closesOutputPanel()
  await operator.press('ArrowUp')
  await stage.shows({ header: '脚前的灯 2 / 3' })
  await goesOn()
  // The hall catches up with the page that was turned while it hung, without another key.
  await hall.shows({ header: '脚前的灯 2 / 3' })
  await (await operator.opensOutputPanel()).getByText('无响应').waitFor({ state: 'hidden' })
  await operator.closesOutputPanel()
})

test('an output closed by its own window counts as closed, and opens again with the current page', async () => {
  await hall.page.close({ runBeforeUnload: true })
  // A close that runs the page's own unload handlers does not wait for the end, so the closing is
  // polled.
  await expect.poll(() => hall.page.isClosed()).toBe(true)
  await operator.opensOutput('主堂', 'Hall')
  hall = await operator.output(HALL, hall)
  await hall.shows({ header: '脚前的灯 2 / 3' })
})

test('a programme that can not be drawn leaves the one before it in its place', async () => {
  const clock: ProgramDocument = {
    program: [{ type: 'announcement', id: 'clock', title: '时钟', content: '' }],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
    globalWidgets: [{ id: 'w', type: 'clock', position: 'center', format: '24h', showSeconds: true }],
  }
  const clockFile = await writeProgram(join(folder, '时钟.qz'), clock)
  // Twice, as anybody would try.
  for (let attempt = 1; attempt <= 2; attempt++) {
    // The fault lives in the page and is gone when the page loads anew, so each attempt has to put
    // it in again.
    await operator.editor.evaluate(() => {
      Date.prototype.getHours = () => {
        throw new Error('a fault in drawing a clock')
      }
    })
    // The wait is set up before the launch; otherwise a quick load could pass unnoticed.
    const newStart = operator.editor.waitForEvent('load')
    launch(app.userData, { args: [clockFile] })
    await newStart
    await hearNotice(operator.editor, '“时钟.qz”无法显示，已回到之前的流程单')
    await operator.item('脚前的灯').waitFor()
  }
  // The outputs still follow the program that was there before, from page 2 to page 3.
  await operator.press('ArrowDown')
  await stage.shows({ header: '脚前的灯 3 / 3' })
})

test('damaged settings and lists cost themselves only', async () => {
  // The stored text breaks off in the middle of a word and can not be parsed.
  await operator.editor.evaluate((key) => localStorage.setItem(key, '{"state":{"prefer'), SETTINGS_KEY)
  // The program must have ended before its list is overwritten, or it could write its own version
  // over the damaged one.
  await app.quit()
  const recentFiles = join(app.userData, 'recent-files.json')
  // The name has to be in the list now, so that finding it again at the end shows that the list
  // was built anew.
  expect(await readFile(recentFiles, 'utf8')).toContain('主日崇拜.qz')
  await writeFile(recentFiles, '[{"filePath": "/srv')
  // The first 5000 bytes of a good program file, so that it begins rightly and then breaks off.
  const damaged = await app.writeFile('damaged.qz', (await readFile(file)).subarray(0, 5000))

  app = await app.restart([damaged])
  const editor = await app.editor()
  // Ant Design may put a space between the two characters of a button, so the pattern allows for
  // one.
  await editor.getByRole('button', { name: /放\s?弃/ }).click()
  await editor.getByText('流程单为空').waitFor()
  // Whom the program has met before stood in the settings, but whoever has left work behind is no newcomer.
  await expect.poll(() => editor.getByRole('dialog').count()).toBe(0)
  await app.answerDialogs({ filePaths: [file] })
  await editor.getByRole('button', { name: '打开流程单' }).click()
  operator = await Operator.sitsDownAt(app)
  await expect.poll(() => readFile(recentFiles, 'utf8')).toContain('主日崇拜.qz')
})

test('when nobody reads its messages any more, the program goes on', async () => {
  app.losesLogReader()
  // The browser is lost after the log's reader has gone, so whatever the program reports about it
  // finds nobody. The tabs show that the editor came back nevertheless.
  await app.losesBrowser()
  await (await app.editor()).getByRole('tablist').first().waitFor()
})
