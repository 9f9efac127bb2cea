/*
 * Drives real reader processes into running out of memory, running out of time and being killed,
 * and checks what the asker hears and that the next file still opens. The tests build on each
 * other: the first one writes both PDFs and the pages folder that the later ones use, so their
 * order matters.
 */
import { execFileSync } from 'node:child_process'
import { chmod, mkdir, writeFile } from 'node:fs/promises'
import { delimiter } from 'node:path'
import { expect, test, vi } from 'vitest'
import { makeEndlessPdf, makePdf } from '../programs/import/documents.fixture'
import { setUpTestFolder } from '../programs/programme.fixture'
import { Reader, read, withReader } from './readers'

/** Half of it is enough for whatever anybody reads here. */
vi.mock(import('node:os'), async (original) => ({ ...(await original()), totalmem: () => 1.5 * 1024 ** 3 }))

const { at } = setUpTestFolder()

/** Everything on this computer that names the test's folder. */
const running = () =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(at('')))

const drawing = (name: string) =>
  ({ origin: 'pdf', pdfPath: at(name), outputDir: at('pages'), pageCount: 1 }) as const

test('a file that takes all memory is given up with its reason, and the next one opens', async () => {
  await mkdir(at('pages'))
  await writeFile(at('endless.pdf'), await makeEndlessPdf())
  await makePdf(at('other.pdf'))
  const endless = read('renderPdfToPngFast', drawing('endless.pdf'))
  // Asked at the same time, the two get separate readers, because a busy one isn't idle. Catching
  // the first failure here keeps Promise.all waiting for the second answer.
  const [outcome, { pageCount }] = await Promise.all([
    endless.catch((error: Error) => error.message),
    read('countPdfPages', at('other.pdf')),
  ])
  expect(outcome).toBe('这个文件打不开：读取它需要太多内存')
  expect(pageCount).toBe(3)
  expect(await read('countPdfPages', at('other.pdf'))).toEqual({ pageCount: 3 })
})

test('one that takes all time is given up, too, with the tools that work on it', async () => {
  await mkdir(at('bin'))
  await writeFile(at('bin', 'mutool'), '#!/bin/sh\n[ "$1" = -v ] || while :; do sleep 1; done\n')
  await chmod(at('bin', 'mutool'), 0o755)
  vi.stubEnv('PATH', `${at('bin')}${delimiter}${process.env.PATH}`)
  vi.stubEnv('PDF_RENDERER', 'mutool')
  // The process copies the environment when it is forked, so the stubs must stand before this line
  // and can go right after it. An idle reader from the first test would still have the old PATH.
  const reader = new Reader()
  vi.unstubAllEnvs()
  const endless = reader.ask('renderPdfToPngFast', drawing('other.pdf'), { longestMs: 3000 })
  // The tool has to be seen within 2900 ms, before the limit of 3000 ms ends it. Otherwise an
  // empty list afterwards would prove nothing.
  await Promise.all([
    expect(endless).rejects.toThrow('这个文件打不开：读取它用的时间太长'),
    vi.waitFor(() => expect(running()).not.toEqual([]), 2900),
  ])
  await vi.waitFor(() => expect(running()).toEqual([]), 10_000)
})

test('a file opens although the system ends its reader', async () => {
  const reading = read('countPdfPages', at('other.pdf'))
  // The synchronous call holds up the event loop, so no answer can be taken in before the kill
  // below.
  const readers = execFileSync('ps', ['-eo', 'pid,ppid,args'], { encoding: 'utf8' })
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter(([, parent, ...args]) => Number(parent) === process.pid && args.join().includes('reader-worker'))
  for (const [pid] of readers) process.kill(Number(pid), 'SIGKILL')
  // Had no reader been found, the answer would come without a second attempt.
  expect(readers).not.toEqual([])
  expect(await reading).toEqual({ pageCount: 3 })
})

test('a reader that crashes says so, and nobody asks it again', async () => {
  // read would ask a second reader after this failure; withReader passes it on. end() itself
  // rejects nothing: the pending question fails when the process exits.
  const failure = withReader(async (reader) => {
    const answer = reader.ask('renderPdfToPngFast', drawing('endless.pdf'))
    void reader.end()
    return answer
  })
  await expect(failure).rejects.toThrow('这个文件读到一半停止了，请再试一次')
  expect(await read('countPdfPages', at('other.pdf'))).toEqual({ pageCount: 3 })
})
