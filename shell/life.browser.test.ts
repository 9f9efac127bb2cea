/*
 * Builds a small program on top of the shell, runs it in child processes and judges it by its
 * output, its exit code and its browser's process. `start` launches it with one argument and
 * gathers both output streams; the tests wait for words in there before they take the next step.
 * They share the build and, unless a start names another, the data folder, so a program has to be
 * gone before the next test begins. `/proc` and `mkfifo` tie them to Linux.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

// A small program of its own process: how it starts, meets a second launch, and ends.

const folder = mkdtempSync(join(tmpdir(), 'shell-life-'))
// Among the packages, so that the program finds them.
const programFolder = join(import.meta.dirname, '..', 'node_modules', '.shell-test')
const program = join(programFolder, 'program.js')
const environment = { ...process.env, SELVANE_HEADLESS: '1', SELVANE_USER_DATA: join(folder, 'data') }
const started: ChildProcess[] = []
/** Browsers that start side by side on a slow machine take their time. */
const PATIENCE = 60_000
vi.setConfig({ testTimeout: 5 * PATIENCE })

/**
 * The last argument steers the program: one that ends in `.pipe` starts a read that hangs,
 * `prepared` and `on-air` stop its clock, and `on-air` also prevents the default of
 * `browser-failed`. `JSON.stringify` turns the paths into quoted literals.
 */
const source = `
import { readFile } from 'node:fs'
import { app, BrowserWindow } from ${JSON.stringify(join(import.meta.dirname, 'index'))}
import { browser } from ${JSON.stringify(join(import.meta.dirname, 'browser', 'browser'))}
const say = (...words) => console.log(...words)
app.on('before-quit', () => say('before-quit'))
app.on('will-quit', () => say('will-quit'))
app.on('second-instance', (_event, args, folder) => say('second', args.at(-1), folder))
app.on('browser-failed', (event) => process.argv.at(-1) === 'on-air' && event.preventDefault())
// Nobody ever writes to it: the read hangs as from a network drive that has gone.
if (process.argv.at(-1).endsWith('.pipe')) readFile(process.argv.at(-1), () => {})
// The ends of a browser fall into one minute, however long a slow machine takes to bring it back.
if (/prepared|on-air/.test(process.argv.at(-1))) {
  const start = Date.now()
  Date.now = () => start
}
const whenReady = app.whenReady()
if (await app.requestSingleInstanceLock()) {
  say('first')
  await whenReady
  const window = new BrowserWindow()
  window.on('closed', () => say('closed'))
  window.webContents.on('did-finish-load', () => say('browser', browser.processId))
  window.loadURL('data:text/html,hello')
} else app.quit()
`

beforeAll(async () => {
  const entry = join(folder, 'program.ts')
  writeFileSync(entry, source)
  // Imports that begin with a letter or `@` stay imports and are found in `node_modules` at run
  // time. The shell's own files, named by paths, are bundled.
  await build({
    configFile: false,
    logLevel: 'error',
    root: folder,
    build: {
      ssr: true,
      target: 'node20',
      outDir: programFolder,
      rolldownOptions: {
        input: { program: entry },
        external: /^[@\w]/,
        output: { entryFileNames: '[name].js' },
      },
    },
  })
})

afterAll(() => {
  // Catches programs that a failed test has left running; for those that have ended it does
  // nothing.
  for (const child of started) child.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
  rmSync(programFolder, { recursive: true, force: true })
})

/**
 * `settings` come last, and so win over the shared environment.
 */
function start(argument: string, settings = {}) {
  const child = spawn(process.execPath, [program, argument], {
    cwd: folder,
    env: { ...environment, ...settings },
  })
  started.push(child)
  const run = {
    child,
    output: '',
    // With its last words.
    exitCode: new Promise<number | null>((resolve) => child.on('close', resolve)),
  }
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (part) => (run.output += part))
  return run
}

/**
 * Without a readable entry in `/proc` the process counts as gone.
 */
