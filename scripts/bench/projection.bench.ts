// From the operator's key to the new text on two screens, beside two bare pages that show a text sent the same way.
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core'
import type { ProgramDocument, Slide } from '../../bridge/records'
import { DEFAULT_STYLE } from '../../renderer/program/style'
import { bridgeServer } from '../../shell/bridge/server'
import { browser } from '../../shell/browser/browser'
import { app, BrowserWindow, ipcMain, screen } from '../../shell/index'
import { Operator } from '../../tests/support/operator'
import {
  HALL,
  makeSampleMedia,
  SAMPLE_OUTPUTS,
  STAGE,
  writeProgram,
} from '../../tests/support/sample-program'
import { Selvane, THREE_SCREENS, until } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { type BenchRow, median } from './figures'

const STEPS = 100
const LONG_SERVICE = 10_000
const MB = 1024 * 1024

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
    for (let step = -10; step < STEPS; step++) {
      const [own, other] = [await timeStep(ours), await timeStep(bare)]
      if (step < 0) continue
      times.ours.push(own)
      times.bare.push(other)
    }
    const frames = await watchPicture(screens[0], () => stepThrough(ours.keys, 60, 40))

    const before = await measureMemory(program, ours)
    await stepThrough(ours.keys, LONG_SERVICE, 0)
    const after = await measureMemory(program, ours)
    const growth = Object.entries(after).map(([part, size]) => `${part} ${signed(size - before[part])} MB`)
    return [
      {
        what: 'from the key to the new text on two screens, median',
        ours: `${median(times.ours).toFixed(1)} ms`,
        yardstick: `bare pages ${median(times.bare).toFixed(1)} ms`,
        aim: 'at most 30 ms more',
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
    await program.dispose()
    await bare.close()
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** 200 songs over a bright video, so that a black picture would stand out. */
async function writeLongProgram(folder: string): Promise<string> {
  const media = await makeSampleMedia(folder)
  const program = Array.from(
    { length: 200 },
    (_, index): Slide => ({
      type: 'lyrics',
      id: `song-${index}`,
      title: `第 ${index + 1} 首`,
      sections: Array.from(
        { length: 4 },
        (_, section) => `第 ${index + 1} 首 第 ${section + 1} 段\n照亮我今天要走的路`,
      ),
      currentSection: 0,
    }),
  )
  const document: ProgramDocument = {
    program,
    defaultStyle: { ...DEFAULT_STYLE, background: { type: 'video', path: media.film } },
    profiles: SAMPLE_OUTPUTS.map((output) => ({ ...output, styleOverrides: {} })),
    displayAssignments: {},
  }
  return writeProgram(join(folder, 'long.qz'), document)
}

/** Where keys are pressed, and where the text appears. */
interface Setting {
  readonly keys: Page
  readonly screens: readonly Page[]
}

/** Two windows that show the text of a payload and nothing else, sent by a third over the same bridge. */
async function openBarePages(folder: string): Promise<Setting & { close(): Promise<void> }> {
  const userData = join(folder, 'bare')
  Object.assign(process.env, {
    SELVANE_HEADLESS: '1',
    SELVANE_USER_DATA: userData,
    SELVANE_DEBUG_PORT: '0',
    SELVANE_SCREENS: THREE_SCREENS,
  })
  app.on('window-all-closed', () => {})
  await app.whenReady()
  const script = await readFile(join(process.cwd(), 'dist/preload/preload.js'), 'utf8')
  const pages = {
    keys: `let count = 0
      addEventListener('keydown', () => church.projectSlideTo('', { content: String(++count) }))`,
    text: `church.onShowSlide(({ content }) => { document.querySelector('.current p').textContent = content })`,
  }
  const windows: BrowserWindow[] = []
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
  ipcMain.handle('project-slide-to', (_event, _output, data) => {
    for (const window of windows.slice(1)) window.webContents.send('show-slide', data)
  })
  const port = await readFile(join(userData, 'debug-port'), 'utf8')
  const connection: Browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const find = (name: string) =>
    connection
      .contexts()
      .flatMap((context) => context.pages())
      .find((page) => page.url().endsWith(name))!
  return {
    keys: find('keys-0.html'),
    screens: [find('text-1.html'), find('text-2.html')],
    async close() {
      await connection.close()
      screen.stop()
      for (const window of windows) window.destroy()
      bridgeServer.stop()
      await browser.stop()
    },
  }
}

declare global {
  interface Window {
    /** when the last key was pressed, or the last new text painted; in ms since 1970 */
    happened?: number
  }
}

async function watch({ keys, screens }: Setting): Promise<void> {
  await keys.evaluate(() => {
    const listen = (event: KeyboardEvent) => {
      window.happened = performance.timeOrigin + event.timeStamp
    }
    addEventListener('keydown', listen, true)
  })
  for (const page of screens) await page.evaluate(noticeNewText)
}

/** Runs in the page. Its transition doesn't count: the text is there when it begins to appear. */
function noticeNewText(): void {
  const afterPainting = (act: () => void) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = act
    port2.postMessage('')
  }
  let lastFrame: unknown
  const followFrames = () => {
    afterPainting(() => {
      lastFrame = document.timeline.currentTime
    })
    requestAnimationFrame(followFrames)
  }
  followFrames()

  let shown = ''
  const look = () => {
    const layer = document.querySelector<HTMLElement>('.current')
    const text = layer?.querySelector('p')?.textContent ?? ''
    if (text === shown || layer?.style.opacity !== '1') return
    shown = text
    const notice = () =>
      afterPainting(() => {
        window.happened = performance.timeOrigin + performance.now()
      })
    // A change made while a frame is prepared is painted with it, any other with the next.
    if (document.timeline.currentTime === lastFrame) requestAnimationFrame(notice)
    else notice()
  }
  new MutationObserver(look).observe(document.documentElement, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ['style', 'class'],
  })
}

