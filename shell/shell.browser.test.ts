/*
 * Drives the shell from end to end with one real browser, started once and used by all tests.
 * Windows are opened through the public classes; page code then shows what arrived in them, while
 * direct commands to the browser play the user, a crash or a hang. Displays, message handlers,
 * environment and the file of opened addresses are shared, so a test that changes them has to put
 * them back for the next. Windows are cleared away after each test. Most effects arrive late, so
 * they are awaited as events or looked for repeatedly.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { app, BrowserWindow, type BrowserWindowOptions, dialog, ipcMain, screen } from '.'
import { bridgeServer } from './bridge/server'
import { browser } from './browser/browser'

// The real browser, without a screen of its own but with two simulated displays.

const folder = mkdtempSync(join(tmpdir(), 'shell-'))
/**
 * Pages have a subfolder of their own, so that foreign.html, written one level higher, lies
 * outside the folder of the loaded page.
 */
const pageFile = join(folder, 'pages', 'page.html')
const openedFile = join(folder, 'opened')
let preload: string

beforeAll(async () => {
  // The settings are read from the environment at each use, so everything here has to be set
  // before whenReady.
  process.env.SELVANE_HEADLESS = '1'
  // A machine without language packages.
  process.env.LC_ALL = 'C'
  // The folder's name isn't ASCII although the locale is C, so any path below it that loses its
  // characters on the way makes the start or a later test fail.
  process.env.SELVANE_USER_DATA = join(folder, '教会')
  process.env.SELVANE_OPENED = openedFile
  // Main ends at x = 1920, where Beamer begins, and Beamer ends at 3200. Tests that plug in
  // further displays start from there.
  process.env.SELVANE_SCREENS = '{0,0 1920x1080 label=Main}{1920,0 1280x720 label=Beamer}'
  preload = await bundlePreload()
  // Each test ends without windows, and the same app still has to serve the next test.
  app.on('window-all-closed', () => {})
  await app.whenReady()
})

afterEach(() => {
  // This also removes what a failed test left open, so that tests which count windows begin with
  // none.
  for (const window of BrowserWindow.getAllWindows()) window.destroy()
})

