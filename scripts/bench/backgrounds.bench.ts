// How fast backgrounds arrive beside another downloader, and how a very large library opens and scrolls.
import { type ChildProcess, execFile, fork } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { copyFile, cp, link, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { closeAllDbs } from '../../main/db/gateway'
import { setDataFolders } from '../../main/own-folders'
import { resourcesFolder } from '../../main/page-locations'
import { DownloadManager } from '../../main/resources/download-manager'
import { ensureUserResourceDb, writeUserDb } from '../../main/resources/user-db'
import { BackgroundLibrary } from '../../tests/support/background-library'
import { Selvane } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, medianSeconds } from './figures'

/**
 * Both sides take their count from here: the queue gets tasks 0 to FILES - 1, and curl gets the
 * same range in its URL.
 */
const FILES = amount(200, 4)
const FILE_BYTES = 1_000_000
const ROUNDS = amount(3)

/** What a good line brings in a second. */
const LINE_BYTES = 25_000_000

/**
 * Answers every request with the same file, under "/line/" no faster than such a line brings it. A process of its own,
 * so that it costs neither side anything.
 */
const SERVER = `
  const file = require('fs').readFileSync(process.argv[2])
  const PIECE = 65536
  let free = 0
  const server = require('http').createServer((request, response) => {
    response.writeHead(200, { 'Content-Length': file.length })
    if (!request.url.startsWith('/line/')) return response.end(file)
    const send = (from) => {
      if (from >= file.length) return response.end()
      const now = performance.now()
      free = Math.max(free, now) + (PIECE / ${LINE_BYTES}) * 1000
      response.write(file.subarray(from, from + PIECE))
      setTimeout(send, free - now, from + PIECE)
    }
    send(0)
  })
  server.listen(0, '127.0.0.1', () => process.send(server.address().port))`

/**
 * Races our downloads against curl twice, once for each branch of the server. The server reads its
 * file at startup, so the file has to be written before the fork.
 */
