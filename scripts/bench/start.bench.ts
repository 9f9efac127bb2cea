// How long the operator waits for the editor, beside the same browser with an empty page.
import { spawn } from 'node:child_process'
import { cpSync, existsSync, readFileSync, rmSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import { findChromium } from '../../shell/browser/find'
import { launch, until } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'

const ROUNDS = amount(5)
/** The editor is whole by then, and has noted what makes its next start quicker. */
const SETTLED_MS = 8000

export async function benchStart(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  try {
    const userData = join(folder, 'user-data')
    cpSync(process.env.SELVANE_SIGNED_IN_FOLDER!, userData, { recursive: true })
    const rounds: { readonly ours: number; readonly bare: number }[] = []
    // Side by side in each round, so that a busy moment of the machine meets both; the first one warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      const times = { ours: await startEditor(userData), bare: await startBrowser(folder) }
      if (round > 0) rounds.push(times)
    }
    const seconds = (times: readonly number[]) => `${(median(times) / 1000).toFixed(2)} s`
    const ratio = median(rounds.map(({ ours, bare }) => ours / bare))
    return [
      {
        what: 'from the launch to the editor’s own text',
        ours: `${ratio.toFixed(1)} × (${seconds(rounds.map(({ ours }) => ours))})`,
        yardstick: `browser with an empty page ${seconds(rounds.map(({ bare }) => bare))}`,
        // Holds on a slow machine as on a quick one.
        aim: 'at most 2.5 ×',
      },
    ]
  } finally {
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Nobody joins before all is there: a debugger makes the browser read the page's program twice. */
async function startEditor(userData: string): Promise<number> {
  rmSync(join(userData, 'debug-port'), { force: true })
  const launched = Date.now()
  const program = launch(userData)
  const gone = new Promise((resolve) => program.once('exit', resolve))
  try {
    await wait(SETTLED_MS)
    const portFile = join(userData, 'debug-port')
    const port = await until('the port', () => existsSync(portFile) && readFileSync(portFile, 'utf8').trim())
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const editor = await until('the editor', () => findPage(browser, 'editor.html'))
    return (await firstText(editor)) - launched
  } finally {
    program.kill()
    await gone
  }
}

async function startBrowser(folder: string): Promise<number> {
  const page = join(folder, 'empty.html')
  await writeFile(page, '<!doctype html><title>Empty</title><p>.</p>')
  const profile = join(folder, 'profile')
  await rm(join(profile, 'DevToolsActivePort'), { force: true })

  const launched = Date.now()
  const process = spawn(
    findChromium(),
    [
      '--headless',
      '--no-sandbox',
      '--no-first-run',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      `--app=${pathToFileURL(page)}`,
    ],
    { stdio: 'ignore' },
  )
  const gone = new Promise((resolve) => process.once('exit', resolve))
  const portFile = join(profile, 'DevToolsActivePort')
  const port = await until(
    'the port',
    () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0],
  )
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const painted = await firstText(await until('the page', () => findPage(browser, 'empty.html')))
  await browser.close()
  process.kill()
  await gone
  return painted - launched
}

const findPage = (browser: Browser, name: string) =>
  browser
    .contexts()[0]
    .pages()
    .find((page) => page.url().endsWith(name))

/** When the page first showed text of its own, in ms since 1970. The title bar and a busy mark don't count. */
function firstText(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const observer = new PerformanceObserver((list) => {
          for (const { element, startTime } of list.getEntries() as LargestContentfulPaint[]) {
            if (element && !element.closest('[aria-busy="true"]')) resolve(performance.timeOrigin + startTime)
          }
        })
        observer.observe({ type: 'largest-contentful-paint', buffered: true })
      }),
  )
}
