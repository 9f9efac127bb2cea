// From the operator's key to the new text on two screens, beside two bare pages that show a text sent the same way.
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { type Browser, chromium, type Page } from 'playwright-core'
import { bridgeServer } from '../../shell/bridge/server'
import { browser } from '../../shell/browser/browser'
import { app, BrowserWindow, ipcMain, screen } from '../../shell/index'
import { Operator } from '../../tests/support/operator'
import { HALL, STAGE } from '../../tests/support/sample-program'
import { Selvane, THREE_SCREENS } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'
import { measureMemory, type Setting, signed, stepThrough, timeStep, watch, writeLongProgram } from './steps'

/**
 * Compares the program's two outputs with two nearly empty windows that get their text over the
 * same bridge, which shows what the program itself adds to the delay. Both sides offer a page that
 * takes the keys and two that show the text, so the same step functions serve both. After the
 * timed steps, the first output is filmed during quick page turns to find black pictures. Last
 * comes a long run of steps between two memory measurements. The bare windows belong to this
 * process and have to be closed by hand.
 */
const STEPS = amount(100, 2)
const LONG_SERVICE = amount(10_000, 20)

export async function benchProjection(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  const bare = await openBarePages(folder)
  const program = await Selvane.startSignedIn({ args: [await writeLongProgram(folder)] })
  try {
    const operator = await Operator.sitsDownAt(program)
    await operator.opensOutput('主堂', 'Hall')
    await operator.opensOutput('领唱返送', 'Stage')
    const screens = [(await operator.output(HALL)).page, (await operator.output(STAGE)).page]
    const ours = { keys: operator.editor, screens }

    // Side by side in each round, so that a busy moment of the machine meets both; the first ones warm up.
    const times = { ours: [] as number[], bare: [] as number[] }
    await Promise.all([ours, bare].flatMap(watch))
    // The ten steps below zero are run but not counted.
    for (let step = -10; step < STEPS; step++) {
      // The second step starts only when the first is over, so the two sides never slow each other
      // down.
      const [own, other] = [await timeStep(ours), await timeStep(bare)]
      if (step < 0) continue
      // A step is done when the later screen shows it: 14 and 18 ms count as 18.
      times.ours.push(Math.max(...own))
      times.bare.push(Math.max(...other))
    }
    // Filming comes after the timed steps, because taking pictures would burden them. In the
    // table, a picture with a mean brightness under 8 of 255 counts as black.
    const frames = await watchPicture(screens[0], () => stepThrough(ours.keys, 60, 40))

    // The steps so far have already loaded what is loaded once, so it does not pass for growth.
    const before = await measureMemory(program, ours)
    await stepThrough(ours.keys, LONG_SERVICE, 0)
    const after = await measureMemory(program, ours)
    const growth = Object.entries(after).map(([part, size]) => `${part} ${signed(size - before[part])} MB`)
    return [
      {
        what: 'from the key to the new text on two screens, median',
        ours: `${median(times.ours).toFixed(1)} ms`,
        yardstick: `bare pages ${median(times.bare).toFixed(1)} ms`,
        aim: 'at most 16 ms more',
      },
      {
        what: 'black pictures during 60 page turns over a video',
        ours: `${frames.filter((brightness) => brightness < 8).length} of ${frames.length}`,
        yardstick: `darkest ${Math.min(...frames).toFixed(0)} of 255`,
        aim: 'none',
      },
      {
        what: 'memory taken by ten thousand steps',
        ours: growth.join(', '),
        yardstick: Object.entries(before)
          .map(([part, size]) => `${part} ${size.toFixed(0)} MB`)
          .join(', '),
        aim: 'level',
      },
    ]
  } finally {
    // Program and windows end before the folder goes, as it holds the pages and the user data of
    // the windows.
    await program.dispose()
    await bare.close()
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Two windows that show the text of a payload and nothing else, sent by a third over the same bridge. */
async function openBarePages(folder: string): Promise<Setting & { close(): Promise<void> }> {
  const userData = join(folder, 'bare')
  // Set before the app is ready. The debug port is left open with 0, and the real one is read from
  // a file in this user data folder further down.
  Object.assign(process.env, {
    SELVANE_HEADLESS: '1',
    SELVANE_USER_DATA: userData,
    SELVANE_DEBUG_PORT: '0',
    SELVANE_SCREENS: THREE_SCREENS,
  })
  app.on('window-all-closed', () => {})
  await app.whenReady()
  // Taken from the built output below the current folder, so the project must be built and the
  // bench started from its root. The pages get their church object from this script.
  const script = await readFile(join(process.cwd(), 'dist/preload/preload.js'), 'utf8')
  // Each key press sends the next number, 1, 2, 3 and so on, so the text changes with every step
  // and its arrival can be seen.
  const pages = {
    keys: `let count = 0
      addEventListener('keydown', () => church.projectSlideTo('', { content: String(++count) }))`,
    text: `church.onShowSlide(({ content }) => { document.querySelector('.current p').textContent = content })`,
  }
  const windows: BrowserWindow[] = []
  // The index sets both the screen and the file name: keys-0 on the first, text-1 and text-2 on
  // the others. Without three screens the bounds below would be missing.
  for (const [index, name] of (['keys', 'text', 'text'] as const).entries()) {
    const file = join(folder, `${name}-${index}.html`)
    await writeFile(
      file,
      `<!doctype html><title>Page</title><div class="current" style="opacity: 1"><p></p></div><script>${pages[name]}</script>`,
    )
    const { x, y } = screen.getAllDisplays()[index].bounds
    const window = new BrowserWindow({ x, y, width: 800, height: 600, preload: { script } })
    await window.loadFile(file)
    if (name === 'text') window.setFullScreen(true)
    windows.push(window)
  }
  // Passes the payload on to the two text windows; the first window only sends.
  ipcMain.handle('project-slide-to', (_event, _output, data) => {
    for (const window of windows.slice(1)) window.webContents.send('show-slide', data)
  })
  const port = await readFile(join(userData, 'debug-port'), 'utf8')
  const connection: Browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  // Looks a page up by the end of its address, which is why the file names carry a number: the two
  // text pages would otherwise be alike. The page must already be loaded.
  const find = (name: string) =>
    connection
      .contexts()
      .flatMap((context) => context.pages())
      .find((page) => page.url().endsWith(name))!
  return {
    keys: find('keys-0.html'),
    screens: [find('text-1.html'), find('text-2.html')],
    // Goes from the outside in: first the connection that controls the pages, then the windows,
    // then the bridge, and the browser that carries them last.
    async close() {
      await connection.close()
      screen.stop()
      for (const window of windows) window.destroy()
      bridgeServer.stop()
      await browser.stop()
    },
  }
}

/** The mean brightness of each picture that the page shows meanwhile, 0 to 255. */
async function watchPicture(page: Page, during: () => Promise<void>): Promise<number[]> {
  const session = await page.context().newCDPSession(page)
  const pictures: string[] = []
  // Listens before the filming starts, so that the first picture is not lost. The browser holds
  // back further pictures until earlier ones are acknowledged. An acknowledgement may fail when
  // the session is already closing, which does no harm to the pictures kept.
  session.on('Page.screencastFrame', ({ data, sessionId }) => {
    pictures.push(data)
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
  })
  // Small pictures are enough for a mean brightness and cost the page little.
  await session.send('Page.startScreencast', { format: 'jpeg', maxWidth: 160, maxHeight: 90 })
  await during()
  await session.send('Page.stopScreencast')
  await session.detach()
  // Decoding waits until the filming is over, so that it does not disturb the page turns.
  return Promise.all(pictures.map(measureBrightness))
}

async function measureBrightness(picture: string): Promise<number> {
  const image = await loadImage(Buffer.from(picture, 'base64'))
  const context = createCanvas(image.width, image.height).getContext('2d')
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, image.width, image.height)
  // Adds up red, green and blue and leaves out each fourth value, the opacity. Three quarters of
  // the values are colours: 160 × 90 pixels have 57,600 values, so the sum is divided by 43,200. A
  // single colour of 30, 60 and 90 gives 60.
  return data.reduce((sum, value, index) => (index % 4 === 3 ? sum : sum + value), 0) / (data.length * 0.75)
}
