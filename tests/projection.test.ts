/*
 * Plays a sample service on a hall and a stage display and reads what both windows show while the
 * operator turns pages, runs a film and a countdown, edits, unplugs displays, closes windows and
 * opens another programme. One app serves all tests, and each goes on from the item, page and
 * windows that the last one left. The operator acts in the editor or in a projector window, and
 * the result is read from the windows, mostly by polling, since it takes a moment to arrive. Where
 * a page or player must not be replaced, its element is marked first and looked for afterwards.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { pauseBetweenPresses } from './support/keys'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import type { OutputPage, Picture } from './support/output-page'
import { HALL, PSALM, STAGE, writeProgram, writeSampleProgram } from './support/sample-program'
import { launch, Selvane } from './support/selvane'

let folder: string
let app: Selvane
let operator: Operator
let hall: OutputPage
let stage: OutputPage

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-service-'))
  const { file } = await writeSampleProgram(folder)
  app = await Selvane.startSignedIn({ args: [file] })
  operator = await Operator.sitsDownAt(app)
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  hall = await operator.output(HALL)
  stage = await operator.output(STAGE)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

const DARK = 'rgb(16, 20, 28)'

/** The stage shows the same pages on a calm background. */
async function bothShow(picture: Picture, next?: string): Promise<void> {
  // The background in the picture holds for the hall alone, and the dark one takes its place for
  // the stage. Without a second argument, no words to come are expected there, as on the last page
  // of a song.
  await hall.shows(picture)
  await stage.shows({ ...picture, background: DARK, next })
}

const time = (output: OutputPage) => output.page.textContent('.widget-countdown-time')

/** Runs in the page: how far back a film goes while it plays for two seconds. */
const earliestPosition = (film: Element) =>
  new Promise<number>((resolve) => {
    // A playing video reports its position about four times a second, so eight reports take some
    // two seconds. The smallest is returned: 31.2, 31.5, 0.1 and so on give 0.1, which shows a
    // jump back to the start. While the film stands still, hardly any reports come and the promise
    // stays open, so it can be set up before the film is started.
    const seen: number[] = []
    film.addEventListener('timeupdate', () => {
      seen.push((film as HTMLVideoElement).currentTime)
      if (seen.length === 8) resolve(Math.min(...seen))
    })
  })

async function bothTurn(step: () => Promise<void>): Promise<void> {
  // Both pages are marked before the step and must be gone after it. Reading earlier could find
  // the old page on the slower of the two displays.
  const pages = [await hall.marks('.current'), await stage.marks('.current')]
  await step()
  for (const page of pages) await expect.poll(page.isStillThere).toBe(false)
}

test('every page of every item reaches every display, in the looks of its output', async () => {
  const step = () => operator.press('ArrowDown')
  const [first, second, last] = [
    '你的话是我脚前的灯\n照亮我今天要走的路\n黑夜再长 我不惧怕\n因你的光 与我同住',
    '主啊 点亮我的心\n使我看见 使我跟随',
    '你是灯 你是光\n你是我回家的路',
  ]
  await bothShow({ text: '欢迎\n崇拜十点开始\n请把手机调成静音', background: 'dusk.jpg' })

  const song = { background: 'waves.mp4' }
  await step()
  await bothShow({ ...song, text: first, header: '脚前的灯 1 / 3' }, second)
  await step()
  await bothShow({ ...song, text: second, header: '脚前的灯 2 / 3' }, last)
  await step()
  await bothShow({ ...song, text: last, header: '脚前的灯 3 / 3' })

  // Each output divides the verses for its own canvas, and none of them gets lost.
  const verses = { hall: new Set<string>(), stage: new Set<string>() }
  const read = (output: 'hall' | 'stage', { text }: Picture) => {
    for (const line of text.split('\n')) verses[output].add(line)
  }
  // Leaves the last page of the song for the first page of the psalm, before anything is read.
  await bothTurn(step)
  while ((await operator.currentItem.textContent())?.includes('诗篇')) {
    read('hall', await hall.settled())
    read('stage', await stage.settled())
    await bothTurn(step)
  }
  // The reference comes first and then each verse with its number in front, counted from 1 as the
  // index starts at 0.
  const psalm = ['诗篇 23:1-6 和合本', ...PSALM.map((verse, index) => `${index + 1}${verse}`)]
  expect([...verses.hall]).toEqual(psalm)
  expect([...verses.stage]).toEqual(psalm)

  // One entry for each further step, in the order of the service. The four sermon entries after
  // the verse belong to one page that begins empty and gains a point with each of three steps. All
  // of them have the same background in the hall, so it is left out here and added in the loop.
  const rest: Omit<Picture, 'background'>[] = [
    { text: '早安', header: '山上的清晨', page: 'film.mp4' },
    { text: '在光中行走\n约翰一书 1:5-10' },
    { text: '一、光照亮脚前的一步' },
    { text: '5神就是光，在他毫无黑暗。\n约翰一书 1:5 和合本' },
    { text: '' },
    { text: '灯照亮脚前的一步' },
    { text: '灯照亮脚前的一步\n光指明前面的方向' },
    { text: '灯照亮脚前的一步\n光指明前面的方向\n信心从今天就起行' },
    { text: '清晨\n夜晚\n赞美\n感恩\n求问\n交托' },
    { text: '在光中行走\n这一周，\n我要把哪一步交给他？' },
    { text: '', header: '圣餐礼文 1 / 2', page: 'page-0.png' },
    { text: '', header: '圣餐礼文 2 / 2', page: 'page-1.png' },
    { text: '', header: '周报 1 / 2', page: 'page-0.png' },
    { text: '', header: '周报 2 / 2', page: 'page-1.png' },
    { text: '', header: '短宣照片 1 / 2', page: 'image-0.png' },
    { text: '', header: '短宣照片 2 / 2', page: 'image-1.png' },
  ]
  for (const page of rest) {
    await bothShow({ ...page, background: 'dusk.jpg' })
    expect(await hall.hasBrokenPictures()).toBe(false)
    await step()
  }
})

