// How quickly a large film reaches a space, beside curl sending it to the same server, and how soon a space with
// thousands of files is there to be seen.
import { execFile } from 'node:child_process'
import { randomFillSync } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { CloudView } from '../../tests/support/cloud-view'
import { Selvane } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median, medianSeconds } from './figures'

const MB = 1024 * 1024
const FILM_MB = amount(1024, 8)
const UPLOADS = amount(3)
const FILES = amount(5000, 50)
const VISITS = amount(10)

const run = promisify(execFile)

/**
 * Runs the two measures one after the other on the same signed-in program, first the upload and
 * then the large space.
 */
export async function benchCloud(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  const program = await Selvane.startSignedIn()
  try {
    const cloud = await CloudView.of(program)
    const { spaceId } = await cloud.ask('POST', '/api/teams', { name: '影片' })
    const film = join(folder, 'film.mp4')
    // One random block of 1 MB is written 1024 times over, so the film reaches its size on disk
    // without ever lying whole in this process's memory.
    await writeFile(film, repeated(randomFillSync(Buffer.alloc(MB)), FILM_MB))
    return [...(await uploadFilm(program, cloud, spaceId, film)), ...(await openLargeSpace(cloud))]
  } finally {
    await program.dispose()
    forget()
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * Hands out the same buffer each time without copying it, so nothing may change it while the file
 * is being written.
 */
function* repeated(block: Buffer, times: number): Generator<Buffer> {
  for (let count = 0; count < times; count++) yield block
}

/**
 * Each round reserves two places for the same film, one filled by the program and one by curl, and
 * clears both away before the next.
 */
async function uploadFilm(
  program: Selvane,
  cloud: CloudView,
  spaceId: string,
  film: string,
): Promise<BenchRow[]> {
  const size = FILM_MB * MB
  const files = `/api/spaces/${spaceId}/files`
  // Each upload needs a reservation of its own, which names the file's id and the signed address
  // it goes to.
  const reserve = () => cloud.ask('POST', `${files}/upload-url`, { name: 'film.mp4', type: 'video', size })
  const times = { ours: [] as number[], curl: [] as number[] }
  let growth = 0
  // Side by side in each round, so that a busy moment of the machine meets both; the first one warms up.
  for (let round = 0; round <= UPLOADS; round++) {
    const place = await reserve()
    // Memory is compared with its level just before this upload. Looking every 50 ms finds the
    // peak only roughly; the row shows the largest growth of the counted rounds.
    const before = program.memory
    let highest = before
    const watch = setInterval(() => {
      highest = Math.max(highest, program.memory)
    }, 50)
    // The page is given the film's path as "data", not its bytes, so the film does not have to
    // pass through the call into the page.
    const ours = await seconds(() =>
      cloud.page.evaluate(
        async (request) => {
          const { ok, error } = await church.uploadToSignedUrl(request)
          // A failed upload is reported in the answer and does not throw by itself. Without this
          // line its short time would count as a good one.
          if (!ok) throw new Error(error)
        },
        {
          ...place,
          uploadId: place.fileId,
          spaceId,
          fileName: 'film.mp4',
          fileType: 'video',
          size,
          data: film,
        },
      ),
    )
    // Stopped before curl's turn, so that the figure covers the program's upload alone.
    clearInterval(watch)
    const { signedUrl, fileId } = await reserve()
    const curl = await seconds(() =>
      run('curl', ['--fail', '--silent', '--show-error', '-T', film, signedUrl]),
    )
    // Both films go before the next round. Four rounds with two films of 1 GB would otherwise pile
    // up 8 GB.
    await Promise.all([place.fileId, fileId].map((id) => cloud.ask('DELETE', `${files}/${id}`)))
    if (round === 0) continue
    times.ours.push(ours)
    times.curl.push(curl)
    growth = Math.max(growth, highest - before)
  }
  return [
    {
      what: 'send a film of 1 GB into a space',
      ours: medianSeconds(times.ours),
      yardstick: `curl -T ${medianSeconds(times.curl)}`,
      aim: 'at most 1.3 × curl',
    },
    {
      what: 'memory taken meanwhile, server included',
      ours: `${Math.round(growth / MB)} MB`,
      yardstick: 'the film: 1024 MB',
      aim: 'under 100 MB',
    },
  ]
}

/**
 * Fills a new space, then visits it and the user's own empty one in turn, so that the difference
 * shows what the number of files costs.
 */
async function openLargeSpace(cloud: CloudView): Promise<BenchRow[]> {
  const { spaceId } = await cloud.ask('POST', '/api/teams', { name: '多年的聚会' })
  await cloud.page.evaluate(fillSpace, { spaceId, count: FILES })
  const times = { large: [] as number[], small: [] as number[] }
  // Starts in the small space, so that the first measured click really changes the space. From
  // then on the visits alternate.
  await cloud.visits('我的空间')
  for (let visit = 0; visit < VISITS; visit++) {
    // The expected text is the part that all names made by fillSpace share, such as "第 12 次聚会.qz",
    // so whichever files are drawn first will do.
    times.large.push(await cloud.page.evaluate(timeVisit, { space: '多年的聚会', expected: '次聚会.qz' }))
    times.small.push(await cloud.page.evaluate(timeVisit, { space: '我的空间', expected: '暂无文件' }))
  }
  return [
    {
      what: `open a space with ${FILES} files`,
      ours: `${Math.round(median(times.large))} ms`,
      yardstick: `an empty one ${Math.round(median(times.small))} ms`,
      aim: 'under 300 ms',
    },
  ]
}

/** Runs in the page. */
async function fillSpace({ spaceId, count }: { spaceId: string; count: number }): Promise<void> {
  const token = await church.authGetToken()
  const files = `${environment.platformApiUrl}/api/spaces/${spaceId}/files`
  const post = async (path: string, body: object) => {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    return (await fetch(files + path, { method: 'POST', headers, body: JSON.stringify(body) })).json()
  }
  // A file takes two requests: the first reserves its place and gives the id, the second stores a
  // version with content and summary under that id.
  const addFile = async (number: number) => {
    const place = await post('/upload-url', { name: `第 ${number} 次聚会.qz`, type: 'qz', size: 9 })
    const content = { program: [] }
    const meta = { summary: { text: '奇异恩典、诗篇 23' } }
    await post(`/${place.fileId}/versions`, { version: 1, size: 9, content, meta })
  }
  // Counts from 1, because the loop below ends at the first falsy number and a 0 would look like
  // the end of the list.
  const numbers = Array.from({ length: count }, (_, index) => index + 1)
  const work = async () => {
    for (let number = numbers.pop(); number; number = numbers.pop()) await addFile(number)
  }
  // Six workers empty one shared list. pop runs without a pause in between, so no number goes to
  // two of them, and each worker stops when pop gives undefined.
  await Promise.all(Array.from({ length: 6 }, work))
}

/** Runs in the page: from the click until the files are drawn. */
async function timeVisit({ space, expected }: { space: string; expected: string }): Promise<number> {
  const nextFrame = () => new Promise(requestAnimationFrame)
  const buttons = [...document.querySelectorAll<HTMLElement>('aside nav button')]
  const started = performance.now()
  buttons.find((button) => button.textContent === space)?.click()
  // Looks once per frame whether the text is there, so the time is exact to about one frame.
  while (!document.querySelector('main')?.textContent?.includes(expected)) await nextFrame()
  // The text can be in the document before it is on the screen; one more frame lets it be drawn.
  await nextFrame()
  return performance.now() - started
}

/**
 * If the work fails, its error passes through and no time is given.
 */
async function seconds(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now()
  await work()
  return (performance.now() - started) / 1000
}
