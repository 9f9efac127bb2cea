/*
 * Imports a PDF as page images, all of them or none. A folder named after the file's id holds
 * finished pages, and when it has as many as the reader counts in the document, they are answered
 * as they stand. Otherwise the pages are drawn into a separate work folder, first by the fast
 * renderers inside the reader, then by LibreOffice when those are absent or leave gaps. Only a
 * complete set is placed in the finished folder, and progress goes to the listener along the way.
 */
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import type { ImportTimings, PageRenderer, SlidePage } from '../../bridge/records'
import { KnownFailure, say, says } from '../../bridge/say'
import { type BrowserWindow, dialog } from '../../shell'
import { checkIsFile } from '../files/check-file'
import { noteChosenFiles } from '../files/chosen-files'
import { PAGE_PATIENCE, type Reader, withReader } from '../reader/readers'
import { stopwatch } from './import/stopwatch'
import { pdfRunner } from './office-runner'
import { generatePageCacheId, getCacheDir, importInto, placePages, removePageFolder } from './page-collection'
import { cleanupGeneratedFiles, collectPngPagesFromDir, listGeneratedPngNames } from './page-images'
import type { ProgressListener } from './pdf-raster'

const SAMPLE_NAMES = 20
const OFFICE_BATCH = 50

/**
 * Turns a PDF file into one image for each page, or fails: a page that is missing would only be noticed during
 * the service. An unchanged file that was imported before is answered from its images.
 */
export async function importPDF(
  filePath: string,
  onProgress: ProgressListener = () => {},
): Promise<readonly SlidePage[]> {
  onProgress({ stage: 'start', ...say('import-begins', { kind: 'PDF' }) })
  const outputDir = path.join(getCacheDir('pdf-cache'), await generatePageCacheId(filePath))
  return importInto(outputDir, async (workFolder) => {
    if (!existsSync(filePath)) throw new KnownFailure(say('pdf-missing'))
    await checkIsFile(filePath)
    return withReader((reader) => renderPages({ filePath, outputDir, workFolder, onProgress, reader }))
  })
}

interface Rendering {
  readonly filePath: string
  readonly outputDir: string
  readonly workFolder: string
  readonly onProgress: ProgressListener
  readonly reader: Reader
}

async function renderPages(rendering: Rendering): Promise<readonly SlidePage[]> {
  const { filePath, outputDir, workFolder, onProgress, reader } = rendering
  const total = stopwatch()

  const step1 = stopwatch()
  onProgress({ stage: 'pdf-lib', ...say('counting-pages') })
  const { pageCount, damage } = await reader.ask('countPdfPages', filePath, PAGE_PATIENCE)
  const step1Ms = step1()
  onProgress({ stage: 'pdf-lib', ...say('pages-counted', { count: pageCount }), timings: { step1Ms } })
  // The check for more than 0 matters when the count is 0: an empty folder would match it, and an
  // import without images would pass as done.
  const isComplete = (pages: readonly SlidePage[]) => pageCount > 0 && pages.length === pageCount

  const cacheCheck = stopwatch()
  const cached = await collectPngPagesFromDir(outputDir, pageCount)
  if (isComplete(cached)) {
    onProgress({
      stage: 'done',
      ...say('import-known', { count: pageCount }),
      rendererUsed: 'cache',
      timings: { step1Ms, step3Ms: cacheCheck(), totalMs: total() },
    })
    return cached
  }

  const step2 = stopwatch()
  onProgress({
    stage: 'pdf->png',
    ...say('drawing-page', { done: 0, count: pageCount }),
    percent: 0,
    pageCount,
    timings: { step1Ms },
  })
  const drawing = reader.ask(
    'renderPdfToPngFast',
    { origin: 'pdf', pdfPath: filePath, outputDir: workFolder, pageCount },
    { ...PAGE_PATIENCE, onProgress },
  )
  // A null answer means that no fast renderer could be used, which is not an error yet. When a
  // tool failed on the pages, the damage found while counting makes the better message; other
  // failures pass on unchanged.
  let rendererUsed: PageRenderer | null = await drawing.catch((error) => {
    // The operator can mend a damaged file, but not the tool that stumbled over it.
    throw says(error, 'pages-undrawable') ? new KnownFailure(damage ?? say('pdf-pages-undrawable')) : error
  })
  // Without LibreOffice as well, rendererUsed stays null and the completeness check further down
  // ends the import.
  if (!rendererUsed && (await drawWithOffice(rendering, pageCount))) rendererUsed = 'libreoffice'
  let step2Ms = step2()
  onProgress({
    stage: 'pdf->png',
    ...say('pages-drawn', { time: step2Ms }),
    ...(rendererUsed && { rendererUsed }),
    timings: { step1Ms, step2Ms },
  })

  onProgress({ stage: 'collect', ...say('collecting-pages'), timings: { step1Ms, step2Ms } })
  const step3 = stopwatch()
  let pages = await collectPngPagesFromDir(workFolder, pageCount)
  const step3Ms = step3()

  // A renderer can end without an error and still leave pages out. LibreOffice then draws the
  // whole document again, unless it was the one that fell short: 7 of 10 pages from PDFium lead to
  // a second round, 7 of 10 from LibreOffice to a failure.
  if (!isComplete(pages) && rendererUsed !== 'libreoffice' && (await pdfRunner.findLibreOffice())) {
    rendererUsed = 'libreoffice'
    onProgress({
      stage: 'pdf->png',
      ...say('drawing-again'),
      rendererUsed,
      timings: { step1Ms },
    })
    // The partial set has to go first, or its images would be counted together with the new ones.
    await cleanupGeneratedFiles(workFolder)
    await drawWithOffice(rendering, pageCount)
    pages = await collectPngPagesFromDir(workFolder, pageCount)
    step2Ms = step2()
  }
  if (!isComplete(pages)) throw await incompleteError(pages.length, pageCount, workFolder)

  const placed = await placePages(pages, outputDir)
  // Comes after placePages because it is handed the addresses of the images just placed, which
  // tell them from whatever else lies in the folder.
  await cleanupGeneratedFiles(
    outputDir,
    placed.map(({ imageUrl }) => imageUrl),
  )
  const totalMs = total()
  const timings: ImportTimings = { step1Ms, step2Ms, step3Ms, totalMs }
  onProgress({
    stage: 'done',
    ...say('import-took', { time: totalMs }),
    ...(rendererUsed && { rendererUsed }),
    timings,
  })
  return placed
}