async function timeStep({ keys, screens }: Setting): Promise<number> {
  for (const page of screens) {
    await page.evaluate(() => {
      window.happened = undefined
    })
  }
  await keys.keyboard.press('ArrowDown')
  const pressed = await keys.evaluate(() => window.happened!)
  const painted = await Promise.all(
    screens.map((page) => until('the new text', () => page.evaluate(() => window.happened))),
  )
  // The transition ends before the next step.
  await new Promise((resolve) => setTimeout(resolve, 300))
  return Math.max(...painted) - pressed
}

async function stepThrough(page: Page, count: number, pause: number): Promise<void> {
  for (let step = 0; step < count; step++) {
    // There and back again, a song at a time.
    await page.keyboard.press(step % 8 < 4 ? 'ArrowDown' : 'ArrowUp')
    if (pause) await new Promise((resolve) => setTimeout(resolve, pause))
  }
}

/** The mean brightness of each picture that the page shows meanwhile, 0 to 255. */
async function watchPicture(page: Page, during: () => Promise<void>): Promise<number[]> {
  const session = await page.context().newCDPSession(page)
  const pictures: string[] = []
  session.on('Page.screencastFrame', ({ data, sessionId }) => {
    pictures.push(data)
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
  })
  await session.send('Page.startScreencast', { format: 'jpeg', maxWidth: 160, maxHeight: 90 })
  await during()
  await session.send('Page.stopScreencast')
  await session.detach()
  return Promise.all(pictures.map(measureBrightness))
}

async function measureBrightness(picture: string): Promise<number> {
  const image = await loadImage(Buffer.from(picture, 'base64'))
  const context = createCanvas(image.width, image.height).getContext('2d')
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, image.width, image.height)
  return data.reduce((sum, value, index) => (index % 4 === 3 ? sum : sum + value), 0) / (data.length * 0.75)
}

/** What is really in use, in MB: garbage is collected first where that can be asked for. */
async function measureMemory(program: Selvane, { keys, screens }: Setting): Promise<Record<string, number>> {
  const readHeap = async (page: Page) => {
    const session: CDPSession = await page.context().newCDPSession(page)
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize } = await session.send('Runtime.getHeapUsage')
    await session.detach()
    return usedSize / MB
  }
  return {
    editor: await readHeap(keys),
    screen: await readHeap(screens[0]),
    'main process': program.memory / MB,
  }
}

const signed = (size: number) => `${size < 0 ? '−' : '+'}${Math.abs(size).toFixed(0)}`
