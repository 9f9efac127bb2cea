/*
 * Runs the office runners against real processes: the installed suite for the timeout, and small
 * shell programs where only turns, locks or arguments matter. All tests share one temporary data
 * folder, set before the first run, and the profile lies inside it. That lets the process list be
 * searched for the folder's name to see what is still running.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { setDataFolders } from '../own-folders'
import { makeDeck } from './import/documents.fixture'
import { getLibreOfficeUserInstallationUrl, pdfRunner, presentationRunner } from './office-runner'

let folder: string
const at = (name: string) => path.join(folder, name)
beforeAll(async () => {
  // Chinese letters and a space, so that a profile URL built without encoding would be noticed.
  folder = await mkdtemp(path.join(tmpdir(), '办公 suite-'))
  setDataFolders({ userData: folder })
})
afterAll(() => rm(folder, { recursive: true, force: true }))
// A test that fails halfway never reaches its own clean-up; fake timers or a stubbed profile would
// then leak into the next one.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/** Everything on this computer that was started for our profile. */
const running = () =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(encodeURI(path.basename(folder))) && !line.startsWith('ps '))

test('a run that takes too long is ended with everything it started', async () => {
  const soffice = await presentationRunner.findLibreOffice()
  // Thirty slides, to keep the suite busy while the test looks for it.
  await makeDeck(at('long.pptx'), 30)
  const convert = ['--convert-to', 'pdf', '--outdir', folder, at('long.pptx')]
  // The time runs out when the suite is at work, however long this computer takes to start it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Far above the wait below: with fake timers, waitFor itself moves the clock by 50 ms at each
  // check, at most about 100 s in all, so the timeout can't fire early.
  const timeoutMs = 600_000
  const run = presentationRunner.runLibreOffice(soffice!, convert, { timeoutMs })
  await vi.waitFor(() => expect(running().join('\n')).toContain('soffice.bin'), 100_000)
  // The full span, so it fires however much has already passed.
  vi.advanceTimersByTime(timeoutMs)
  vi.useRealTimers()

  const failure: Error = await run.then(
    () => expect.unreachable(),
    (error) => error,
  )
  expect(failure.message).toMatch(
    /^LibreOffice 转换超时（\d+\.\dms）。\ncmd=.*\nargs=\["--headless",.*\nprofileDir=/,
  )
  // The system takes a moment to clear them away.
  await vi.waitFor(() => expect(running()).toEqual([]))
})

test('runs take turns, also between the two imports and after a failure', async () => {
  const log = at('turns.txt')
  // The pause between the two lines gives a run that doesn't wait its turn time to write in
  // between.
  const script = (text: string) => ['-c', `echo begin >> "${log}"; sleep 0.1; echo end >> "${log}"; ${text}`]
  // The common arguments come first: a shell would take them for its own, so a small program drops them.
  await writeFile(at('program.sh'), '#!/bin/sh\nwhile [ "$1" != "-c" ]; do shift; done\nexec sh "$@"\n', {
    mode: 0o755,
  })
  // All four are started together. The first and third fail in different ways, by exit code and by
  // a program that doesn't exist, and neither may block the next.
  const results = await Promise.allSettled([
    presentationRunner.runLibreOffice(at('program.sh'), script('echo spoken; echo 坏了 >&2; exit 3')),
    pdfRunner.runLibreOffice(at('program.sh'), script('exit 0')),
    pdfRunner.runLibreOffice(at('missing'), []),
    presentationRunner.runLibreOffice(at('program.sh'), script('exit 0')),
  ])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'rejected', 'fulfilled'])
  expect((results[0] as PromiseRejectedResult).reason.message).toMatch(
    /^LibreOffice 退出码异常: code=3\ncmd=.*\nargs=.*\nelapsedMs=[\d.]+\nprofileDir=.*\nstdoutTail:\nspoken\n\nstderrTail:\n坏了\n\n$/,
  )
  // Three pairs for four runs, since the missing program writes nothing. Overlapping runs would
  // show as two begins in a row.
  expect(execFileSync('cat', [log], { encoding: 'utf8' })).toBe('begin\nend\n'.repeat(3))
})

test('stale locks go, whatever the folder is called', async () => {
  expect(getLibreOfficeUserInstallationUrl()).toMatch(/^file:\/\/\/.*%20suite-.*\/libreoffice-profile\/$/)
  const profile = at('libreoffice-profile')
  await mkdir(path.join(profile, 'user'), { recursive: true })
  // Locks at the top and one level down, and one file that must survive.
  for (const name of ['.lock', '.~lock.deck.odp#', 'user/.lock', 'kept.xml'])
    await writeFile(path.join(profile, name), '')
  // This program does nothing and succeeds, so whatever disappears was removed by the runner.
  await presentationRunner.runLibreOffice('true', [])
  const names = await readdir(profile, { recursive: true })
  expect(names.filter((name) => /lock/.test(name))).toEqual([])
  expect(names).toContain('kept.xml')
})

test('a profile named in the environment is used as it stands', async () => {
  // Not a URL, which shows that the value is passed on without being converted.
  vi.stubEnv('LIBREOFFICE_USER_INSTALLATION', 'somewhere else')
  const failure = await pdfRunner.runLibreOffice('false', ['x']).then(
    () => expect.unreachable(),
    (error: Error) => error,
  )
  // Compared as a whole: unlike the failures above, this message has no profileDir line.
  expect(failure.message).toBe(
    'LibreOffice 退出码异常: code=1\ncmd=false\nargs=["--headless","--nologo","--nolockcheck","--norestore","--invisible","-env:UserInstallation=somewhere else","x"]\n',
  )
})