test('a press or a click in a projector window turns one page, and a typed number finds its page', async () => {
  await operator.choosesItem('脚前的灯')
  // The song may open on the page where it was left, so the first page is asked for by its number.
  await operator.press('1', 'Enter')
  await hall.shows({ header: '脚前的灯 1 / 3' })
  await hall.page.keyboard.press('PageDown')
  // In each of these steps one window takes the press and the other is read. So the turn has to go
  // through the program, and isn't just a change in the window that was pressed.
  await stage.shows({ header: '脚前的灯 2 / 3' })
  await stage.page.mouse.click(400, 300)
  await hall.shows({ header: '脚前的灯 3 / 3' })
  await hall.page.keyboard.press('ArrowUp')
  await stage.shows({ header: '脚前的灯 2 / 3' })
  await operator.press('3', 'Enter')
  await hall.shows({ header: '脚前的灯 3 / 3' })
})

test('a background video plays on while pages change over it, and points appear without a change of pages', async () => {
  await operator.press('1', 'Enter')
  await hall.shows({ header: '脚前的灯 1 / 3' })
  // This is the element of the background video itself. It is looked for again two pages later, as
  // a new one would start from the beginning.
  const video = await hall.marks('.slide-background')
  const before = await video.position()
  await operator.press('ArrowDown', 'ArrowDown')
  await hall.shows({ header: '脚前的灯 3 / 3' })
  expect(await video.isStillThere()).toBe(true)
  // Any other position will do, not just a later one, so a video that has come to its end and
  // begun again passes too.
  await expect.poll(video.position).not.toBe(before)

  await operator.choosesItem('在光中行走')
  // Page 1 is the title, 2 the first point, 3 the verse and 4 the page that starts empty and gets
  // its points one by one.
  await operator.press('4', 'Enter')
  await hall.shows({ text: '' })
  const page = await hall.marks('.current')
  await operator.press('ArrowRight', 'ArrowRight')
  await hall.shows({ text: '灯照亮脚前的一步\n光指明前面的方向' })
  // Two points have come, but the element of the page is still the one marked while it was empty.
  expect(await page.isStillThere()).toBe(true)
})