const isRunning = (processId: number) => {
  try {
    // A process that has ended but wasn't fetched yet counts as gone.
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${processId}/status`, 'utf8'))
  } catch {
    return false
  }
}

test('a second launch hands over its arguments, and a signal ends the program in order', async () => {
  const first = start('one')
  await vi.waitUntil(() => first.output.includes('first'), PATIENCE)
  // While the first one is still starting.
  const second = start('two.qz')
  expect(await second.exitCode).toBe(0)
  await vi.waitUntil(
    () => first.output.includes('second two.qz') && /browser \d+/.test(first.output),
    PATIENCE,
  )
  // The program runs in `folder`, so this shows that the second launch's working folder arrives
  // along with its arguments.
  expect(first.output).toContain(`second two.qz ${folder}`)

  const browserId = Number(/browser (\d+)/.exec(first.output)?.[1])
  expect(isRunning(browserId)).toBe(true)
  first.child.kill('SIGTERM')
  expect(await first.exitCode).toBe(0)
  // The output ends with a line break, so the last piece of the split is empty. The slice leaves
  // it out and takes the three lines before it.
  expect(first.output.split('\n').slice(-4, -1)).toEqual(['before-quit', 'closed', 'will-quit'])
  expect(isRunning(browserId)).toBe(false)
})

test('a killed program leaves no browser behind, and the next takes its place and ends in spite of a hanging read', async () => {
  const first = start('one')
  await vi.waitUntil(() => /browser \d+/.test(first.output), PATIENCE)
  // It hangs, and so doesn't notice that nobody speaks to it any more.
  const browserId = Number(/browser (\d+)/.exec(first.output)?.[1])
  process.kill(browserId, 'SIGSTOP')
  // SIGKILL gives the program no chance to end its browser on the way out.
  first.child.kill('SIGKILL')
  await vi.waitUntil(() => !isRunning(browserId), PATIENCE)
  const pipe = join(folder, 'two.pipe')
  // Opening a pipe for reading blocks until somebody opens it for writing. The exit code of 0
  // below shows that the program doesn't wait for that.
  execFileSync('mkfifo', [pipe])
  const next = start(pipe)
  await vi.waitUntil(() => /browser \d+/.test(next.output), PATIENCE)
  next.child.kill('SIGTERM')
  expect(await next.exitCode).toBe(0)
})

test('a browser that keeps dying ends the program, unless something is on the screens', async () => {
  // Kills four browsers in a row and tells whether a fifth one comes. The two programs run side by
  // side, and each needs a data folder of its own so as not to count as a second launch of the
  // other.
  const lastsThrough = async (argument: string) => {
    const run = start(argument, { SELVANE_USER_DATA: join(folder, argument) })
    const seen = new Set<string>()
    const nextBrowser = () =>
      vi.waitUntil(() => {
        // The greedy start makes this the last browser named in the output, not the first.
        const id = /.*browser (\d+)/s.exec(run.output)?.[1]
        // A false or undefined value keeps the wait going. An id that was seen before doesn't
        // count, or the same browser would be killed twice while its successor is still starting.
        return run.child.exitCode !== null ? 'none' : id && !seen.has(id) && id
      }, PATIENCE)
    for (let crash = 0; crash < 4; crash++) {
      const id = await nextBrowser()
      seen.add(id)
      // Needs a real id: a program that gave up before the fourth kill yields `none`, which makes
      // this throw and the test fail.
      process.kill(Number(id), 'SIGKILL')
    }
    const last = await nextBrowser()
    run.child.kill('SIGTERM')
    await run.exitCode
    return last !== 'none'
  }
  expect(await Promise.all(['prepared', 'on-air'].map(lastsThrough))).toEqual([false, true])
})

test('a browser that cannot start says why', async () => {
  const broken = join(folder, 'broken-chromium')
  // Stands in for a Chromium that lacks a library: it complains on the error stream and ends at
  // once. The message expected below has to carry that complaint.
  writeFileSync(broken, '#!/bin/sh\necho "libnss3.so: cannot open" >&2\nexit 127\n', { mode: 0o755 })
  const run = start('one', { SELVANE_CHROMIUM: broken })
  expect(await run.exitCode).toBe(1)
  expect(run.output).toBe(`first\nChromium (${broken}) doesn't start. libnss3.so: cannot open\n`)
})

test('without a browser one line says what to do, and a window tells those who see no lines', async () => {
  const chromium = { SELVANE_CHROMIUM: '/nowhere/chromium' }
  const run = start('one', chromium)
  expect(await run.exitCode).toBe(1)
  const line = 'SELVANE_CHROMIUM names "/nowhere/chromium", which can\'t be started.'
  expect(run.output).toBe(`first\n${line}\n`)

  // A plain desktop has only the last but one of the programs for it.
  const programs = join(folder, 'programs')
  mkdirSync(programs)
  // The search path holds this one script, so zenity and kdialog aren't found and xmessage has its
  // turn. It writes its arguments to `told` and ends with 0, after which no further program is
  // tried. Node itself is started by its full path and doesn't need the search path.
  writeFileSync(join(programs, 'xmessage'), `#!/bin/sh\necho "$@" > "${programs}/told"\n`, { mode: 0o755 })
  const onDesktop = { SELVANE_HEADLESS: '', LC_ALL: 'zh_CN.UTF-8', LANGUAGE: '', PATH: programs }
  expect(await start('one', { ...chromium, ...onDesktop }).exitCode).toBe(1)
  expect(readFileSync(join(programs, 'told'), 'utf8')).toMatch(/Selvane 无法启动：.*请安装 Chromium/)
})
