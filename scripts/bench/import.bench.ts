// How long slide decks and PDF files take to become pictures, beside the tools that do one part of it alone.
import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { setDataFolders } from '../../main/own-folders'
import { makeDeck, makeSlowPdf } from '../../main/programs/import/documents.fixture'
import { presentationRunner } from '../../main/programs/office-runner'
import { clearCache, importPDF } from '../../main/programs/pdf-import'
import { importPPT } from '../../main/programs/slide-deck-import'
import { endIdleReaders } from '../../main/reader/readers'
import { amount, type BenchRow, medianSeconds } from './figures'

/**
 * Times the import of a slide deck and of two PDF files, each against an outside tool that does a
 * comparable job. The documents are made once in a temporary folder; the larger deck only serves
 * to become the ordinary PDF file. Each round then runs the jobs one after another through
 * measure, which returns the seconds and the longest time this process was held up. The seconds
 * end as medians in the table, the hold-ups as one maximum.
 */
const run = promisify(execFile)
/**
 * The loop runs once more than this: 3 means four rounds, of which round 0 is dropped, and the
 * median is the middle of three.
 */
const ROUNDS = amount(3)

export async function benchImport(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  try {
    setDataFolders({ userData: join(folder, 'user-data') })
    const soffice = await presentationRunner.findLibreOffice()
    // An empty list means no rows at all. The finally block still clears up after this early
    // return.
    if (!soffice) return []
    const convert = (deck: string) => {
      // A profile of its own keeps an office suite that is already open from taking over the job.
      // The first conversion below creates it, so the measured ones find it there.
      const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'profile'))}/`
      return run(soffice, ['--headless', profile, '--convert-to', 'pdf', '--outdir', folder, deck])
    }
    const deck = join(folder, 'deck.pptx')
    const book = join(folder, 'book.pptx')
    await makeDeck(deck, amount(30, 2))
    await makeDeck(book, amount(100, 4))
    // The office suite names its result after the input, so this must be done before book.pdf is
    // read below.
    await convert(book)
    const pdf = join(folder, 'book.pdf')
    const slow = join(folder, 'slow.pdf')
    await makeSlowPdf(slow, amount(400_000, 1000))
    const drawn = join(folder, 'drawn')
    // mutool does not create the folder it draws into. Its pictures are numbered by page, so later
    // rounds overwrite them.
    await mkdir(drawn)

    const times = {
      office: [] as number[],
      deck: [] as number[],
      mutool: [] as number[],
      pdf: [] as number[],
      slowMutool: [] as number[],
      slow: [] as number[],
    }
    let stall = 0
    // Side by side in each round, so that a busy moment of the machine meets all of them; the first one warms up.
    for (let round = 0; round <= ROUNDS; round++) {
      // As after a pause: the readers have to start anew, like the tools.
      endIdleReaders()
      const office = await measure(() => convert(deck))
      const ownDeck = await measure(() => importPPT(deck))
      // Ended a second time, so that the PDF import does not profit from readers left by the deck
      // import.
      endIdleReaders()
      const drawWithMutool = (file: string) =>
        run('mutool', ['draw', '-o', join(drawn, '%d.png'), '-r', '144', '-F', 'png', file])
      // Clearing belongs to the measured time and keeps a round from building on the pages of the
      // one before.
      const importAnew = async (file: string) => clearCache(pdfIdOf(await importPDF(file)))
      const mutool = await measure(() => drawWithMutool(pdf))
      const ownPdf = await measure(() => importAnew(pdf))
      const slowMutool = await measure(() => drawWithMutool(slow))
      const ownSlow = await measure(() => importAnew(slow))
      if (round === 0) continue
      times.office.push(office.seconds)
      times.deck.push(ownDeck.seconds)
      times.mutool.push(mutool.seconds)
      times.pdf.push(ownPdf.seconds)
      times.slowMutool.push(slowMutool.seconds)
      times.slow.push(ownSlow.seconds)
      // Only the program's own imports count here: the tools run as processes of their own.
      stall = Math.max(stall, ownDeck.stall, ownPdf.stall, ownSlow.stall)
    }
    return [
      {
        what: 'import a deck of 30 slides',
        ours: medianSeconds(times.deck),
        yardstick: `office suite to PDF alone ${medianSeconds(times.office)}`,
        aim: 'at most 1.15 ×',
      },
      {
        what: 'import a PDF file of 100 pages',
        ours: medianSeconds(times.pdf),
        yardstick: `mutool ${medianSeconds(times.mutool)}`,
        aim: 'no slower',
      },
      {
        what: 'import a PDF page of half a million parts',
        ours: medianSeconds(times.slow),
        yardstick: `mutool ${medianSeconds(times.slowMutool)}`,
        aim: 'at most 2.5 s more',
      },
      {
        what: 'longest time the windows wait meanwhile',
        ours: `${Math.round(stall)} ms`,
        yardstick: 'a noticeable delay: 100 ms',
        aim: 'under it',
      },
    ]
  } finally {
    // The readers end before the folder is deleted, since they may still have files in it open.
    endIdleReaders()
    setDataFolders({})
    await rm(folder, { recursive: true, force: true })
  }
}

/** The name of the folder that holds the images. */
const pdfIdOf = (pages: Awaited<ReturnType<typeof importPDF>>) =>
  pages[0].imageUrl.split(/[\\/]/).at(-2) ?? ''

/**
 * A timer is due every 10 ms, and whatever it comes later than that is time in which nothing else
 * could run either. With ticks at 10 and then at 75 ms, the stall is 75 - 10 - 10 = 55 ms. The
 * result mixes units: seconds for the work, milliseconds for the stall.
 */
async function measure(work: () => Promise<unknown>): Promise<{ seconds: number; stall: number }> {
  const started = performance.now()
  let stall = 0
  let last = started
  const watch = setInterval(() => {
    const now = performance.now()
    stall = Math.max(stall, now - last - 10)
    last = now
  }, 10)
  // The timer is stopped on failure too; otherwise it would keep the process alive.
  await work().finally(() => clearInterval(watch))
  return { seconds: (performance.now() - started) / 1000, stall }
}