afterAll(async () => {
  // Ends the regular look at the displays first, since each look asks the browser that is stopped
  // below.
  screen.stop()
  bridgeServer.stop()
  await browser.stop()
  // Its last processes may still write there.
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

/** What an application would build: a script that publishes the bridge to its pages. */
async function bundlePreload(): Promise<string> {
  const { mkdirSync } = await import('node:fs')
  mkdirSync(join(folder, 'pages'))
  writeFileSync(pageFile, '<!doctype html><title>Page</title><body><input autofocus></body>')
  const entry = join(folder, 'preload.ts')
  // As JSON the path becomes a quoted string literal, with backslashes and quotes escaped, and can
  // stand in the import as it is.
  const transport = JSON.stringify(join(import.meta.dirname, 'page-transport'))
  writeFileSync(
    entry,
    `import { openTransport } from ${transport}\nObject.assign(window, { bridge: openTransport() })`,
  )
  // Nothing is written to disk: the code comes back in memory. The iife format makes it one script
  // that runs by itself, without imports that a page would have to resolve.
  const output = await build({
    configFile: false,
    logLevel: 'error',
    root: folder,
    build: { write: false, lib: { entry, formats: ['iife'], name: 'preload' } },
  })
  // Vite answers with one result or with a list of them. Wrapping and flattening makes a list of
  // either, and the single format gives it a single entry.
  const [{ output: chunks }] = [output].flat() as { output: { code: string }[] }[]
  return chunks[0].code
}

async function openWindow(options: BrowserWindowOptions = {}): Promise<BrowserWindow> {
  // The caller's options come last and so replace the defaults, the preload script included. The
  // title bar test counts on the width of 600.
  const window = new BrowserWindow({ width: 600, height: 400, preload: { script: preload }, ...options })
  // The id in the query gives each window an address of its own. reachTarget finds pages by
  // address alone and would otherwise confuse two windows that show the same file.
  await window.loadFile(pageFile, { query: { window: String(window.id) } })
  return window
}

/**
 * Call it before the step that causes the event, because an event that has already passed is not
 * noticed and the promise would stay open. The casts to never let emitters with different event
 * names share this helper.
 */
const happened = (target: { once(name: never, listener: () => void): unknown }, name: string) =>
  new Promise<void>((resolve) => target.once(name as never, () => resolve()))

/**
 * Repeats the look until the matcher after it holds or the time is up. Whatever is passed in runs
 * several times, so it must do no harm when repeated.
 */
const eventually = (look: () => unknown) => expect.poll(look)

/** Answers with how many processes there were; the worker that opens windows has one, too. */
async function killPages(): Promise<number> {
  const { processInfo } = await browser.call<{ processInfo: { type: string; id: number }[] }>(
    'SystemInfo.getProcessInfo',
  )
  const pages = processInfo.filter(({ type }) => type === 'renderer')
  for (const { id } of pages) {
    try {
      process.kill(id, 'SIGKILL')
    } catch {
      // It has ended already.
    }
  }
  // Counts the processes that were listed, including any that had ended before the signal reached
  // them.
  return pages.length
}

const ask = (window: BrowserWindow, code: string) => window.webContents.executeJavaScript(code)

/** A line to the browser about a page, or about a frame that has a process of its own. */
async function reachTarget(type: 'page' | 'iframe', address: string) {
  const { targetInfos } = await browser.call<{ targetInfos: { targetId: string; url: string }[] }>(
    'Target.getTargets',
    { filter: [{ type }] },
  )
  // Without a match this is undefined and attaching fails. The test with closed-off frames relies
  // on that: it tries again until the frame has turned up.
  const targetId = targetInfos.find(({ url }) => url === address)?.targetId
  // With flatten, commands for the target travel over the same connection and are told apart by
  // the session id, which the returned function adds to each call.
  const { sessionId } = await browser.call<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  return (method: string, params = {}) => browser.call(method, params, sessionId)
}

const reach = (window: BrowserWindow) => reachTarget('page', window.webContents.getURL())

/** Speaks to the browser about the window's page, as a user's hand would. */
const touch = async (window: BrowserWindow, method: string, params = {}) =>
  (await reach(window))(method, params)

async function pressKey(window: BrowserWindow, key: string, modifiers = 0) {
  await touch(window, 'Input.dispatchKeyEvent', { type: 'keyDown', key, modifiers })
  await touch(window, 'Input.dispatchKeyEvent', { type: 'keyUp', key, modifiers })
}

test('requests, pushes and byte arrays cross the bridge unharmed', async () => {
  // The pattern repeats every 251 bytes, which doesn't fit powers of two: byte 256 is 5, not 0.
  // Parts of such a size that were swapped or lost would therefore show.
  const bytes = new Uint8Array(3_000_000).map((_, index) => index % 251)
  ipcMain.handle('echo', (_event, ...args) => args)
  ipcMain.handle('fail', () => {
    throw new Error('The code has expired')
  })
  const window = await openWindow({ preload: { script: preload, values: { systemLanguage: 'zh-CN' } } })

  expect(await ask(window, 'bridge.values.systemLanguage')).toBe('zh-CN')
  // The comparison takes place in the page, so that only five small values have to come back.
  // Plain JSON would fail here: it turns undefined and NaN in a list into null, and a Date into a
  // string.
  const echoed = await ask(
    window,
    `(async () => {
      const bytes = new Uint8Array(3_000_000).map((_, index) => index % 251)
      const [first, second, third] = await bridge.invoke('echo', undefined, { list: [bytes, undefined, NaN] }, new Date(5))
      const [same] = second.list
      return [first === undefined, same instanceof Uint8Array && same.every((byte, index) => byte === bytes[index]),
        1 in second.list && second.list[1] === undefined, Number.isNaN(second.list[2]), third.getTime()]
    })()`,
  )
  expect(echoed).toEqual([true, true, true, true, 5])
  expect(await ask(window, `bridge.invoke('fail').catch((error) => error.message)`)).toContain('has expired')

  // Long texts travel in parts, which must not end within a character.
  const texts = `['', ' '].map((start) => start + '\u{1f54a}'.repeat(120_000))`
  // The dove takes two UTF-16 units, so each text has about 240,000. The space in front of the
  // second text shifts all pairs by one: a cut at the same place that falls between two characters
  // in one text falls within a character in the other.
  expect(
    await ask(
      window,
      `Promise.all(${texts}.map(async (text) => (await bridge.invoke('echo', text))[0] === text))`,
    ),
  ).toEqual([true, true])

  // A large push must not be overtaken by the small one after it.
  await ask(
    window,
    `window.got = []; bridge.on('news', (...args) => got.push(args.map((arg) => arg.length ?? arg))); 0`,
  )
  window.webContents.send('news', bytes)
  window.webContents.send('news', 1, 2)
  // The page notes the length of what has one and otherwise the value itself, so the byte array
  // appears as 3,000,000 and the numbers as 1 and 2.
  await eventually(() => ask(window, 'got')).toEqual([[3_000_000], [1, 2]])
  // Handlers belong to the shared ipcMain and not to a window, so they would outlast this test. A
  // later one registers its own echo.
  ipcMain.removeHandler('echo')
  ipcMain.removeHandler('fail')
})

test('a page hears what was sent while it was loading, also after a reload', async () => {
  writeFileSync(
    join(folder, 'pages', 'listener.html'),
    `<script type="module">window.got = []; bridge.on('news', (text) => got.push(text))</script>`,
  )
  const window = new BrowserWindow({ preload: { script: preload } })
  // Not awaited yet, so that both messages are sent before the page has a listener. They must be
  // kept and then arrive in their order.
  const loaded = window.loadFile(join(folder, 'pages', 'listener.html'))
  window.webContents.send('news', 'one')
  window.webContents.send('news', 'two')
  await loaded
  await eventually(() => ask(window, 'got')).toEqual(['one', 'two'])

  const reloaded = happened(window.webContents, 'did-finish-load')
  // The timer lets the page answer this call first. A reload at once could take away the page
  // while the answer is still due.
  await ask(window, 'setTimeout(() => location.reload()); 0')
  await reloaded
  window.webContents.send('news', 'three')
  // The reloaded page starts with an empty list, so "three" alone also proves that the earlier
  // messages aren't delivered a second time.
  await eventually(() => ask(window, 'got')).toEqual(['three'])
})

test('a chosen file with a Chinese name is found', async () => {
  const window = await openWindow()
  const file = join(folder, '主日 1.qz')
  writeFileSync(file, 'content')
  await ask(window, `window.chooser = Object.assign(document.createElement('input'), { type: 'file' }); 0`)
  // One session serves both commands below, because the object id that the first returns is valid
  // only in the session that asked for it. With touch, each command would get a new session.
  const tell = await reach(window)
  const { result } = (await tell('Runtime.evaluate', { expression: 'chooser' })) as {
    result: { objectId: string }
  }
  await tell('DOM.setFileInputFiles', { files: [file], objectId: result.objectId })
  expect(await window.webContents.getFilePath('chooser.files[0]')).toBe(file)
})

test('closing asks first, and a refusal keeps the window', async () => {
  const window = await openWindow()
  // Refuses one time only, so the second attempt further down goes through.
  window.once('close', (event) => event.preventDefault())
  const asked = happened(window, 'close')
  void touch(window, 'Page.close')
  await asked
  expect(await ask(window, '1 + 1')).toBe(2)

  const closed = happened(window, 'closed')
  // The page may vanish before it answers. The catch keeps that from becoming an unhandled
  // rejection; the closed event tells what counts.
  void touch(window, 'Page.close').catch(() => {})
  await closed
  expect(window.isDestroyed()).toBe(true)
  expect(BrowserWindow.getAllWindows()).toEqual([])
})

test('a window without the system’s title bar brings its own buttons', async () => {
  const window = await openWindow({
    titleBarOverlay: { color: '#102030', symbolColor: '#ffffff', height: 36 },
  })
  const room = `getComputedStyle(document.documentElement).getPropertyValue('--window-controls-width')`
  // Three buttons of 46 pixels make 138. The page keeps its full inner width of 600, so the
  // buttons lie over it.
  expect(await ask(window, `[${room}, innerWidth]`)).toEqual(['138px', 600])
  const click = async (x: number) => {
    // 18 is half of the bar's height of 36.
    const place = { x, y: 18, button: 'left', clickCount: 1 }
    await touch(window, 'Input.dispatchMouseEvent', { ...place, type: 'mousePressed' })
    await touch(window, 'Input.dispatchMouseEvent', { ...place, type: 'mouseReleased' })
  }

  // The middle of the second button from the right: 600 - 69 = 531, between 508 and 554. Once the
  // window is maximized to 1920, the same button lies at 1851 and brings the old size back.
  await click(600 - 1.5 * 46)
  await eventually(() => ask(window, 'innerWidth')).toBe(1920)
  await click(1920 - 1.5 * 46)
  await eventually(() => ask(window, 'innerWidth')).toBe(600)
  // The clicks on the buttons must not take the focus from the field that had it.
  expect(await ask(window, 'document.activeElement.localName')).toBe('input')

  const asked = happened(window, 'close')
  window.once('close', (event) => event.preventDefault())
  // The middle of the rightmost button, at 577. It has to ask like any other way of closing, so
  // the listener above can refuse.
  await click(600 - 0.5 * 46)
  await asked
  expect(window.isDestroyed()).toBe(false)
  window.setFullScreen(true)
  // In full screen no room is kept for the buttons.
  await eventually(() => ask(window, room)).toBe('0px')
})

test('after several changes in a row, a reloaded page has the latest look and opens each link once', async () => {
  const window = await openWindow({ titleBarOverlay: { color: '#102030' } })
  window.setTitleBarOverlay({ color: '#203040' })
  window.setTitle('Sunday')
  const reloaded = happened(window.webContents, 'did-finish-load')
  await ask(window, 'setTimeout(() => location.reload()); 0')
  await reloaded
  expect(await ask(window, 'document.title')).toBe('Sunday')
  await ask(window, `open('https://example.org/one'); open('https://example.org/two'); 0`)
  await eventually(() => readFileSync(openedFile, 'utf8')).toMatch(/two/)
  // The wait above ends as soon as the second address is there. Comparing the whole text then
  // shows an address that was written twice.
  expect(readFileSync(openedFile, 'utf8')).toBe('https://example.org/one\nhttps://example.org/two\n')
  // The later test of links compares the whole file as well and must find it without these lines.
  rmSync(openedFile)
})

test('keys in the table are taken before the page sees them', async () => {
  const window = await openWindow()
  // The listener runs in the capture phase, so a key is missing from the list only if it was taken
  // before the page's own handlers.
  await ask(window, `window.seen = []; addEventListener('keydown', ({ key }) => seen.push(key), true); 0`)
  const pressed: string[] = []
  window.webContents.setKeyTable([
    { key: 's', mod: true, press: () => pressed.push('save') },
    { key: 's', mod: true, shift: true, press: () => pressed.push('save as') },
    { key: 'Escape', press: () => pressed.push('escape') },
  ])
  // Where there are no developer tools, asking for them must not cost the page its keys.
  await window.webContents.toggleDevTools()
  await ask(window, 'document.hasFocus()')
  const control = 2
  const shift = 8
  await pressKey(window, 's', control)
  // With shift the key arrives as a capital S and must still find the entry written with a small
  // one, and not the entry without shift.
  await pressKey(window, 'S', control | shift)
  await pressKey(window, 'Escape')
  // 1 is the Alt key in the browser's sum of modifiers. Control and Alt with s is in no entry, so
  // the page gets this key, just as it gets the plain a.
  await pressKey(window, 's', control | 1)
  await pressKey(window, 'a')
  await eventually(() => pressed).toEqual(['save', 'save as', 'escape'])
  expect(await ask(window, 'seen')).toEqual(['s', 'a'])
})

test('a window fills the second display, and displays can come and go', async () => {
  const [main, beamer] = screen.getAllDisplays()
  expect([main.label, beamer.label]).toEqual(['Main', 'Beamer'])
  const window = new BrowserWindow({ ...beamer.bounds, show: false, frame: false })
  // Has to be registered before loading begins, or the event could pass unheard and the window
  // would stay hidden.
  window.once('ready-to-show', () => {
    window.show()
    window.setFullScreen(true)
  })
  await window.loadFile(pageFile)
  await eventually(() => window.getBounds()).toEqual(beamer.bounds)
  await eventually(() => ask(window, '[innerWidth, innerHeight]')).toEqual([1280, 720])

  const look = () => window.webContents.takeThumbnail(320)
  const first = await look()
  expect(first.readUInt32BE(16)).toBe(320)
  await ask(window, "document.body.style.background = 'red'")
  // Different bytes after the change of colour prove that a thumbnail is taken anew and isn't the
  // first one kept.
  await eventually(async () => (await look()).equals(first)).toBe(false)

  const changes: string[] = []
  screen.on('display-added', (_event, { label }) => changes.push(`+${label}`))
  screen.on('display-removed', (_event, { label }) => changes.push(`-${label}`))
  const id = await screen.simulateDisplay({ x: 3200, y: 0, width: 800, height: 600 }, 'Stage')
  await screen.removeSimulatedDisplay(id)
  // No waiting is needed: simulating and removing a display each end only after a look at the
  // list, and that look sends the events.
  expect(changes).toEqual(['+Stage', '-Stage'])
})

test('a window fills a display between others, also when it is scaled', async () => {
  // The scaled display lies from 3200 to 5120, where Stage begins, so it has neighbours on both
  // sides.
  const ids = [
    await screen.simulateDisplay({ x: 3200, y: 0, width: 1920, height: 1080 }, 'Scaled', 1.5),
    await screen.simulateDisplay({ x: 5120, y: 0, width: 1024, height: 768 }, 'Stage'),
  ]
  // The windows open side by side, since nothing is awaited until both have been started. Their
  // bounds are read from the list and not repeated from above, where the sizes are given before
  // scaling.
  const windows = ids.map(async (id) => {
    const { bounds } = screen.getAllDisplays().find((display) => display.id === id)!
    const window = new BrowserWindow({ ...bounds, frame: false, fullscreen: true })
    await window.loadFile(pageFile)
    await eventually(() => window.getBounds()).toEqual(bounds)
    return window
  })
  const [scaled, stage] = await Promise.all(windows)
  const size = '[innerWidth, innerHeight, devicePixelRatio]'
  // 1920 by 1080 at a scale of 1.5 leaves the page 1280 by 720.
  await eventually(() => ask(scaled, size)).toEqual([1280, 720, 1.5])
  await eventually(() => ask(stage, size)).toEqual([1024, 768, 1])
  // Leaves the two displays of the start, which later tests pick by their position in the list.
  for (const id of ids) await screen.removeSimulatedDisplay(id)
})

test('a crashed page is reported and can be loaded again', async () => {
  const window = await openWindow()
  const gone = new Promise((resolve) => {
    window.webContents.once('render-process-gone', (_event, details) => resolve(details.reason))
  })
  // The page that should answer this is gone, so the call may fail; the event above reports the
  // crash.
  touch(window, 'Page.crash').catch(() => {})
  expect(await gone).toBe('crashed')
  expect(window.webContents.isCrashed()).toBe(true)
  // Sending to a crashed page must not throw.
  window.webContents.send('news', 'nobody hears this')

  // As the browser's own button does, which the user finds on the crashed page.
  const loaded = happened(window.webContents, 'did-finish-load')
  await touch(window, 'Page.reload')
  await loaded
  expect(await ask(window, 'typeof bridge.invoke')).toBe('function')
  expect(window.webContents.isCrashed()).toBe(false)
  // Whoever worked in it goes on typing.
  await eventually(() => ask(window, 'document.hasFocus()')).toBe(true)
})

test('a window that somebody makes too small to work in gets its least size back', async () => {
  const window = await openWindow({ minWidth: 500, minHeight: 300 })
  const { windowId } = (await touch(window, 'Browser.getWindowForTarget')) as { windowId: number }
  // Goes past the shell straight to the browser, as dragging the window's edge would, so that the
  // shell learns of the size only afterwards. The windowId is the browser's number, not window.id.
  await browser.call('Browser.setWindowBounds', { windowId, bounds: { width: 200, height: 200 } })
  await eventually(() => window.getBounds()).toMatchObject({ width: 500, height: 300 })
})

test('a window opens though the system ends the processes of all pages meanwhile', async () => {
  const window = new BrowserWindow({ preload: { script: preload } })
  // The shell only reports the loss. Loading again is up to the application, and without this line
  // the window would depend on a page that was killed.
  window.webContents.on('render-process-gone', () => window.webContents.reload())
  const loaded = window.loadFile(pageFile)
  // Goes on without a pause until six processes have been counted, over however many rounds: 2, 1
  // and 3 would do. So pages are hit at different stages of opening.
  for (let killed = 0; killed < 6; ) killed += await killPages()
  await loaded
  await eventually(() => ask(window, 'typeof bridge.invoke').catch(() => '')).toBe('function')
})

test('a page that hangs is reported until it answers again', async () => {
  const window = await openWindow()
  const hung = happened(window, 'unresponsive')
  // Attached while the page still answers; the same session later ends the endless loop.
  const tell = await reach(window)
  tell('Runtime.evaluate', { expression: 'while (true);' }).catch(() => {})
  await hung
  // One page that hangs must not hold up another window.
  const other = await openWindow()
  expect(await ask(other, '1 + 1')).toBe(2)
  const answered = happened(window, 'responsive')
  await tell('Runtime.terminateExecution')
  await answered
})

test('a page hears that its closed-off frames have crashed or stand still, and goes on itself', async () => {
  const window = await openWindow()
  /** Answers when the page has lost the frame and taken it away. */
  const losesFrame = (content: string) =>
    ask(
      window,
      `new Promise((lost) => {
        const frame = Object.assign(document.createElement('iframe'), { srcdoc: ${JSON.stringify(content)} })
        frame.setAttribute('sandbox', 'allow-scripts')
        addEventListener('shell:frames-lost', () => lost(frame.remove()), { once: true })
        document.body.append(frame)
      })`,
    )

  // Awaited only after the crash, because the promise is fulfilled when the page hears of the
  // loss.
  const crashed = losesFrame('A star')
  // The frame's target appears some time after the element was added, so the search is repeated
  // until attaching succeeds.
  const frame = await vi.waitFor(() => reachTarget('iframe', 'about:srcdoc'))
  frame('Page.crash').catch(() => {})
  await crashed
  // This frame doesn't crash but never finishes its script. The page can report it only because
  // its own scripts go on meanwhile.
  await losesFrame('<script>while (true);</script>')
  expect(await ask(window, '1 + 1')).toBe(2)
  expect(window.webContents.isCrashed()).toBe(false)
  // It is given several seconds.
}, 60_000)

test('windows come back when the whole browser was killed', async () => {
  ipcMain.handle('echo', (_event, text) => text)
  const { bounds } = screen.getAllDisplays()[1]
  const window = await openWindow({ ...bounds, fullscreen: true })
  // Listens before the browser is killed, so that the load which brings the page back can't be
  // missed.
  const loaded = happened(window.webContents, 'did-finish-load')
  browser.kill()
  await happened(browser, 'lost')
  // There is no browser at this moment, and sending must not throw.
  window.webContents.send('news', 'waits')
  await loaded
  // The handler was registered once, before the loss, and has to serve the page in the new
  // browser, too.
  expect(await ask(window, `bridge.invoke('echo', 'back')`)).toBe('back')
  await eventually(() => window.getBounds()).toEqual(bounds)
  expect(window.isDestroyed()).toBe(false)
  ipcMain.removeHandler('echo')
})

test('foreign pages and frames get no bridge, and links leave through the system', async () => {
  writeFileSync(join(folder, 'foreign.html'), '<title>Foreign</title>')
  const window = await openWindow()
  await ask(window, `location.href = '../foreign.html'; 0`)
  await ask(window, `open('https://example.org/help'); 0`)
  await ask(
    window,
    `const a = document.createElement('a'); a.href = 'mailto:help@example.org'; document.body.append(a); a.click(); 0`,
  )
  await eventually(() => readFileSync(openedFile, 'utf8')).toBe(
    'https://example.org/help\nmailto:help@example.org\n',
  )
  // The title shows that the step to foreign.html was refused and the page stayed; the count after
  // it shows that open() made no window of its own.
  expect(await ask(window, 'document.title')).toBe('Page')
  expect(BrowserWindow.getAllWindows()).toHaveLength(1)
  // The frame loads the very address of the page, so it is left without a bridge for being a frame
  // and not for its content.
  const inFrame = `new Promise((resolve) => {
    const frame = document.createElement('iframe')
    frame.onload = () => resolve(typeof frame.contentWindow.bridge)
    frame.src = location.href
    document.body.append(frame)
  })`
  expect(await ask(window, inFrame)).toBe('undefined')

  // Another program on this computer finds the port, but not the secret.
  const { WebSocket } = await import('ws')
  // The origin is one that a local page would have, so the wrong secret alone has to be enough for
  // a refusal during the handshake, before any message is taken.
  const intruder = new WebSocket(`${bridgeServer.address}?secret=guessed&carries=messages`, {
    origin: 'file://',
  })
  const refusal = new Promise((resolve) => intruder.on('error', ({ message }) => resolve(message)))
  expect(await refusal).toContain('401')
})

test('dialogs are answered from a file, or by the shell’s own window', async () => {
  const answers = join(folder, 'answers')
  vi.stubEnv('SELVANE_DIALOGS', answers)
  // One answer to a line, used up in order: the first goes to the save dialog, the second to the
  // open dialog. The answered name has no extension, and the filter adds .qz.
  writeFileSync(answers, '{"filePath":"/tmp/sunday"}\n{"canceled":true}\n')
  const filters = [{ name: 'Programme', extensions: ['qz'] }]
  expect(await dialog.showSaveDialog(null, { title: 'Save it', filters })).toEqual({
    canceled: false,
    filePath: '/tmp/sunday.qz',
  })
  expect(await dialog.showOpenDialog(null, { filters })).toEqual({ canceled: true, filePaths: [] })
  // Written anew, with the same answer as before.
  writeFileSync(answers, '{"filePath":"/tmp/sunday"}')
  expect(await dialog.showSaveDialog(null, { filters })).toMatchObject({ filePath: '/tmp/sunday.qz' })
  expect(JSON.parse(readFileSync(`${answers}.asked`, 'utf8').split('\n')[0])).toMatchObject({
    kind: 'save',
    title: 'Save it',
  })
  // From here on no file answers, so the dialogs open windows of their own.
  vi.unstubAllEnvs()

  writeFileSync(join(folder, 'pages', 'a.qz'), '')
  // Not awaited, so that the dialog is still open when the next one is asked for. That second one
  // is cancelled at once and opens no window.
  const opened = dialog.showOpenDialog(null, { defaultPath: join(folder, 'pages'), filters })
  // The key was pressed twice.
  expect(await dialog.showOpenDialog(null, { filters })).toEqual({ canceled: true, filePaths: [] })
  await eventually(() => BrowserWindow.getAllWindows().length).toBe(1)
  const [window] = BrowserWindow.getAllWindows()
  // The folder also holds the HTML pages of earlier tests. Only a.qz is listed, because the filter
  // applies.
  await eventually(() =>
    ask(window, `[...document.querySelectorAll('li span')].map((name) => name.textContent)`),
  ).toEqual(['a.qz'])
  // The window may be gone before it can answer.
  const choose = `document.querySelector('li').click(); document.querySelector('.main').click(); 0`
  await ask(window, choose).catch(() => {})
  expect(await opened).toEqual({ canceled: false, filePaths: [join(folder, 'pages', 'a.qz')] })

  const saved = dialog.showSaveDialog(null, { defaultPath: join(folder, 'pages', 'a.qz'), filters })
  await eventually(() => BrowserWindow.getAllWindows().length).toBe(1)
  const [saving] = BrowserWindow.getAllWindows()
  const press = (button: string) => `document.querySelector('footer button${button}').click(); 0`
  // Until the button exists the click throws and the catch gives undefined, so the look is
  // repeated. The first click that works answers 0 and ends it, so the button is pressed once.
  await eventually(() => ask(saving, press('.main')).catch(() => {})).toBe(0)
  // The file exists already, so a second window asks before it is replaced.
  await eventually(() => BrowserWindow.getAllWindows().length).toBe(2)
  const question = BrowserWindow.getAllWindows()[1]
  await eventually(() => ask(question, `document.querySelectorAll('footer button').length`)).toBe(2)
  await ask(question, press('.main')).catch(() => {})
  // The main button of the question is the careful choice: it closes the question alone, and the
  // save dialog is back in front with nothing decided.
  await eventually(() => [question.isDestroyed(), saving.isFocused()]).toEqual([true, true])
  saving.destroy()
  // Destroying the dialog's window counts as cancelling, so the caller gets an answer and doesn't
  // wait for ever.
  expect(await saved).toEqual({ canceled: true, filePath: '' })

  // A dialog that outlived its window would keep the program running.
  const owner = new BrowserWindow()
  const unanswered = dialog.showOpenDialog(owner, { filters })
  await eventually(() => BrowserWindow.getAllWindows().length).toBe(2)
  // Has to take the dialog's window along and settle its promise; the lines below check both.
  owner.destroy()
  expect(await unanswered).toEqual({ canceled: true, filePaths: [] })
  expect(BrowserWindow.getAllWindows()).toEqual([])
})