test('a film and a countdown run in step on all displays, whatever page is on', async () => {
  await operator.choosesItem('山上的清晨')
  await hall.shows({ page: 'film.mp4' })
  await operator.startsFilm()
  const positions = async () => {
    const players = [hall, stage].map(({ page }) =>
      page.$eval('.video-layer video', (video: HTMLVideoElement) => video.currentTime),
    )
    // Sorted by number, so first is the display that lags behind and apart is the lead of the
    // other. With 4.2 in the hall and 3.9 on the stage, first is 3.9 and apart is 0.3.
    const [first, last] = (await Promise.all(players)).toSorted((one, other) => one - other)
    return { first, apart: last - first }
  }
  await expect.poll(async () => (await positions()).first).toBeGreaterThan(0.5)
  await expect.poll(async () => (await positions()).apart).toBeLessThan(1)

  // It runs on while the operator looks at another item, and the button then pauses it where it has come to: within the
  // second that players may be apart.
  const left = (await positions()).first
  await operator.item('欢迎').click()
  // Three seconds have to pass in the film while another item is selected, so it can't have
  // stopped when the operator looked away.
  await expect.poll(async () => (await positions()).first).toBeGreaterThan(left + 3)
  await operator.item('山上的清晨').click()
  await operator.pausesFilm()
  const isPaused = () => hall.page.$eval('.video-layer video', (video: HTMLVideoElement) => video.paused)
  await expect.poll(isPaused).toBe(true)
  // A film sent back to where it was when the operator looked away would stand near left and fail
  // here.
  expect((await positions()).first).toBeGreaterThan(left + 1)

  // It waits there, and goes on from there, also when something else was looked at meanwhile.
  const earliest = hall.page.$eval('.video-layer video', earliestPosition)
  await operator.item('欢迎').click()
  await operator.item('山上的清晨').click()
  await operator.startsFilm()
  // The watch began before the operator looked elsewhere, and is awaited only now because its
  // reports come while the film plays. So it also catches a short jump back at the moment of
  // starting.
  expect(await earliest).toBeGreaterThan(left + 1)
  await operator.pausesFilm()

  // A corrected word leaves it running, where it is.
  await operator.startsFilm()
  await expect.poll(async () => (await positions()).first).toBeGreaterThan(left + 2)
  await operator.startsEditing('山上的清晨')
  await operator.editor.getByRole('textbox', { name: '叠加文字' }).fill('早上好')
  await operator.editor.getByRole('textbox', { name: '视频标题' }).fill('山上的早晨')
  // Set up before the change is saved, so that it sees the moment when the corrected words reach
  // the window.
  const unbroken = hall.page.$eval('.video-layer video', earliestPosition)
  await operator.press('ControlOrMeta+s')
  await operator.editor.getByRole('button', { name: '完成修改' }).click()
  await hall.shows({ text: '早上好', header: '山上的早晨' })
  // The words and the title are new by now, and yet none of the eight positions may lie at the
  // start of the film.
  expect(await unbroken).toBeGreaterThan(left + 2)
  await operator.pausesFilm()
  await expect.poll(isPaused).toBe(true)

  await operator.startsCountdown()
  await expect.poll(() => time(hall)).not.toBe('10:00')
  await operator.choosesItem('欢迎')
  await hall.shows({ text: '欢迎\n崇拜十点开始\n请把手机调成静音' })
  // Polled because a second may pass between the two readings, which would make two equal clocks
  // look different for once.
  await expect.poll(async () => (await time(hall)) === (await time(stage))).toBe(true)
  // Less than ten minutes are left, and the countdown is seen although another item is on.
  expect(await time(hall)).toMatch(/^0\d:\d\d$/)
})

test('after a new programme by a slip of the hand, the countdown is where the screens have it', async () => {
  await operator.choosesItem('欢迎')
  // The changed name makes the service that is brought back different from the one in the file, so
  // the right one can be told.
  await operator.renames('欢迎', '欢迎你')
  const welcome = { text: '欢迎你\n崇拜十点开始\n请把手机调成静音' }
  await hall.shows(welcome)
  const page = await hall.marks('.current')
  await operator.press('Control+n')
  await operator.editor.getByText('流程单为空').waitFor()
  await operator.editor.getByRole('button', { name: /^恢\s?复$/ }).click()
  await operator.item('欢迎你').waitFor()
  // Nobody in the hall has noticed.
  expect(await page.isStillThere()).toBe(true)
  await hall.shows(welcome)
  const previewed = () => operator.editor.textContent('.widget-countdown-time')
  // The editor's own preview has to agree with the hall. A countdown set back to its start in one
  // of them would show another time.
  await expect.poll(async () => (await time(hall)) === (await previewed())).toBe(true)
  // Later tests expect the old name on the first page.
  await operator.renames('欢迎你', '欢迎')
})

