import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { PreviewState, ProjectionData, SyncControlMessage } from '../../bridge/records'
// @ts-expect-error: the build is plain JavaScript
import { buildPhonePage } from '../../scripts/build.mjs'
// @ts-expect-error: so is the set-up
import { inProduction } from '../../scripts/setup.mjs'
import { findChromium } from '../../shell/browser/find'
import { setUpTestFolder } from '../programs/programme.fixture'
import { setEditorWindow } from '../windows/current-editor'
import { BrowserWindow } from '../windows/shell.fixture'
import { broadcastPreviewState, broadcastProjectorState, setPassword, updateProfilesList } from './hub'
import { startSyncServer, stopSyncServer } from './server'

/**
 * Mocks are moved above the imports, so what their factories use has to be hoisted with them. It
 * is an object because the path is filled in later.
 */
const { phoneFolder } = vi.hoisted(() => ({ phoneFolder: { path: '' } }))
vi.mock('../../shell', () => import('../windows/shell.fixture'))
vi.mock('../page-locations', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  // A getter, since the folder is made in `beforeAll`, after the module is loaded. A copied value
  // would stay at what it was then.
  get phoneFolder() {
    return phoneFolder.path
  },
}))

setUpTestFolder()
const editor = new BrowserWindow({})
/**
 * Reading empties the list, so each command is handed out once. Whoever polls must collect what
 * came before.
 */
const commands = () =>
  editor.webContents.received.splice(0).map(([, command]) => command as SyncControlMessage)

let browser: Browser
let port = 0

beforeAll(async () => {
  setEditorWindow(editor as never)
  phoneFolder.path = mkdtempSync(join(tmpdir(), 'selvane-phone-page-'))
  await inProduction(() => buildPhonePage({ outDir: phoneFolder.path }))
  // The resolver rule leads every host name that ends in `.local` to this computer, whatever
  // network the test runs in.
  browser = await chromium.launch({
    executablePath: findChromium(),
    args: [
      '--host-resolver-rules=MAP *.local 127.0.0.1',
      // One test has its page from an address on the internet.
      '--disable-features=LocalNetworkAccessChecks',
    ],
  })
})
afterAll(async () => {
  // If the build or the launch failed there is no browser, and the folder must still be removed.
  await browser?.close()
  rmSync(phoneFolder.path, { recursive: true, force: true })
})
// Port 0 lets the system choose a free one, so the port can differ from test to test. What the
// broadcasts set here replaces what the test before left behind.
beforeEach(async () => {
  ;({ port } = await startSyncServer(0))
  broadcastProjectorState(page('你的话是我脚前的灯'))
  broadcastPreviewState(null)
  updateProfilesList([])
})
afterEach(async () => {
  // Phones go before the server, so none of them is still trying to reconnect when the next test
  // starts.
  for (const context of browser.contexts()) await context.close()
  await stopSyncServer()
})

const page = (content: string, more: Partial<ProjectionData> = {}) =>
  ({ type: 'lyrics', title: '脚前的灯', content, ...more }) as ProjectionData

/**
 * The locale matters: the tests find buttons by their Chinese names.
 */
const IPHONE = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, locale: 'zh-CN' }

/**
 * Every context has its own storage, so a new phone remembers no computer and has no kept page.
 */
async function takePhone(options: BrowserContextOptions = {}): Promise<BrowserContext> {
  const context = await browser.newContext({ ...IPHONE, ...options })
  // A busy machine needs its time.
  context.setDefaultTimeout(60_000)
  return context
}

async function open(address: string, options?: BrowserContextOptions): Promise<Page> {
  const phone = await (await takePhone(options)).newPage()
  await phone.goto(address)
  return phone
}
/**
 * A function, because the port isn't known until the server has started.
 */
const ownAddress = () => `http://127.0.0.1:${port}/`

test('the first picture is there after less than 300 KB', async () => {
  const phone = await (await takePhone()).newPage()
  const sizes: Promise<number>[] = []
  // Listens before the page is opened, or the first and largest answers might be missed.
  phone.on('requestfinished', (request) => {
    sizes.push(request.sizes().then(({ responseBodySize }) => responseBodySize))
  })
  await phone.goto(ownAddress())
  await phone.getByText('你的话是我脚前的灯').waitFor()
  const loaded = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
  // The lower bound guards the measurement itself: if no request were counted, a sum of 0 would
  // pass the upper one.
  expect(loaded).toBeGreaterThan(50_000)
  expect(loaded).toBeLessThan(300_000)
})

