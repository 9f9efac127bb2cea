// How long it takes to save and open a programme full of media, beside copying the same files.
import { execFile } from 'node:child_process'
import { randomFillSync } from 'node:crypto'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { ProgramDocument, Slide, SlideStyle } from '../../bridge/records'
import { noteChosenFiles } from '../../main/files/chosen-files'
import { setDataFolders } from '../../main/own-folders'
import { loadPackage } from '../../main/programs/package-reader'
import { savePackage } from '../../main/programs/package-writer'
import { amount, type BenchRow, medianSeconds } from './figures'

/**
 * Saves and loads a programme with many media files and sets both times against a plain recursive
 * copy of the same files. createProgramme writes the media once and returns the document that
 * points to them. Each round saves it to a package, copies the media folder, loads the package and
 * deletes what came of it, so that the next round starts from the same state. Besides the time,
 * measure follows the memory of this process, and the largest growth becomes a row of its own.
 */
const MB = 1024 * 1024
/**
 * With five counted rounds the median is the third fastest.
 */
const ROUNDS = amount(5)

/** Videos and pictures of a large church: 1 GB. */
const MEDIA_SIZES = [400, ...Array<number>(8).fill(50), ...Array<number>(112).fill(2)].map(
  (megabytes) => amount(megabytes) * MB,
)

export async function benchPackages(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  // Kept to be put back at the end; until then nothing that is logged in this process shows up,
  // and the table stays readable.
  const quiet = console.log
  console.log = () => {}
  try {
    const userData = join(folder, 'user-data')
    await mkdir(userData)
    setDataFolders({ userData })
    const programme = await createProgramme(join(folder, 'media'))
    const file = join(folder, 'programme.qz')
    const copy = join(folder, 'copy')
    const run = promisify(execFile)

    const times = { copy: [] as number[], save: [] as number[], open: [] as number[] }
    let growth = 0
    // Side by side in each round, so that a busy moment of the machine meets all of them; the first one warms up.
    // Each finds as much memory that was freed a moment ago, which counts for more than anything else here.
    for (let round = 0; round <= ROUNDS; round++) {
      const saved = await measure(() => savePackage(programme, file))
      // The package is brought to the disk outside the measured times, so that cp does not have to
      // compete with writes left over from saving.
      await run('sync', [file])
      const copied = await measure(() => run('cp', ['-r', join(folder, 'media'), copy]))
      // Has to go before the next round: cp -r into a folder that exists would put the media one
      // level deeper instead of making the same copy.
      await rm(copy, { recursive: true })
      const opened = await measure(() => loadPackage(file))
      await rm(file)
      // Empty again, and there, as it always is.
      await rm(userData, { recursive: true })
      await mkdir(userData)
      if (round === 0) continue
      times.copy.push(copied.seconds)
      times.save.push(saved.seconds)
      times.open.push(opened.seconds)
      // The copy is left out, as cp takes its memory in another process.
      growth = Math.max(growth, saved.growth, opened.growth)
    }

    const yardstick = `cp ${medianSeconds(times.copy)}`
    const aim = 'at most 1.5 × cp'
    return [
      { what: 'save a programme with 1 GB of media', ours: medianSeconds(times.save), yardstick, aim },
      { what: 'open it', ours: medianSeconds(times.open), yardstick, aim: 'at most 1.1 × cp' },
      {
        what: 'memory taken meanwhile',
        ours: `${Math.round(growth / MB)} MB`,
        yardstick: 'the file: 1024 MB',
        aim: 'under 150 MB',
      },
    ]
  } finally {
    console.log = quiet
    setDataFolders({})
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * The sizes add up to 400 + 8 × 50 + 112 × 2 = 1024 MB in 121 files, all written at once. The
 * short form makes each of them 1 MB.
 */
async function createProgramme(folder: string): Promise<ProgramDocument> {
  await mkdir(folder)
  const program = await Promise.all(
    MEDIA_SIZES.map(async (size, index): Promise<Slide> => {
      const path = join(folder, `${index}.mp4`)
      // One random block per file is enough: a 400 MB file needs 1 MB of memory here. Repeats lie
      // 1 MB apart, too far for a packer like deflate, which looks back 32 KB.
      await writeFile(path, repeated(randomFillSync(Buffer.alloc(MB)), size / MB))
      const style = { background: { type: 'video', path } } as const
      noteChosenFiles([path])
      return { type: 'announcement', id: `item${index}`, title: '', content: '', style }
    }),
  )
  const defaultStyle = { background: null } as SlideStyle
  return { program, defaultStyle, profiles: [], displayAssignments: {} }
}

/**
 * Yields the same buffer each time, without copying, so the block must not change while the file
 * is being written.
 */
function* repeated(block: Buffer, times: number): Generator<Buffer> {
  for (let count = 0; count < times; count++) yield block
}

/**
 * Looks at the memory of the whole process every 10 ms and keeps the peak. From 200 MB at the
 * start, a peak of 290 MB gives a growth of 90 MB, even if all of it is free again at the end.
 */
async function measure(work: () => Promise<unknown>): Promise<{ seconds: number; growth: number }> {
  const before = process.memoryUsage.rss()
  let highest = before
  const watch = setInterval(() => {
    highest = Math.max(highest, process.memoryUsage.rss())
  }, 10)
  const started = performance.now()
  await work().finally(() => clearInterval(watch))
  return { seconds: (performance.now() - started) / 1000, growth: highest - before }
}
