/*
 * Turns a presentation into PNG pages in a cache folder. After the first checks, importInto hands
 * out a work folder in which LibreOffice makes a PDF of the deck; the PDF then becomes one picture
 * a page, by a fast renderer if one answers and otherwise by LibreOffice again. One reader serves
 * a whole conversion, from cutting links to drawing pages. Progress is reported along the way with
 * the times measured so far, and the pages are placed in the output folder near the end.
 */
import { constants, existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import type { PageRenderer, SlidePage } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { type BrowserWindow, dialog } from '../../shell'
import { getKnownHosts, noteChosenFiles } from '../files/chosen-files'
import { PAGE_PATIENCE, type Reader, read, withReader } from '../reader/readers'
import { profileLog } from './import/profile-log'
import { positiveSetting } from './import/settings'
import { stopwatch } from './import/stopwatch'
import { presentationRunner } from './office-runner'
import { generatePageCacheId, getCacheDir, importInto, placePages, removePageFolder } from './page-collection'
import { collectPngPagesFromDir } from './page-images'
import type { ProgressListener } from './pdf-raster'

const OFFICE_TIMEOUT_MS = 600_000
/** With films in it, from a slow stick. */
const DECK_PATIENCE = { longestMs: OFFICE_TIMEOUT_MS }
/** bytes */
const LONGEST_NAME = 200

/**
 * Turns a presentation into one image for each slide. Slides that can't be drawn are left out; only when there
 * is none at all does the import fail.
 */
export async function importPPT(
  filePath: string,
  onProgress: ProgressListener = () => {},
): Promise<readonly SlidePage[]> {
  // The order matters: stat would fail with a bare system error for a missing file, so existence
  // is checked before size, and the password before the conversion begins.
  const soffice = await presentationRunner.findLibreOffice()
  if (!soffice) throw new KnownFailure(say('office-missing'))
  if (!existsSync(filePath)) throw new KnownFailure(say('file-missing', { path: filePath }))
  // The office suite makes a blank slide of it.
  if ((await stat(filePath)).size === 0) throw new KnownFailure(say('file-empty'))
  if (await read('hasPassword', filePath, DECK_PATIENCE)) throw new KnownFailure(say('deck-has-password'))

  const pptId = await generatePageCacheId(filePath)
  const outputDir = path.join(getCacheDir('ppt-cache'), pptId)
  return importInto(outputDir, async (workFolder) => {
    profileLog('import start', { filePath, pptId, outputDir, soffice })
    onProgress({ stage: 'start', ...say('getting-ready') })
    return withReader((reader) =>
      convertDeck({ filePath, soffice, outputDir, workFolder, onProgress, reader }),
    )
  })
}

interface Conversion {
  readonly filePath: string
  readonly soffice: string
  readonly outputDir: string
  readonly workFolder: string
  readonly onProgress: ProgressListener
  readonly reader: Reader
}

async function convertDeck(conversion: Conversion) {
  const { soffice, outputDir, workFolder, onProgress, reader } = conversion
  const total = stopwatch()
  const deck = await underShortName(conversion.filePath, workFolder)
  // The answer is the deck itself or a copy in which links to unknown hosts are cut. From here on
  // this is the path for the office suite; with the first one it could follow those links while
  // loading.
  const filePath = await reader.ask(
    'cutForeignLinks',
    { deck, folder: workFolder, knownHosts: getKnownHosts() },
    DECK_PATIENCE,
  )

  onProgress({ stage: 'ppt->pdf', ...say('reading-deck') })
  const step1 = stopwatch()
  // Not awaited yet: the reader gets its renderer ready while the office suite is still writing
  // the PDF.
  const makingPdf = presentationRunner.runLibreOffice(
    soffice,
    ['--convert-to', 'pdf', '--outdir', workFolder, filePath],
    { label: 'step1 ppt->pdf', timeoutMs: positiveSetting('PPT_PPT_TO_PDF_TIMEOUT_MS', OFFICE_TIMEOUT_MS) },
  )
  // What can't get ready says so again when it gets its first page.
  reader.ask('prepareRendering', 'deck').catch(() => {})
  await makingPdf
  const step1Ms = step1()
  onProgress({ stage: 'ppt->pdf', ...say('deck-read', { time: step1Ms }), timings: { step1Ms } })

  // The PDF is found by its ending, not by a name worked out from the deck's. A run that leaves
  // none counts as an unreadable deck.
  const pdfName = (await readdir(workFolder)).find((name) => /\.pdf$/i.test(name))
  if (!pdfName) throw new KnownFailure(say('deck-unreadable'))
  const pdfPath = path.join(workFolder, pdfName)

  onProgress({ stage: 'pdf-lib', ...say('counting-pages') })
  const step2 = stopwatch()
  const { pageCount } = await reader.ask('countPdfPages', pdfPath, PAGE_PATIENCE)
  const step2Ms = step2()
  profileLog('step2 page count', { pageCount, step2Ms })
  onProgress({
    stage: 'pdf-lib',
    ...say('pages-counted', { count: pageCount }),
    timings: { step1Ms, step2Ms },
  })

  onProgress({ stage: 'pdf->png', ...say('drawing-pages') })
  const step3 = stopwatch()
  // Apart from the PDF file: a deck may be called "page-1" too.
  const imageFolder = path.join(workFolder, 'images')
  // Fails if the folder is already there, so the work folder has to come without one.
  await mkdir(imageFolder)
  let rendererUsed: PageRenderer
  const fast = await reader.ask(
    'renderPdfToPngFast',
    { origin: 'deck', pdfPath, outputDir: imageFolder, pageCount },
    { ...PAGE_PATIENCE, onProgress },
  )
  // An empty answer means that no fast renderer drew the pages; otherwise it names the renderer,
  // for the progress and the log.
  if (fast) {
    rendererUsed = fast
    onProgress({ stage: 'pdf->png', ...say('drawing-pages-with', { tool: fast }), rendererUsed })
  } else {
    rendererUsed = 'libreoffice'
    await drawWithOffice(conversion, pdfPath, imageFolder, pageCount)
  }
  const step3Ms = step3()
  const timings = { step1Ms, step2Ms, step3Ms }
  onProgress({ stage: 'pdf->png', ...say('pages-drawn', { time: step3Ms }), rendererUsed, timings })

  onProgress({ stage: 'collect', ...say('arranging-pages') })
  const step4 = stopwatch()
  // Keeps the first picture for each page index. Of the indexes 0, 1, 1, 2 the third entry goes,
  // as findIndex gives 1 for it and its position is 2.
  const drawn = (await collectPngPagesFromDir(imageFolder, pageCount)).filter(
    (page, position, pages) => pages.findIndex(({ index }) => index === page.index) === position,
  )
  const pages = await placePages(drawn, outputDir)
  const step4Ms = step4()
  onProgress({ stage: 'collect', ...say('pages-made', { made: pages.length, count: pageCount }) })
  const step5 = stopwatch()
  await rm(pdfPath, { force: true })
  const step5Ms = step5()
  // Fewer pages than counted are accepted, say 3 of 4; the message above tells both numbers.
  if (pages.length === 0) {
    throw new KnownFailure(say('deck-without-pages'))
  }

  const totalMs = total()
  profileLog('import done', { pageCount, ...timings, step4Ms, step5Ms, rendererUsed, totalMs })
  onProgress({
    stage: 'done',
    ...say('import-took', { time: totalMs }),
    rendererUsed,
    timings: { ...timings, totalMs },
  })
  return pages
}

/** The suite adds to a file's name for files of its own, and the system allows 255 bytes: 85 Chinese characters. */
async function underShortName(filePath: string, workFolder: string): Promise<string> {
  const { base, ext } = path.parse(filePath)
  // Counted in bytes, with the ending: 65 Chinese characters and ".pptx" make 195 + 5 = 200 and
  // stay, 66 make 203 and the deck is copied as "deck.pptx".
  if (Buffer.byteLength(base) <= LONGEST_NAME) return filePath
  const copy = path.join(workFolder, `deck${ext}`)
  // Shares the data with the original where the file system can do that, and copies it otherwise.
  await copyFile(filePath, copy, constants.COPYFILE_FICLONE)
  return copy
}

/**
 * The way for when no fast renderer has drawn the pages. LibreOffice draws just one page of a
 * document as a PNG, so the PDF is first split into page files, which then go through a single
 * run.
 */
async function drawWithOffice(
  { soffice, onProgress, reader }: Conversion,
  pdfPath: string,
  imageFolder: string,
  pageCount: number,
): Promise<void> {
  const rendererUsed = 'libreoffice'
  onProgress({ stage: 'pdf->png', ...say('splitting-pages', { count: pageCount }), rendererUsed })
  const split = stopwatch()
  const pageFiles = await reader.ask('splitPdf', { file: pdfPath, folder: imageFolder }, PAGE_PATIENCE)
  profileLog('step3 fallback split done', { elapsedMs: split(), pageCount })
  onProgress({
    stage: 'pdf->png',
    ...say('drawing-all-with', { tool: 'LibreOffice', count: pageCount }),
    rendererUsed,
  })
  await presentationRunner.runLibreOffice(
    soffice,
    ['--convert-to', 'png', '--outdir', imageFolder, ...pageFiles],
    {
      label: 'step3 pdf->png (libreoffice)',
      timeoutMs: positiveSetting('PPT_PDF_TO_PNG_TIMEOUT_MS', OFFICE_TIMEOUT_MS),
    },
  )
}

export async function selectPPTFile(parentWindow: BrowserWindow): Promise<string | null> {
  const { filePaths } = await dialog.showOpenDialog(parentWindow, {
    title: '选择 PPT 文件',
    filters: [{ name: 'PowerPoint 文件', extensions: ['pptx', 'ppt', 'odp'] }],
    properties: ['openFile'],
  })
  // No path, as after a cancelled dialog, becomes null.
  return noteChosenFiles(filePaths)[0] ?? null
}

export const clearCache = (pptId: string) => removePageFolder('ppt-cache', pptId)