test('whoever opens the page without a computer chooses one, which is remembered', async () => {
  const context = await takePhone()
  // As installed from elsewhere: the page's own address has no port.
  await context.route('http://phones.local/**', async (route) => {
    const { pathname } = new URL(route.request().url())
    await route.fulfill({ response: await context.request.get(`http://127.0.0.1:${port}${pathname}`) })
  })
  const phone = await context.newPage()
  await phone.goto('http://phones.local/')
  await phone.getByRole('button', { name: '连接' }).click()
  await phone.getByRole('alert').filter({ hasText: '请输入主机地址' }).waitFor()
  // The spaces are part of the test: they have to be dropped before the address is used.
  await phone.getByRole('textbox').fill(` 127.0.0.1:${port} `)
  await phone.getByRole('button', { name: '连接' }).click()
  await phone.getByText('你的话是我脚前的灯').waitFor()

  // Nothing is typed after this, so the computer must come from what the phone remembers.
  await phone.reload()
  await phone.getByText('你的话是我脚前的灯').waitFor()
  setPassword('lamp')
  await phone.getByRole('button', { name: '返回主机列表' }).click()
  await phone.getByRole('button', { name: `删除 127.0.0.1:${port}` }).click()
  // With its last entry the whole list goes, heading included.
  await phone.getByText('最近连接').waitFor({ state: 'detached' })
})

/** The way between a phone and the computer, which can go silent or away. */
class Network {
  /**
   * Both ends of each connection, since closing the server doesn't end those that are already
   * open.
   */
  private readonly sockets = new Set<Socket>()
  /**
   * Each connection of the phone gets its own to the computer, and bytes are passed on unchanged
   * both ways.
   */
  private readonly server = createServer((phone) => {
    const computer = connect(port, '127.0.0.1')
    for (const [from, to] of [
      [phone, computer],
      [computer, phone],
    ]) {
      this.sockets.add(from)
      // An error event that nobody listens to would end the test run. The close that follows it
      // does the tidying up.
      from.on('error', () => {})
      from.on('close', () => to.destroy())
      // In silence the bytes are dropped while both connections stay open, so neither end is told.
      // What is lost here isn't delivered later.
      from.on('data', (data) => this.isSilent || to.write(data))
    }
  })
  isSilent = false

