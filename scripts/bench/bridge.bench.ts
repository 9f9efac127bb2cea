// How fast pages and main process speak to each other, beside a bare socket between the same two.
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { bridgeServer } from '../../shell/bridge/server'
import { browser } from '../../shell/browser/browser'
import { app, BrowserWindow, ipcMain, screen } from '../../shell/index'
import { amount, type BenchRow, median } from './figures'

/**
 * One more round than this is run, because round 0 only warms up.
 */
const ROUNDS = amount(5)
/**
 * Has to be even, because measureInPage uses half of it as an index into the sorted times.
 */
const REQUESTS = amount(2000, 20)
const MB = 1024 * 1024

/**
 * All in milliseconds: one small exchange, then 50 MB in each direction.
 */
interface Figures {
  readonly trip: number
  readonly toMain: number
  readonly toPage: number
}

/**
 * Sets up both ways between this process and one page, then runs the same measureInPage over each,
 * so that only the line differs.
 */
export async function benchBridge(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  process.env.SELVANE_HEADLESS = '1'
  process.env.SELVANE_USER_DATA = join(folder, 'user-data')
  // Has to stay above the 50 MB sent in one message, since ws closes a connection that goes over
  // its limit.
  const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', maxPayload: 100 * MB })
  echo.on('connection', (socket) => {
    socket.on('message', (data, isBinary) => {
      // Bytes are answered with a word, and a word that asks for bytes with bytes.
      if (isBinary) socket.send('taken')
      else socket.send(String(data) === 'bytes' ? Buffer.alloc(50 * MB) : String(data))
    })
  })
  try {
    app.on('window-all-closed', () => {})
    await app.whenReady()
    // The program's own script for pages, with the quickest answers there can be.
    ipcMain.handle('get-displays', () => [])
    // One handler serves both directions: an array with content is taken and answered with null,
    // an empty one is answered with 50 MB.
    ipcMain.handle('load-program-from-buffer', (_event, bytes: Uint8Array) =>
      bytes.length > 0 ? null : Buffer.alloc(50 * MB),
    )
    const pageFile = join(folder, 'page.html')
    await writeFile(pageFile, '<!doctype html><title>Page</title>')
    // Read from the build output below the current directory, so the build has to exist and the
    // command has to run from the project's root.
    const script = await readFile(join(process.cwd(), 'dist/preload/preload.js'), 'utf8')
    const window = new BrowserWindow({ width: 600, height: 400, preload: { script } })
    await window.loadFile(pageFile)

    // The function travels to the page as its source text, so measureInPage and openSocket can use
    // nothing from this module except their arguments. "ask" is source text as well, an expression
    // that the page evaluates to a Line.
    const measure = (ask: string) =>
      window.webContents.executeJavaScript(
        `(${measureInPage})(${ask}, ${REQUESTS}, ${50 * MB})`,
      ) as Promise<Figures>
    const { port } = echo.address() as AddressInfo
    const bridge = `{
      ask: () => church.getDisplays(),
      give: (bytes) => church.loadProgramFromBuffer(bytes, ''),
      take: () => church.loadProgramFromBuffer(new Uint8Array(0), ''),
    }`
    // Evaluates to a promise, unlike the plain object above; measureInPage awaits either. Each
    // measure opens a socket of its own.
    const socket = `(${openSocket})(${port})`
    const ours: Figures[] = []
    const bare: Figures[] = []
    for (let round = 0; round <= ROUNDS; round++) {
      // The second measure starts only when the first has ended, so the two do not disturb each
      // other.
      const figures = [await measure(bridge), await measure(socket)]
      if (round === 0) continue
      ours.push(figures[0])
      bare.push(figures[1])
    }
    // Takes the median over the rounds. For "trip" each round's figure is already the median of
    // its requests.
    const row = (what: string, part: keyof Figures, aim: string): BenchRow => ({
      what,
      ours: milliseconds(ours.map((figures) => figures[part])),
      yardstick: `bare socket ${milliseconds(bare.map((figures) => figures[part]))}`,
      aim,
    })
    return [
      row('a request and its answer, median', 'trip', 'under 1 ms'),
      row('50 MB from a page to the main process', 'toMain', 'under 500 ms'),
      row('50 MB from the main process to a page', 'toPage', 'under 500 ms'),
    ]
  } finally {
    echo.close()
    screen.stop()
    for (const window of BrowserWindow.getAllWindows()) window.destroy()
    bridgeServer.stop()
    await browser.stop()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * Short times keep two decimals and longer ones none: 0.416 becomes "0.42 ms", 137.6 becomes "138
 * ms".
 */
const milliseconds = (times: readonly number[]) => {
  const time = median(times)
  return `${time < 10 ? time.toFixed(2) : Math.round(time)} ms`
}

/**
 * What both lines offer the page, so that one function can measure either.
 */
interface Line {
  ask(): Promise<unknown>
  give(bytes: Uint8Array): Promise<unknown>
  take(): Promise<unknown>
}

/** Runs in the page. */
async function measureInPage(
  opening: Line | Promise<Line>,
  requests: number,
  size: number,
): Promise<Figures> {
  const line = await opening
  const time = async (work: () => Promise<unknown>) => {
    const start = performance.now()
    await work()
    return performance.now() - start
  }
  const trips: number[] = []
  // Each request waits for the answer to the one before, so this measures the delay of a single
  // exchange, not how many fit in a second.
  for (let count = 0; count < requests; count++) trips.push(await time(line.ask))
  const bytes = new Uint8Array(size).fill(1) // as read from a file; the system gives out empty memory late
  // The comparison function matters, as sort would otherwise order numbers as text, with 10 before
  // 9. Of 2000 times, the one at index 1000 is taken.
  return {
    trip: trips.sort((one, other) => one - other)[requests / 2],
    toMain: await time(() => line.give(bytes)),
    toPage: await time(line.take),
  }
}

/** Runs in the page. */
async function openSocket(port: number): Promise<Line> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`)
  socket.binaryType = 'arraybuffer'
  // Sending on a socket that is still connecting throws, so the line is handed out only once it is
  // open.
  await new Promise((resolve) => {
    socket.onopen = resolve
  })
  // Answers carry no id: whichever message comes next settles the exchange. That holds only while
  // one exchange runs at a time, as measureInPage sees to by awaiting each.
  const exchange = (data: string | Uint8Array<ArrayBuffer>) =>
    new Promise((resolve) => {
      socket.onmessage = resolve
      socket.send(data)
    })
  return {
    // The server sends this text back unchanged. It is an empty list in JSON, matching the empty
    // list that the bridge's handler answers.
    ask: () => exchange('[]'),
    give: (bytes) => exchange(bytes as Uint8Array<ArrayBuffer>),
    take: () => exchange('bytes'),
  }
}