test('in a small window the operator still reads what is on and what comes next', async () => {
  const { editor } = operator
  // The size is kept so that the tests that follow get the window as it was.
  const { width, height } = await editor.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  await editor.setViewportSize({ width: 1200, height: 700 })
  await operator.choosesItem('脚前的灯')
  await operator.press('2', 'Enter')
  const preview = editor.getByRole('article', { name: '预览' })
  // The cards are measured only when the second of the projector pictures is there, so that the
  // room these take is already gone from the preview.
  await preview
    .getByRole('img', { name: /^投影截图/ })
    .nth(1)
    .waitFor()
  // The first words are from page 2, which is on, and the second from page 3, which comes next.
  for (const words of ['主啊 点亮我的心', '你是灯 你是光']) {
    const card = preview.getByRole('button', { name: words })
    const shareInSight = () =>
      card.evaluate(
        (element) =>
          new Promise<number>((resolve) => {
            // An observer reports once soon after it begins, even if nothing moves. Its ratio also
            // counts what a scrolling parent cuts off: 1 means that the whole card is in sight,
            // and 0.99 leaves room for rounding.
            new IntersectionObserver(([entry], observer) => {
              observer.disconnect()
              resolve(entry.intersectionRatio)
            }).observe(element)
          }),
      )
    await expect.poll(shareInSight).toBeGreaterThan(0.99)
    // A card can be in sight as a whole and still cut its own words off. Then its content is
    // higher than the card.
    expect(await card.evaluate((element) => element.scrollHeight <= element.clientHeight)).toBe(true)
  }
  await editor.setViewportSize({ width, height })
})

test('a projector page that crashes comes back with the page that is on by then', async () => {
  await operator.choosesItem('脚前的灯')
  await operator.press('2', 'Enter')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  await hall.crashes()
  // The page is turned while the hall's window is down, so it has to come back with 3 / 3 and not
  // with the 2 / 3 it crashed on.
  await operator.press('ArrowDown')
  hall = await operator.output(HALL, hall)
  await bothShow({ text: '你是灯 你是光\n你是我回家的路', header: '脚前的灯 3 / 3', background: 'waves.mp4' })
  // The countdown has not started over.
  await expect.poll(async () => (await time(hall)) === (await time(stage))).toBe(true)
})

test('an unplugged display takes its output with it, and one click puts that on another, on the page that is on by then', async () => {
  await app.unplugs('Hall')
  await expect.poll(() => hall.page.isClosed()).toBe(true)
  await hearNotice(operator.editor, '「主堂」的显示器没有连接')
  await (await operator.opensOutputPanel()).getByText('显示器断开').first().waitFor()
  await operator.closesOutputPanel()
  // The step back is made while the hall has no window. On its new display it must then open on 2
  // / 3, and not on the 3 / 3 it showed last.
  await operator.press('ArrowUp')
  await stage.shows({ header: '脚前的灯 2 / 3' })

  // In another socket the same display has another number.
  await app.plugsIn('Hall', 1600, 1920, 1080)
  await operator.editor.getByRole('button', { name: 'Hall (1920×1080)' }).click()
  hall = await operator.output(HALL, hall)
  await hall.shows({ header: '脚前的灯 2 / 3' })
  await expect.poll(() => hall.size()).toEqual({ width: 1920, height: 1080 })
})

test('the cross of the panel ends no projection; one that was ended finds its display again', async () => {
  const page = {
    text: '主啊 点亮我的心\n使我看见 使我跟随',
    header: '脚前的灯 2 / 3',
    background: 'waves.mp4',
  }
  const panel = await operator.opensOutputPanel()
  // By default a name is matched in part, which would find the other buttons of the panel too,
  // such as the one that closes all projections.
  await panel.getByRole('button', { name: '关闭', exact: true }).click()
  await panel.waitFor({ state: 'hidden' })
  await bothShow(page, '你是灯 你是光\n你是我回家的路')

  await operator.opensOutputPanel()
  await panel.getByRole('button', { name: '关闭所有投影' }).click()
  await expect.poll(() => hall.page.isClosed() && stage.page.isClosed()).toBe(true)
  await panel.getByTitle('Hall (1920×1080)').waitFor()
  // No display is chosen here. Each output has to know its own from before, which the size at the
  // end shows for the hall.
  for (const name of ['主堂', '领唱返送']) await panel.getByRole('button', { name: `${name}: 投影` }).click()
  hall = await operator.output(HALL, hall)
  stage = await operator.output(STAGE, stage)
  await operator.closesOutputPanel()
  await bothShow(page, '你是灯 你是光\n你是我回家的路')
  await expect.poll(() => hall.size()).toEqual({ width: 1920, height: 1080 })
})