export async function benchDownloads(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  let server: ChildProcess | undefined
  try {
    const bytes = randomBytes(FILE_BYTES)
    await writeFile(join(folder, 'file'), bytes)
    await writeFile(join(folder, 'server.cjs'), SERVER)
    server = fork(join(folder, 'server.cjs'), [join(folder, 'file')])
    // The server sends its port only once it is listening, so this message both gives the address
    // and says that requests can begin.
    const [port] = await once(server, 'message')
    // Each URL answers with the same bytes, so one MD5 sum serves for all the tasks.
    const expectedChecksum = createHash('md5').update(bytes).digest('hex')
    const rows: BenchRow[] = []
    // The first word becomes the path. "/line/" takes the slowed branch of the server, and any
    // other path gets the file in one go. The slowed branch keeps one clock, "free", for all
    // connections, so parallel downloads share the 25,000,000 bytes a second: 200 files of
    // 1,000,000 bytes need about 8 seconds, however many run at once.
    for (const [line, name] of [
      ['line', 'over a line of 200 Mbit/s'],
      ['none', 'from this computer'],
    ]) {
      const { ours, curl } = await race(folder, `http://127.0.0.1:${port}/${line}/`, expectedChecksum)
      rows.push({
        what: `${FILES} downloads of 1 MB ${name}, two at a time`,
        ours: medianSeconds(ours),
        yardstick: `curl, which checks nothing ${medianSeconds(curl)}`,
        aim: 'at most 1.2 times curl',
      })
    }
    return rows
  } finally {
    // The server is still undefined if writing the files failed before the fork.
    server?.kill()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * Gives the seconds of each round for both sides. They take turns within a round, so a slow spell
 * of the machine is less likely to fall on one of them alone.
 */
async function race(folder: string, url: string, expectedChecksum: string) {
  const downloadAll = async (place: string) => {
    // A new manager for each round, because the ids "0", "1" and so on come back each time.
    const queue = new DownloadManager()
    const ids = Array.from({ length: FILES }, (_, file) =>
      queue.enqueue({
        id: `${file}`,
        url: `${url}${file}`,
        destPath: join(place, `${file}`),
        expectedChecksum,
      }),
    )
    // All tasks are queued before the first is awaited. How many run at once is the manager's
    // affair, while the row's text and curl's --parallel-max both say two, so these have to be
    // kept in step.
    await Promise.all(ids.map((id) => queue.waitForTask(id)))
  }
  // curl expands the range in brackets itself and puts the current number in place of #1, which
  // gives file_0, file_1 and so on. With --fail an HTTP error becomes a failing exit code, which
  // rejects the promise instead of passing as a quick download.
  const curlAll = (place: string) =>
    promisify(execFile)('curl', [
      ...['--silent', '--fail', '--parallel', '--parallel-max', '2', '--output-dir', place],
      ...['--output', 'file_#1', `${url}[0-${FILES - 1}]`],
    ])

  const times = { ours: [] as number[], curl: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    for (const [name, run] of [['ours', downloadAll] as const, ['curl', curlAll] as const]) {
      // mkdir fails on a folder that exists, so each run has to remove it at the end. Both happen
      // outside the measured time.
      const place = join(folder, 'downloads')
      await mkdir(place)
      const start = performance.now()
      await run(place)
      times[name].push((performance.now() - start) / 1000)
      await rm(place, { recursive: true })
    }
  }
  return times
}

const LIBRARY = amount(2000, 50)

/**
 * Prepares a user folder completely, then starts the program on it and measures in its page.
 * Copying, filling and starting have to keep this order, as the library's rows go into the copied
 * folder.
 */
export async function benchLargeLibrary(): Promise<BenchRow[]> {
  const userData = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  let program: Selvane | undefined
  try {
    // The library joins what a signed-in user has already.
    await cp(process.env.SELVANE_SIGNED_IN_FOLDER ?? '', userData, { recursive: true })
    await fillLibrary(userData, LIBRARY)
    program = await Selvane.startSignedIn({ userData })
    await new BackgroundLibrary(await program.editor()).shows('视频')
    const { opening, scrolling } = await program.unwatched(openAndScroll)
    const row = (what: string, ms: number) => ({
      what: `${what} a library of ${LIBRARY} pictures, longest frame`,
      ours: `${ms.toFixed(0)} ms`,
      yardstick: '',
      aim: 'at most 50 ms',
    })
    return [row('opening', opening), row('scrolling through', scrolling)]
  } finally {
    // The program goes first, so that it no longer uses the folder when that is removed.
    await program?.dispose()
    forget()
    await rm(userData, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Pictures of the user's own, each a file of its own. */
async function fillLibrary(userData: string, count: number): Promise<void> {
  // Points this process, not the program to be started, at the new folder. The last line of the
  // function takes that back.
  setDataFolders({ userData })
  const folder = join(userData, 'user-resources', 'image')
  await mkdir(folder, { recursive: true })
  // Comes before the statement below, because preparing an INSERT fails if its table does not
  // exist.
  ensureUserResourceDb()
  const insert = writeUserDb().prepare(`
    INSERT INTO resources (id, package_id, filename, type, local_path, thumbnail_path, created_at, updated_at,
      metadata_source, name_zh, overall_score)
    VALUES (@id, 'user-default', @name, 'image', @path, @path, @time, @time, 'manual', @title, 10)`)
  const source = join(resourcesFolder, 'image', 'dawn-ridges.jpg')
  const original = join(userData, 'original.jpg')
  // The picture is copied once into the user folder, since hard links work only within one file
  // system and the temporary folder may lie on another than the resources.
  await copyFile(source, original)
  for (let number = 1; number <= count; number++) {
    const name = `photo-${number}.jpg`
    // A hard link gives each picture a path of its own while the bytes lie on the disk once, so
    // 2000 pictures take the room of one.
    await link(original, join(folder, name))
    // The times run backwards: of 2000 pictures number 1 gets 2000 and the last gets 1, which
    // makes number 1 the newest. openAndScroll looks for that one by its label.
    insert.run({
      id: `user:image:${number}`,
      name,
      path: `user:image/${name}`,
      time: count - number + 1,
      title: `照片 ${number}`,
    })
  }
  // Closed before the program is started, so that this process holds no connection to the same
  // database.
  closeAllDbs()
  setDataFolders({})
}

/** Runs in the page: opens the pictures and scrolls through them. The longest pauses between two frames, in ms. */
async function openAndScroll(): Promise<{ opening: number; scrolling: number }> {
  // Calls act before each of 240 frames and keeps the longest gap between two of them. Work that
  // blocks the page delays the next frame and so shows up as a long gap.
  const longestFrame = async (act: () => void) => {
    let longest = 0
    let last = performance.now()
    for (let frame = 0; frame < 240; frame++) {
      act()
      await new Promise(requestAnimationFrame)
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  }
  // The style panel is the last place that has such a tab.
  const tabs = [...document.querySelectorAll<HTMLElement>('[role="tab"]')]
  // Only the first of the 240 frames clicks. The others just watch, so that pictures arriving late
  // count towards opening too.
  let isOpen = false
  const opening = await longestFrame(() => {
    if (!isOpen) tabs.findLast((tab) => tab.textContent === '图片')?.click()
    isOpen = true
  })
  // Climbs from the first picture to the nearest element whose content is at least three times as
  // high as its visible part: with 600 pixels visible, 1800 or more. Running out of parents leaves
  // null, and so does a picture that never appeared.
  let list = document.querySelector<HTMLElement>('[aria-label="照片 1"]')
  while (list && list.scrollHeight < list.clientHeight * 3) list = list.parentElement
  if (!list) throw new Error('The pictures did not open')
  const scroller = list
  const scrolling = await longestFrame(() => {
    // 240 steps of 300 pixels come to 72,000 at most; the browser stops at the end of the list by
    // itself.
    scroller.scrollTop += 300
  })
  return { opening, scrolling }
}
