// How long the operator waits for the editor, beside the same browser with an empty page.
import { spawn } from 'node:child_process'
import { cpSync, existsSync, readFileSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { findChromium } from '../../shell/browser/find'
import { Selvane, until } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { type BenchRow, median } from './figures'

const ROUNDS = 7

export async function benchStart(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  try {
    const userData = join(folder, 'user-data')
    cpSync(process.env.SELVANE_SIGNED_IN_FOLDER!, userData, { recursive: true })
    const ours: number[] = []
    const bare: number[] = []
    // Side by side in each round, so that a busy moment of the machine meets both; the first one warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      const times = [await startEditor(userData), await startBrowser(folder)]
      if (round === 0) continue
      ours.push(times[0])
      bare.push(times[1])
    }
    const seconds = (times: readonly number[]) => `${(median(times) / 1000).toFixed(2)} s`
    return [
      {
        what: 'from the launch to the first picture of the editor',
        ours: seconds(ours),
        yardstick: `browser with an empty page ${seconds(bare)}`,
        aim: 'at most 0.4 s more',
      },
    ]
  } finally {
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function startEditor(userData: string): Promise<number> {
  const launched = Date.now()
  const program = await Selvane.start({ userData })
  try {
    return (await firstPaint(await program.editor())) - launched
  } finally {
    await program.quit()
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
  const opened = await until('the page', () =>
    browser
      .contexts()[0]
      .pages()
      .find((candidate) => candidate.url().endsWith('empty.html')),
  )
  const painted = await firstPaint(opened)
  await browser.close()
  process.kill()
  await gone
  return painted - launched
}

/** When the page first showed something, in ms since 1970. */
function firstPaint(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const observer = new PerformanceObserver((list) => {
          const [entry] = list.getEntriesByName('first-contentful-paint')
          if (entry) resolve(performance.timeOrigin + entry.startTime)
        })
        observer.observe({ type: 'paint', buffered: true })
      }),
  )
}