  /**
   * Listens on a port of its own, so the phone's address isn't the server's and can vanish while
   * the server runs on.
   */
  async opens(): Promise<string> {
    await once(this.server.listen(0, '127.0.0.1'), 'listening')
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/`
  }

  goes(): void {
    this.server.close()
    for (const socket of this.sockets) socket.destroy()
  }
}

test('a phone whose network went without a word notices, says so, and comes back', async () => {
  const network = new Network()
  const phone = await (await takePhone()).newPage()
  // Installed before the page loads, so that its timers are under control from the start.
  await phone.clock.install()
  await phone.goto(await network.opens())
  await phone.getByText('你的话是我脚前的灯').waitFor()
  network.isSilent = true
  broadcastProjectorState(page('照亮我今天要走的路'))
  // Together 25 seconds of the page's time without a word from the computer. No connection was
  // closed, so the silence itself has to be noticed.
  await phone.clock.runFor(20_000)
  await phone.clock.runFor(5000)
  await phone.getByText('连接已断开').waitFor()
  // The last page stays readable under the message.
  expect(await phone.getByText('你的话是我脚前的灯').isVisible()).toBe(true)
  network.isSilent = false
  await phone.clock.runFor(5000)
  // This page was sent into the silence and lost. It appears because the phone is given the
  // current state when it comes back.
  await phone.getByText('照亮我今天要走的路').waitFor()
  network.goes()
})

test('a computer with a new address is found by its name', async () => {
  const network = new Network()
  const phone = await (await takePhone()).newPage()
  await phone.clock.install()
  // The wait begins before the page is opened, so that an early answer isn't missed.
  const named = phone.waitForResponse(/resource-base/)
  await phone.goto(await network.opens())
  await phone.getByText('你的话是我脚前的灯').waitFor()
  // A response counts as there once its headers are. The body must have arrived too before the
  // network goes.
  await (await named).finished()
  // The relay is gone for good, but the server still runs on its own port. The phone has to find
  // it by another address than the one it opened.
  network.goes()
  await phone.getByText('连接已断开').waitFor()
  // Five seconds on, the phone is still cut off; after five more it is connected.
  await phone.clock.runFor(5000)
  await phone.getByText('连接已断开').waitFor()
  await phone.clock.runFor(5000)
  await phone.getByText('你的话是我脚前的灯').waitFor()
})

test('the page opens without the computer, where the browser keeps it', async () => {
  const phone = await open(ownAddress())
  await phone.getByText('你的话是我脚前的灯').waitFor()
  await phone.evaluate('navigator.serviceWorker.ready')
  // Scripts and styles are kept as they are loaded once more, which the page doesn't wait for.
  await phone.reload()
  await phone.getByText('你的话是我脚前的灯').waitFor()
  // Passed as text, since it runs in the page. The length is checked because `every` is true for
  // an empty list, which would pass before any script was seen.
  await phone.waitForFunction(`(async () => {
    const code = performance.getEntriesByType('resource').filter(({ name }) => /\\.(js|css)$/.test(name))
    const kept = await Promise.all(code.map(({ name }) => caches.match(name)))
    return kept.length > 0 && kept.every(Boolean)
  })()`)
  // `afterEach` stops the server once more, so stopping has to work twice in a row.
  await stopSyncServer()
  await phone.reload()
  // The message comes from the page's own script, so more than bare HTML was kept.
  await phone.getByText('连接已断开').waitFor()
})

test('the interface speaks the language of the phone', async () => {
  // With a password the phone shows a question of the interface, not a page of the programme that
  // looks alike in every language.
  setPassword('lamp')
  await (await open(ownAddress(), { locale: 'en-GB' })).getByText('Enter access password').waitFor()
  await (await open(ownAddress(), { locale: 'zh-TW' })).getByText('請輸入訪問密碼').waitFor()
})

test('a phone that gets no film says so, until the next page', async () => {
  // The file doesn't exist, so the phone can't load the film.
  broadcastProjectorState(page('', { type: 'video', videoUrl: '/home/lydia/never-chosen.mp4' }))
  const phone = await open(ownAddress())
  const hint = phone.getByText('此视频无法在手机上播放')
  await hint.waitFor()
  broadcastProjectorState(page('照亮我今天要走的路'))
  await hint.waitFor({ state: 'detached' })
})

test('a logo with a photo in it is loaded once, and stays while pages are turned', async () => {
  // Over 250,000 characters, in a description that isn't drawn: as heavy as a photo, at no cost to
  // the picture.
  const svgContent = `<svg viewBox="0 0 9 9"><desc>${'photo'.repeat(50_000)}</desc><rect width="9" height="9"/></svg>`
  const logo = { type: 'svg-animation', id: 'logo', position: 'top-left', svgContent, width: 90 } as const
  const show = (content: string) => broadcastProjectorState(page(content, { widgets: [logo] }))
  show('你的话是我脚前的灯')
  const phone = await open(ownAddress())
  const asked: string[] = []
  phone.on('request', (request) => asked.push(new URL(request.url()).pathname))
  const drawing = phone.frameLocator('.widget-svg iframe').locator('img')
  await drawing.waitFor()
  // Marks the very element. If the page built a new frame for the next text, the mark would be
  // gone.
  await phone.$eval('.widget-svg iframe', (frame) => frame.setAttribute('data-mark', ''))
  show('照亮我今天要走的路')
  await phone.getByText('照亮我今天要走的路').waitFor()
  await phone.locator('iframe[data-mark]').waitFor()
  // The phone was open before the listener was added, so the one permitted request may or may not
  // have been seen. Two would mean a second load.
  expect(asked.filter((path) => path.startsWith('/drawings/')).length).toBeLessThan(2)
})

test('nothing that a programme brings along runs on phones', async () => {
  // Three ways to run script: a click, an image that fails to load, and a script element. Each
  // would leave a global behind.
  const attack = '<b onclick="hacked = 1">爱</b><img src=x onerror="hacked = 1"><script>hacked = 1</script>'
  broadcastProjectorState(page(attack, { type: 'announcement', title: attack }))
  broadcastPreviewState({ slideType: 'announcement', slideTitle: attack, content: attack } as PreviewState)
  const phone = await open(ownAddress())
  // Clicking gives the handler its chance, and also shows that plain formatting such as bold
  // survives.
  await phone.locator('.slide-text b').click()
  await phone.getByRole('button', { name: '预览' }).click()
  await phone.locator('main b').click()
  expect(await phone.evaluate('"hacked" in window')).toBe(false)
})

test('a swipe turns pages, but looking closer or scrolling through the manuscript does not', async () => {
  const manuscript = Array.from({ length: 90 }, (_, index) => `第 ${index + 1} 段`).join('\n')
  const sermon = { slideType: 'sermon', slideTitle: '光', content: '光', currentIndex: 0, totalSlides: 3 }
  broadcastPreviewState({ ...sermon, sermonManuscript: manuscript } as PreviewState)
  const phone = await open(ownAddress())
  // Playwright's own touchscreen only taps. Moves and second fingers have to be sent through the
  // browser's debugging protocol.
  const session = await phone.context().newCDPSession(phone)
  // A quick hand, however slow the machine.
  let timestamp = Date.now() / 1000
  // Each height is one finger, numbered by its place in the list, and each event comes 0.05
  // seconds after the last. A swipe of four events thus takes 0.15 seconds, however long sending
  // takes.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) => {
    timestamp += 0.05
    const touchPoints = ys.map((y, id) => ({ x: 200, y, id }))
    return session.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
  }
  const swipeUp = async () => {
    await touch('touchStart', 500)
    await touch('touchMove', 440)
    await touch('touchMove', 380)
    await touch('touchEnd')
  }
  await phone.getByText('你的话是我脚前的灯').waitFor()
  // Two fingers move apart, from 100 to 400 pixels: looking closer. The swipe after it is the one
  // that turns.
  await touch('touchStart', 500)
  await touch('touchStart', 500, 400)
  await touch('touchMove', 650, 250)
  await touch('touchEnd')
  await swipeUp()
  const turned: SyncControlMessage[] = []
  // Keeps all commands so far, since each poll empties the editor's list. An unexpected extra one
  // therefore stays visible to the end.
  const allTurned = () => {
    turned.push(...commands())
    return turned
  }
  await expect.poll(allTurned).toEqual([{ action: 'next' }])
  // The controls have gone again three seconds after the last touch, which a busy machine may have needed.
  const switchToPreview = async () => {
    await phone.touchscreen.tap(5, 5)
    const click = phone.getByRole('button', { name: '预览' }).click({ timeout: 3000 })
    // A click that found no button in time becomes `false`, so that the poll brings the controls
    // back and tries again.
    return click.then(
      () => true,
      () => false,
    )
  }
  await expect.poll(switchToPreview).toBe(true)
  await phone.getByText('第 1 段', { exact: true }).waitFor()
  // Here the same swipe scrolls the manuscript. If it turned a page, its command would make three
  // in the list below.
  await swipeUp()
  await phone.getByRole('button', { name: '下一页' }).click()
  await expect.poll(allTurned).toEqual([{ action: 'next' }, { action: 'next' }])
})

test('the tap that brings the controls presses none of them, and they stay while somebody chooses', async () => {
  updateProfilesList([{ id: 'hall', name: '主堂', canvasWidth: 1920, canvasHeight: 1080 }])
  const phone = await (await takePhone()).newPage()
  await phone.clock.install()
  await phone.goto(ownAddress())
  const controls = phone.locator('footer')
  // Hidden controls aren't found by role unless asked for, and the button's place is needed while
  // they are hidden.
  const preview = phone.getByRole('button', { name: '预览', includeHidden: true })
  const isShown = () => controls.getAttribute('data-shown')
  const { x, y } = (await preview.boundingBox())!
  await phone.touchscreen.tap(9, 9)
  await phone.clock.runFor(3000)
  await expect.poll(isShown).toBe('false')

  // Exactly where the hidden button lies: the tap must show the controls without going through to
  // it.
  await phone.touchscreen.tap(x + 9, y + 9)
  await expect.poll(isShown).toBe('true')
  // Leaves time for a late click to arrive, but less than the three seconds after which the
  // controls go.
  await phone.clock.runFor(1000)
  expect(await preview.getAttribute('aria-pressed')).toBe('false')
  // On a busy machine they may have gone again: the first tap only brings them back then.
  await expect
    .poll(async () => {
      await preview.tap()
      return preview.getAttribute('aria-pressed')
    })
    .toBe('true')

  // Focus in the list counts as choosing, so the controls outlast their three seconds many times
  // over.
  await phone.getByRole('combobox').focus()
  await phone.clock.runFor(20_000)
  expect(await isShown()).toBe('true')
  await phone.touchscreen.tap(9, 9)
  await phone.clock.runFor(3000)
  await expect.poll(isShown).toBe('false')
})

test('a preacher is at their place again after a film, a turn of the phone and a sleep that ended the page', async () => {
  // The lines are long enough to wrap, so their heights change with the width of the phone. A
  // place kept in pixels would be wrong after a turn.
  const manuscript = Array.from(
    { length: 90 },
    (_, index) => `第 ${index + 1} 段。${'神就是光，'.repeat(12)}`,
  )
  const sermon = { slideType: 'sermon', slideId: 's', slideTitle: '光' }
  const showSermon = (lines: readonly string[] = manuscript) =>
    broadcastPreviewState({ ...sermon, sermonManuscript: lines.join('\n') } as PreviewState)
  showSermon()
  const phone = await open(ownAddress())
  await phone.getByRole('button', { name: '预览' }).click()
  await phone.getByText('第 40 段').evaluate((line) => line.scrollIntoView())
  const isAtPlace = () =>
    phone.getByText('第 40 段').evaluate((line) => {
      // The article's parent is what scrolls. The line counts as in place within five pixels of
      // its upper edge.
      const { top } = line.closest('article')!.parentElement!.getBoundingClientRect()
      return Math.abs(line.getBoundingClientRect().top - top) < 5
    })
  await expect.poll(isAtPlace).toBe(true)
  await phone.getByRole('tab', { name: '幻灯片' }).click()
  broadcastPreviewState({ slideType: 'video', slideId: 'v', slideTitle: '山上的清晨' } as PreviewState)
  await phone.getByRole('heading', { name: '山上的清晨' }).waitFor()
  showSermon()
  // Seen on the slides' tab, this shows that the sermon has replaced the film before the tab is
  // changed.
  await phone.getByText('暂无投影页').waitFor()
  await phone.getByRole('tab', { name: '逐字稿' }).click()
  await expect.poll(isAtPlace).toBe(true)
  await phone.setViewportSize({ width: 844, height: 390 })
  await expect.poll(isAtPlace).toBe(true)
  // Ends the page and all that its script held in memory, so the place must be kept elsewhere.
  await phone.reload()
  await expect.poll(isAtPlace).toBe(true)

  // Somebody adds to the sermon above, and corrects the very line.
  showSermon([...Array<string>(9).fill('又及'), ...manuscript.with(39, '第 40 段，改过。')])
  // Nine new lines make the 40th the 49th, and its words have changed too: neither its number nor
  // its text alone leads back to it. The wait keeps the check from passing on the old text.
  await phone.getByText('改过').waitFor()
  await expect.poll(isAtPlace).toBe(true)
  // Next Sunday's stands in the same place of the programme.
  showSermon(manuscript.map((line) => line.replace('段', '节')))
  await phone.getByText('第 40 节').waitFor()
  // The slide's id is the same but every line differs, so the old place no longer applies and
  // reading starts at the top.
  expect(await phone.getByRole('article').evaluate((text) => text.parentElement!.scrollTop)).toBe(0)
})

test('a phrase of a reading stays in one line on an upright phone, as on the wall', async () => {
  const text = '耶和华是我的牧者，'
  const style = { text: { fontSize: 66, lineHeight: 2 } }
  const reading = {
    slideType: 'bible',
    slideTitle: '诗篇 23',
    content: text,
    currentFrameContent: text,
    style,
  }
  broadcastPreviewState({ ...reading, items: [{ index: 0, content: '' }] } as unknown as PreviewState)
  const phone = await open(ownAddress())
  await phone.getByRole('button', { name: '预览' }).click()
  // One line is 132 pixels high, two would be 264. Nine characters of 66 pixels need about 594,
  // more than the 390 of the phone, so the phrase has to be made to fit. Scaling by a transform
  // doesn't change `offsetHeight`.
  expect(await phone.getByText(text).evaluate((line: HTMLElement) => line.offsetHeight)).toBe(2 * 66)
})

test('the cards of a long song lie below one another', async () => {
  const items = Array.from({ length: 60 }, (_, index) => ({ index, content: `第 ${index + 1} 节` }))
  const song = {
    slideType: 'lyrics',
    slideTitle: '光',
    content: '光',
    currentIndex: 0,
    totalSlides: 60,
    items,
  }
  broadcastPreviewState(song as unknown as PreviewState)
  const phone = await open(ownAddress())
  await phone.getByRole('button', { name: '预览' }).click()
  // The third and not the second, since two cards may stand side by side.
  const [first, third] = await Promise.all(
    [0, 2].map((index) => phone.locator('main').getByRole('button').nth(index).boundingBox()),
  )
  expect(third!.y).toBeGreaterThanOrEqual(first!.y + first!.height)
})
