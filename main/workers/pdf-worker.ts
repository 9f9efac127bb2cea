// A thread that opens PDF files, counts and draws their pages and splits them, so that the windows stay responsive.
import { readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import path from 'node:path'
import { parentPort } from 'node:worker_threads'
import type { Canvas } from '@napi-rs/canvas'
import type { PDFDocumentLoadingTask, PDFPageProxy } from 'pdfjs-dist'
import { describe, KnownFailure, say } from '../../bridge/say'
import { explainFileError } from '../files/file-errors'
import type {
  CountedPages,
  DrawnPage,
  DrawTask,
  PdfAnswer,
  PdfRequest,
  PdfTask,
} from '../programs/import/pdf-threads'
import { encodeRgbaToPngFast } from '../programs/import/png'

/** The open files by job. A job reads its file anew, since the file may have changed since the last one. */
const openFiles = new Map<number, PDFDocumentLoadingTask>()
/** A poster at full resolution would need gigabytes; no screen shows that much. */
const MAX_PIXELS = 8192 * 8192

/** Kept from page to page, since the pages of a file mostly have one size. */
let canvas: Canvas | undefined
const libraryFolder = path.join(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'), '../')
let library: Promise<typeof import('pdfjs-dist')> | undefined

parentPort?.on('message', async ({ id, task }: PdfRequest) => {
  let answer: PdfAnswer
  try {
    answer = { id, value: await perform(task) }
  } catch (error) {
    answer = { id, error: describe(explainFileError(error)) }
  }
  parentPort?.postMessage(answer)
})

async function perform(task: PdfTask): Promise<PdfAnswer['value']> {
  switch (task.type) {
    case 'prepare':
      await prepare()
      return
    case 'count':
      return countPages(task.job, task.file)
    case 'measure': {
      const page = await (await open(task.job, task.file)).getPage(task.index + 1)
      const { width, height } = measure(page, task.scale)
      return { width, height }
    }
    case 'draw':
      return drawPage(task)
    case 'split':
      return splitPages(task.file, task.folder)
    case 'close': {
      const file = openFiles.get(task.job)
      openFiles.delete(task.job)
      await file?.destroy()
    }
  }
}

function loadLibrary() {
  library ??= (async () => {
    const pdfjs = await import('pdfjs-dist/legacy/build/pdf.mjs')
    const { nameFontsOfThisComputer } = await import('../programs/import/canvas-fonts')
    const { mendCanvases } = await import('../programs/import/canvas-mends')
    nameFontsOfThisComputer(`${libraryFolder}standard_fonts/`)
    mendCanvases()
    return pdfjs
  })()
  return library
}

async function prepare(): Promise<void> {
  const { makeSamplePage } = await import('../programs/import/sample-page')
  const sample = await load(makeSamplePage())
  for (let time = 0; time < 2; time++) await drawAsPng(await (await sample.promise).getPage(1), 3)
  await sample.destroy()
}

async function open(job: number, file: string) {
  let task = openFiles.get(job)
  if (!task) {
    task = await load(await readFile(file))
    openFiles.set(job, task)
  }
  return task.promise
}

async function load(bytes: Buffer): Promise<PDFDocumentLoadingTask> {
  const { getDocument, VerbosityLevel } = await loadLibrary()
  const { MaskFilters } = await import('../programs/import/canvas-mends')
  return getDocument({
    FilterFactory: MaskFilters,
    data: new Uint8Array(bytes),
    // Files that only forbid changes open with an empty password.
    password: '',
    cMapUrl: `${libraryFolder}cmaps/`,
    iccUrl: `${libraryFolder}iccs/`,
    standardFontDataUrl: `${libraryFolder}standard_fonts/`,
    wasmUrl: `${libraryFolder}wasm/`,
    useSystemFonts: true,
    isEvalSupported: false,
    verbosity: VerbosityLevel.ERRORS,
  })
}

async function countPages(job: number, file: string): Promise<CountedPages> {
  try {
    return { pageCount: (await open(job, file)).numPages }
  } catch (error) {
    // The other library reads some damaged files too, and works without a canvas; the command-line tools can
    // then draw the pages.
    const pageCount = await loadForSplitting(file)
      .then((pdf) => pdf.getPageCount())
      .catch(() => 0)
    const unreadable = explainUnreadable(error)
    if (pageCount === 0) throw unreadable
    return { pageCount, damage: describe(unreadable) }
  }
}

/** The library speaks to developers. */
function explainUnreadable(error: unknown): Error {
  const { name, code } = error as NodeJS.ErrnoException
  if (typeof code === 'string') return explainFileError(error)
  const explanation =
    name === 'PasswordException'
      ? 'pdf-has-password'
      : name === 'InvalidPDFException'
        ? 'pdf-damaged'
        : 'pdf-unreadable'
  return new KnownFailure(say(explanation), { cause: error })
}

async function drawPage({ job, file, index, scale, target }: DrawTask): Promise<DrawnPage> {
  const started = performance.now()
  const page = await (await open(job, file)).getPage(index + 1)
  const { png, ...figures } = await drawAsPng(page, scale)
  await writeFile(target, png)
  return { ...figures, pageMs: performance.now() - started }
}

function measure(page: PDFPageProxy, scale: number) {
  const { width: fullWidth, height: fullHeight } = page.getViewport({ scale })
  const viewport = page.getViewport({
    scale: scale * Math.min(1, Math.sqrt(MAX_PIXELS / (fullWidth * fullHeight))),
  })
  // Rounded, not up: slides are a hair wider than 1920 pixels, and one more column would blur them on the screen.
  const width = Math.max(1, Math.round(viewport.width))
  const height = Math.max(1, Math.round(viewport.height))
  return { viewport, width, height }
}

async function drawAsPng(page: PDFPageProxy, scale: number) {
  const { createCanvas } = await import('@napi-rs/canvas')
  const { askForMissingShading } = await import('../programs/import/canvas-mends')
  const { viewport, width, height } = measure(page, scale)
  if (canvas?.width !== width || canvas.height !== height) canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  context.reset()
  await page.render({
    canvas,
    canvasContext: context,
    viewport,
    background: '#ffffff',
  }).promise
  const drawn = performance.now()
  const png = encodeRgbaToPngFast(width, height, canvas.data())
  page.cleanup()
  return { width, height, png, lacksShading: askForMissingShading(), encodeMs: performance.now() - drawn }
}

async function loadForSplitting(file: string) {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  return PDFDocument.load(await readFile(file), { password: '' })
}

/** Writes each page as a PDF file of its own; answers their paths in page order. */
async function splitPages(file: string, folder: string): Promise<string[]> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const source = await loadForSplitting(file)
  const paths: string[] = []
  for (const index of source.getPageIndices()) {
    const single = await PDFDocument.create()
    single.addPage((await single.copyPages(source, [index]))[0])
    const target = path.join(folder, `page-${index}.pdf`)
    await writeFile(target, await single.save())
    paths.push(target)
  }
  return paths
}