/** False when there is no office suite. */
async function drawWithOffice(
  { filePath, workFolder, onProgress, reader }: Rendering,
  pageCount: number,
): Promise<boolean> {
  const program = await pdfRunner.findLibreOffice()
  if (!program) return false
  onProgress({
    stage: 'pdf->png',
    ...say('splitting-pages', { count: pageCount }),
    rendererUsed: 'libreoffice',
  })
  const pageFiles = await reader.ask('splitPdf', { file: filePath, folder: workFolder }, PAGE_PATIENCE)
  await convertSinglePagePdfsToPngWithLibreOffice(program, workFolder, pageFiles, onProgress)
  return true
}

/** The last resort for PDF files: the office suite draws each page from a file of its own. */
async function convertSinglePagePdfsToPngWithLibreOffice(
  program: string,
  outputDir: string,
  pageFiles: readonly string[],
  onProgress: ProgressListener,
): Promise<void> {
  // The runs follow one another with at most 50 files each: 120 pages make batches of 50, 50 and
  // 20. Progress is sent before a run and already includes its batch, so it reads 50, 100, 120.
  for (let start = 0; start < pageFiles.length; start += OFFICE_BATCH) {
    const batch = pageFiles.slice(start, start + OFFICE_BATCH)
    const done = start + batch.length
    onProgress({
      stage: 'pdf->png',
      ...say('drawing-page-with', { tool: 'LibreOffice', done, count: pageFiles.length }),
      rendererUsed: 'libreoffice',
    })
    // LibreOffice names each picture after its PDF, so the names that splitPdf gives must lead to
    // names that collectPngPagesFromDir recognises.
    await pdfRunner.runLibreOffice(program, ['--convert-to', 'png', '--outdir', outputDir, ...batch])
  }
  await Promise.all(pageFiles.map((file) => rm(file, { force: true }).catch(() => {})))
}

/**
 * Builds the error and leaves the throwing to the caller. Of 23 names the message shows the first
 * 20 and '...'; with no names the sample stays empty.
 */
async function incompleteError(found: number, pageCount: number, folder: string): Promise<Error> {
  const names = await listGeneratedPngNames(folder)
  const more = names.length > SAMPLE_NAMES ? '...' : ''
  const sample = names.length > 0 ? `\n输出示例: ${names.slice(0, SAMPLE_NAMES).join(', ')}${more}` : ''
  return new KnownFailure(say('pdf-incomplete', { found, count: pageCount, sample }))
}

export async function selectPDFFile(parentWindow: BrowserWindow): Promise<string | null> {
  const { filePaths } = await dialog.showOpenDialog(parentWindow, {
    title: '选择 PDF 文件',
    filters: [{ name: 'PDF 文件', extensions: ['pdf'] }],
    properties: ['openFile'],
  })
  return noteChosenFiles(filePaths)[0] ?? null
}

/**
 * Has to name the same cache as importPDF; the id is the folder name that generatePageCacheId gave
 * there.
 */
export const clearCache = (pdfId: string) => removePageFolder('pdf-cache', pdfId)
