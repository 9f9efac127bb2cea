/*
 * Puts three emulated devices on the sync service of one running app and compares what they show
 * with the hall's window, in both directions: the operator turns pages for them, and they turn
 * pages on the wall. The first test starts the service and signs the devices in, and the later
 * ones go on with those connections, so the order matters. The password changes from "lamp" to
 * "oil" on the way. At the end a service is sent in through the upload page, and the app is killed
 * and started again.
 */
import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { ANDROID_LYING, IPHONE, openPhoneBrowser, Phone, TABLET_LYING, useFreePort } from './support/phone'
import { HALL, writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

let folder: string
let file: string
let app: Selvane
let browser: Browser
let operator: Operator
/**
 * A locator looks for its element each time it is used, so this one stays good while the dialog
 * closes and opens.
 */
let panel: Locator
/**
 * Read from the panel once the service runs, and needed again for the upload page. It has no value
 * before the first test.
 */
let address: string
let wall: OutputPage
/** in the back row, with the preacher, and with who leads the singing */
let [reader, preacher, singer]: Phone[] = []

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-phones-'))
  ;({ file } = await writeSampleProgram(folder))
  browser = await openPhoneBrowser()
  // Its films were chosen on this computer: others don't go out to phones.
  const userData = join(folder, '.user-data')
  await cp(join(folder, 'chosen-files.json'), join(userData, 'chosen-files.json'))
  app = await Selvane.startSignedIn({ args: [file], userData })
  operator = await Operator.sitsDownAt(app)
  await useFreePort(operator.editor)
  panel = operator.editor.getByRole('dialog', { name: '网页同步' })
  await operator.opensOutput('主堂', 'Hall')
  wall = await operator.output(HALL)
})
afterAll(async () => {
  await browser?.close()
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * The title of the first item and the lines of its content, joined as a screen shows them.
 */
const WELCOME = '欢迎\n崇拜十点开始\n请把手机调成静音'

/** Runs in the phone's page. */
async function steerFilm(message: object): Promise<void> {
  // Playwright sends only the text of this function to the page, so it can use nothing from this
  // module. That is why the password is written out again here: it has to be the one the first
  // test sets.
  const socket = new WebSocket(`ws://${location.host}`)
  // Resolves with the first event of that type that comes after the call. An earlier one is
  // missed, so it has to be called before the event is due.
  const next = (type: string) =>
    new Promise((resolve) => socket.addEventListener(type, resolve, { once: true }))
  await next('open')
  socket.send(JSON.stringify({ type: 'auth', password: 'lamp' }))
  socket.send(JSON.stringify({ type: 'control', ...message }))
  // The service answers in order.
  socket.send(JSON.stringify({ type: 'subscribe' }))
  await next('message')
  await new Promise((resolve) => setTimeout(resolve, 200))
  socket.close()
}

/**
 * Takes the first match, as the same words may stand on the page more than once, and Playwright
 * refuses to wait for a locator with several matches.
 */
const says = (phone: Phone, text: string) => phone.page.getByText(text).first().waitFor()

test('phones of every shape scan the code and see the page that fits them; a wrong password shows nothing', async () => {
  await operator.choosesItem('脚前的灯')
  await operator.press('Control+Shift+Q')
  await panel.getByPlaceholder('留空则无需密码').fill('lamp')
  await panel.getByRole('button', { name: '启动同步服务' }).click()
  address = await panel.getByLabel('访问地址').inputValue()
  // Numbers and a port, with no slash at the end: the upload test puts "/upload" straight behind
  // it.
  expect(address).toMatch(/^http:\/\/[\d.]+:\d+$/)

  reader = await Phone.scans(browser, address, ANDROID_LYING)
  await reader.entersPassword('candle')
  await says(reader, '密码错误')
  // The song is on the wall at this moment, so its title would be in the page if anything were
  // given out before the password is right.
  expect(await reader.page.textContent('body')).not.toContain('脚前的灯')
  await reader.entersPassword('lamp')

  ;[preacher, singer] = await Promise.all(
    [IPHONE, TABLET_LYING].map((shape) => Phone.scans(browser, address, shape)),
  )
  await Promise.all([preacher, singer].map((phone) => phone.entersPassword('lamp')))
  // Counts the reader, the preacher and the singer. Waiting for all three makes sure that nobody
  // is still signing in when pages are compared.
  await panel.getByText('当前连接: 3 个设备').waitFor()
  await operator.press('Escape')
  await panel.waitFor({ state: 'hidden' })

  // What the wall really shows is the measure for the reader's phone, so words and background are
  // not written down a second time.
  const song = await wall.settled()
  expect(song.header).toBe('脚前的灯 1 / 3')
  await reader.shows(song)
  // The tablet gets the looks of the stage output, with the calm background and the words that
  // come next, although only the hall's window is open.
  await singer.shows({
    text: song.text,
    background: 'rgb(16, 20, 28)',
    next: '主啊 点亮我的心\n使我看见 使我跟随',
  })
})

test('a swipe and a tap turn the page on the wall, and every phone goes along', async () => {
  await reader.swipes(-120, 10)
  await wall.shows({ header: '脚前的灯 2 / 3' })
  await reader.shows(await wall.settled())
  await reader.swipes(10, -120)
  await preacher.switchesTo('预览')
  const cards = preacher.page.locator('main').getByRole('button')
  // Counted from zero, so this is the card of the third page and the wall has to come to 3 / 3.
  await cards.nth(2).tap()
  await wall.shows({ header: '脚前的灯 3 / 3' })
  await expect.poll(() => cards.nth(2).getAttribute('aria-current')).toBe('true')
  await singer.shows({ header: '脚前的灯 3 / 3' })
})

test('every page of the service looks the same on a phone as on the wall', async () => {
  await operator.choosesItem('欢迎')
  await wall.shows({ text: WELCOME })
  // Goes through the service until the operator reaches the photos, and ends there without
  // comparing them.
  while (!(await operator.currentItem.textContent())?.includes('短宣照片')) {
    const page = await wall.settled()
    await reader.shows(page)
    expect(await reader.hasBrokenPictures()).toBe(false)
    await operator.press('ArrowDown')
    // Waits until the wall has really changed, or the next round could read the old page again.
    // The two readings are compared as JSON text, by what they say. Two neighbouring pages that
    // read exactly alike would hold the loop up here.
    await expect.poll(async () => JSON.stringify(await wall.read())).not.toBe(JSON.stringify(page))
  }
})

test('a film runs in step on phones, silently, and a countdown goes on until the next service', async () => {
  await operator.choosesItem('山上的清晨')
  await reader.shows({ page: 'film.mp4' })
  // Marks the player before the film starts, so that a player put in its place would be noticed.
  const player = await reader.marks('.video-layer video')
  await operator.startsFilm()
  await expect
    .poll(async () => ({ isStillThere: await player.isStillThere(), runs: (await player.position()) > 0.5 }))
    .toEqual({ isStillThere: true, runs: true })
  // The seconds between the phone and the wall, whichever is ahead: 3.2 and 2.6 give 0.6. Both are
  // read at the same time, so that the reading itself adds little to the gap.
  const apart = async () => {
    const positions = await Promise.all(
      [reader, wall].map(({ page }) =>
        page.$eval('.video-layer video', (video: HTMLVideoElement) => video.currentTime),
      ),
    )
    return Math.abs(positions[0] - positions[1])
  }
  await expect.poll(apart).toBeLessThan(1)
  const { muted, videoWidth } = await reader.page.$eval('.video-layer video', (video: HTMLVideoElement) => ({
    muted: video.muted,
    videoWidth: video.videoWidth,
  }))
  // The width of a video is 0 until its data has been read, so 320 shows that the phone has really
  // loaded the film.
  expect([muted, videoWidth]).toEqual([true, 320])

  // Another program than our page may steer it, too.
  const asks = (message: object) => preacher.page.evaluate(steerFilm, message)
  const isPaused = () => wall.page.$eval('.video-layer video', (video: HTMLVideoElement) => video.paused)
  const position = () => wall.page.$eval('.video-layer video', (video: HTMLVideoElement) => video.currentTime)
  await asks({ action: 'video-pause' })
  await expect.poll(isPaused).toBe(true)
  await asks({ action: 'video-seek', seekTime: 60 })
  // With no decimals, anything less than half a second away from 60 is close enough.
  await expect.poll(position).toBeCloseTo(60, 0)
  // Whatever would take it back has done so by now.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  expect([await isPaused(), Math.round(await position())]).toEqual([true, 60])
  await asks({ action: 'video-play' })
  // While paused, the position was rounded to 60 and so was no more than about 60.5. Only a film
  // that runs again gets beyond that.
  await expect.poll(position).toBeGreaterThan(60.5)

  await operator.startsCountdown()
  const readTime = ({ page }: OutputPage) => page.textContent('.widget-countdown-time')
  await expect.poll(() => readTime(wall)).not.toBe('10:00')
  // Switching back, a phone finds the time as it is by now.
  await singer.switchesTo('预览')
  await singer.switchesTo('投影')
  // The two times are read one after the other or nearly so, and a second may pass between them. A
  // later round of the poll then finds them equal.
  await expect.poll(async () => (await readTime(singer)) === (await readTime(wall))).toBe(true)

  // A pause stops it where it is, also for a phone that comes back, and it goes on from there.
  await operator.pressesAtCountdown('暂停')
  const stopped = await readTime(wall)
  expect(stopped).toMatch(/^09:/)
  await singer.switchesTo('预览')
  await singer.switchesTo('投影')
  // Longer than a second, so a clock that still ran on any of the screens would show another time
  // by then.
  await new Promise((resolve) => setTimeout(resolve, 1200))
  const readAll = () => Promise.all([wall, reader, singer].map(readTime))
  expect(await readAll()).toEqual([stopped, stopped, stopped])
  await operator.pressesAtCountdown('开始')
  // Times of the same length with leading zeros can be compared as text: "09:41" comes before
  // "09:43". The short "09:0" comes before "09:00", so the whole ninth minute is let through.
  await expect
    .poll(async () => (await readAll()).every((time) => time! < stopped! && time! > '09:0'))
    .toBe(true)

  // In the next service it waits to be started, also for whoever comes late.
  await operator.beginsAnew()
  await operator.press('PageDown')
  await wall.shows({ text: WELCOME })
  await singer.switchesTo('预览')
  await singer.switchesTo('投影')
  await singer.shows({ text: WELCOME })
  // Again more than a second, so that a countdown that had started by itself would have left
  // 10:00.
  await new Promise((resolve) => setTimeout(resolve, 1200))
  expect([await readTime(wall), await readTime(singer)]).toEqual(['10:00', '10:00'])
})

test('the preacher reads the manuscript and turns the pages under the thumb', async () => {
  await operator.choosesItem('在光中行走')
  await operator.press('1', 'Enter')
  await says(preacher, '逐字稿')
  await preacher.page.getByRole('button', { name: '下一页' }).tap()
  await wall.shows({ text: '一、光照亮脚前的一步' })
  await preacher.page.getByRole('tab', { name: '幻灯片' }).tap()
  await preacher.page.getByRole('button', { name: /经文/ }).tap()
  await wall.shows({ text: '5神就是光，在他毫无黑暗。\n约翰一书 1:5 和合本' })
})

test('while the operator looks at a song and goes black, the preacher has the sermon in hand', async () => {
  const page = (name: string | RegExp) => preacher.page.getByRole('button', { name })
  await operator.item('脚前的灯').click()
  // The preacher's page turns the sermon although the operator has selected the song. The wall
  // moves back from the verse to the first point.
  await page(/一、光照亮/).tap()
  await wall.shows({ text: '一、光照亮脚前的一步' })
  await operator.press('F7')
  await expect.poll(() => wall.isEmpty()).toBe(true)
  // This tap also lights the wall again, which F7 had made black, and goes from the point to the
  // verse.
  await page('下一页').tap()
  await wall.shows({ text: '5神就是光，在他毫无黑暗。\n约翰一书 1:5 和合本' })
  // Being steered from a phone must not take the operator away from the item that was selected.
  expect(await operator.currentItem.textContent()).toContain('脚前的灯')
})

test('a dark wall leaves the phones dark', async () => {
  await operator.press('F7')
  await expect.poll(() => wall.isEmpty()).toBe(true)
  // The phones say that nothing is projected, and don't keep the page that was on before.
  for (const phone of [reader, singer]) await says(phone, 'Selvane尚未投影内容')
})

test('phones find their way back after a new password and after a stop of the service', async () => {
  await operator.choosesItem('欢迎')
  await operator.press('Control+Shift+Q')
  await panel.getByLabel('访问密码').fill('oil')
  await panel.getByRole('button', { name: '更新' }).click()
  for (const phone of [reader, preacher, singer]) {
    // A new password signs everybody out, and each phone has to type it before it sees a page
    // again.
    await says(phone, '请输入访问密码')
    await phone.entersPassword('oil')
  }
  await reader.shows({ text: WELCOME })

  await panel.getByRole('button', { name: '停止服务' }).click()
  for (const phone of [reader, preacher, singer]) await says(phone, '连接已断开')
  // Without a connection the phone keeps the last page it was given and shows the message along
  // with it.
  await reader.shows({ text: WELCOME })
  await panel.getByRole('button', { name: '启动同步服务' }).click()
  // They know each other, and nobody types the password again.
  for (const { page } of [reader, preacher, singer])
    await page.getByText('连接已断开').waitFor({ state: 'hidden' })
  await reader.shows({ text: WELCOME })
  await says(preacher, '请把手机调成静音')
})

test('a programme sent from a phone opens in the editor, and asks for a place when it is saved', async () => {
  const { page } = preacher
  // The preacher's phone leaves the page that follows the service, and the upload page asks for
  // the password on its own.
  await page.goto(`${address}/upload`)
  await page.getByPlaceholder('请输入访问密码').fill('oil')
  const send = (path: string) => page.setInputFiles('input[type=file]', path)
  // It is seen for three seconds only.
  const result = () => page.textContent('#result')
  // The first file is refused for its ending. The second has the right ending and fails only when
  // it is read, so both ways to go wrong are covered.
  await send(await app.writeFile('notes.txt', 'no programme'))
  await expect.poll(result).toBe('只支持 .qz 格式的流程单文件')
  await send(await app.writeFile('broken.qz', 'no programme'))
  await expect.poll(result).toContain('加载失败')
  await page.getByRole('button', { name: '选择文件' }).waitFor()
  // Neither of the two bad files has touched the service that is open in the editor.
  await operator.item('欢迎').waitFor()

  await operator.press('Escape')
  await panel.waitFor({ state: 'hidden' })
  // The new name is a change that was not saved, and it tells the operator's service from the one
  // in the file, where the item is still called 欢迎.
  await operator.renames('欢迎', '平安')
  // While people watch it waits, however often it is sent.
  for (const _ of [1, 2]) {
    await send(file)
    await expect.poll(result).toBe('流程单已加载 (8 个节目)')
    // The message of the second sending has the same words, so the first has to be gone before
    // they can be looked for again.
    await page.locator('#result').waitFor({ state: 'hidden' })
  }
  expect(await operator.item('平安').isVisible()).toBe(true)
  // The file was sent twice, yet there may be only one notice: a click on a locator that finds two
  // elements fails.
  const notice = operator.editor.getByRole('alert').filter({ hasText: '主日崇拜.qz' })
  // Ant Design puts a space between the two characters of a short Chinese button, hence the
  // optional space.
  await notice.getByRole('button', { name: /打\s?开/ }).click()
  await operator.item('欢迎').waitFor()
  // Opening what came from the phone must not make the list of recent files longer.
  expect(await operator.editor.evaluate(() => church.getRecentFiles())).toHaveLength(1)
})

test('pages that came from a phone stay off the wall, and a power cut brings back the operator’s own', async () => {
  const before = await wall.settled()
  // Listens before the swipe, as the message could otherwise be missed. It shows that the editor
  // has heard the phone. Without it, a wall that stays the same would prove nothing, because the
  // swipe might just be on its way.
  const heard = operator.editor.waitForEvent('console', (message) => message.text().includes('[SyncControl]'))
  await reader.swipes(-120, 10)
  await heard
  expect(await wall.settled()).toEqual(before)

  // The change has to be in what the app keeps for a restart before it is killed, or there would
  // be nothing to bring back.
  await expect.poll(() => app.unsavedWork()).toContain('平安')
  await app.isKilled()
  // Put in the shared variable, so that the cleanup at the end disposes of the app that runs now.
  app = await app.restart()
  const editor = await app.editor()
  await editor
    .getByRole('dialog')
    .getByRole('button', { name: /恢\s?复/ })
    .click()
  // The old operator belonged to the window that was killed.
  operator = await Operator.sitsDownAt(app)
  await operator.item('平安').waitFor()
})