test('F7 clears the screens, F6 fills them again, and Escape goes back step by step before it closes them', async () => {
  await operator.press('F7')
  await expect.poll(() => hall.isEmpty()).toBe(true)
  await expect.poll(() => stage.isEmpty()).toBe(true)
  await operator.press('F6')
  await bothShow(
    { text: '主啊 点亮我的心\n使我看见 使我跟随', header: '脚前的灯 2 / 3', background: 'waves.mp4' },
    '你是灯 你是光\n你是我回家的路',
  )

  await operator.startsEditing('脚前的灯')
  await operator.press('Escape')
  await expect.poll(() => operator.isEditing()).toBe(false)
  // Each button is hidden while its mode is on, so its return shows that Escape has left the mode.
  // The projector windows must stay open through all of this.
  for (const name of ['批量编辑样式', '全览流程单']) {
    const mode = operator.editor.getByRole('button', { name })
    await mode.click()
    await mode.waitFor({ state: 'hidden' })
    await operator.press('Escape')
    await mode.waitFor()
  }
  // Escape drops the 3, so Enter has no number left to go to and the hall stays on 2 / 3.
  await operator.press('3', 'Escape', 'Enter')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  // No number, mode or editing is left to leave, so this Escape closes the projector windows.
  await operator.press('Escape')
  await expect.poll(() => hall.page.isClosed() && stage.page.isClosed()).toBe(true)

  // Without outputs of the programme open, F5 is the quick way to one projector.
  await operator.press('F5')
  const projector = await operator.output()
  await projector.shows({ header: '脚前的灯 2 / 3' })
  await operator.press('F5')
  await expect.poll(() => projector.page.isClosed()).toBe(true)
})

test('after F5 the hall’s window has the keyboard, and every key still does what the operator expects', async () => {
  // Somebody was typing when it opened.
  await operator.startsEditing('脚前的灯')
  const words = operator.editor.getByRole('textbox', { name: '歌曲名称' })
  // The title is left half typed. The projector must still show the full one, as the change has
  // not been finished.
  await words.fill('脚前的')
  await operator.press('F5')
  const projector = await operator.output()
  await projector.shows({ header: '脚前的灯 2 / 3' })
  const keys = projector.page.keyboard
  // Typed into the projector's window, the digit must not end up in the text field that the
  // operator was using. Escape then takes the digit back and leaves the editing alone.
  await keys.press('1')
  await keys.press('Escape')
  expect(await words.inputValue()).toBe('脚前的')
  await pauseBetweenPresses()
  // With no digit left, Escape ends the editing in the editor. The projector stays open, and the
  // keys below go on in it.
  await keys.press('Escape')
  await expect.poll(() => operator.isEditing()).toBe(false)

  for (const key of ['3', 'Enter']) await keys.press(key)
  await projector.shows({ header: '脚前的灯 3 / 3' })
  await keys.press('Home')
  await projector.shows({ text: '欢迎\n崇拜十点开始\n请把手机调成静音' })
  await keys.press('End')
  // People have seen it to its end before.
  await projector.shows({ header: '短宣照片 1 / 2' })
  await keys.press('ArrowDown')
  await projector.shows({ header: '短宣照片 2 / 2' })
  await keys.press('ArrowUp')
  await projector.shows({ header: '短宣照片 1 / 2' })
  // The digit is typed only so that Escape has something to take back. The page and the window
  // must both stay.
  for (const key of ['1', 'Escape']) await keys.press(key)
  await projector.shows({ header: '短宣照片 1 / 2' })
  await pauseBetweenPresses()
  // The window may have gone before the key is up.
  await keys.press('Escape').catch(() => {})
  await expect.poll(() => projector.page.isClosed()).toBe(true)
  await operator.item('脚前的灯').click()
  // The next test expects its windows to open on this page, 2 / 3.
  await operator.press('2', 'Enter')
})

test('open screens go on with the next programme, where each can be closed', async () => {
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  hall = await operator.output(HALL, hall)
  stage = await operator.output(STAGE, stage)
  await hall.shows({ header: '脚前的灯 2 / 3' })

  const evening = await writeProgram(join(folder, '晚间.qz'), {
    program: [{ type: 'announcement', id: 'evening', title: '晚祷', content: '七点开始' }],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })
  // Starts the program a second time with the same user data. The windows that are already open
  // have to take up the new file, so hall and stage are read through the objects from before.
  launch(app.userData, { args: [evening] })
  for (const output of [hall, stage]) await output.shows({ text: '晚祷\n七点开始' })
  // The next one is prepared while people still see this one.
  await operator.press('Control+n')
  // The screens showed these words already, so they are read again only when the empty programme
  // is in the editor.
  await operator.editor.getByText('流程单为空').waitFor()
  for (const output of [hall, stage]) await output.shows({ text: '晚祷\n七点开始' })
  // The programme in the editor is empty by now, but its button still closes the windows left from
  // the one before.
  await operator.editor.getByRole('button', { name: '投影中' }).click()
  await expect.poll(() => hall.page.isClosed() && stage.page.isClosed()).toBe(true)
})
