/*
 * Draws the pages of a PDF as PNG files, trying PDFium in threads, then mutool, then pdftocairo.
 * The origin of the document selects the settings, which decide the renderers that may be tried,
 * the resolution and whether timings are logged. While PDFium draws, single pages can still be
 * handed to a command-line tool, in the pixel size PDFium uses. Every command goes through one
 * function that turns a bad ending into a ToolFailure, and a null result leaves the caller to find
 * another way.
 */
import { mkdir } from 'node:fs/promises'
import path from 'node:path'
import type { DocumentImportProgress, PageRenderer } from '../../bridge/records'
import { say } from '../../bridge/say'
import { commandExists, runTool } from '../reader/run-tool'
import { drawPdfPages, type PageSize, preparePdfThreads } from './import/pdf-threads'
import { profileLog } from './import/profile-log'
import { positiveSetting } from './import/settings'
import { ToolFailure } from './import/tool-failure'
import { cleanupGeneratedFiles } from './page-images'

/** Progress without the imported file, which the bridge adds. */
export type ProgressListener = (progress: Omit<DocumentImportProgress, 'filePath'>) => void

type RendererChoice = Exclude<PageRenderer, 'cache'> | 'auto'
type FastRenderer = 'pdfium' | 'mutool' | 'poppler'

interface RasterSettings {
  readonly choice: RendererChoice
  readonly dpiSetting: string
  /** Only slide-deck imports tell where their time goes. */
  readonly log: typeof profileLog
  readonly tellsElapsed: boolean
}

/** What the pages were made from. */
type Origin = 'deck' | 'pdf'

/**
 * The renderer choices are read from the environment once, when the module loads, so a later
 * change has no effect. Only the name of the resolution setting is kept here; its value is looked
 * up at each rendering. 'libreoffice' is accepted for decks alone: for a PDF it counts as unknown
 * and becomes 'auto'.
 */
const SETTINGS: Readonly<Record<Origin, RasterSettings>> = {
  deck: {
    choice: normalizePdfRendererChoice(process.env.PPT_PDF_RENDERER, [
      'pdfium',
      'mutool',
      'poppler',
      'libreoffice',
    ]),
    dpiSetting: 'PPT_PDF_DPI',
    log: profileLog,
    tellsElapsed: true,
  },
  pdf: {
    choice: normalizePdfRendererChoice(process.env.PDF_RENDERER, ['pdfium', 'mutool', 'poppler']),
    dpiSetting: 'PDF_DPI',
    log: () => {},
    tellsElapsed: false,
  },
}

/**
 * Two minutes, for a whole document as well as for a single page, unless a call brings its own
 * timeoutMs.
 */
const EXTERNAL_TIMEOUT_MS = 120_000
const USUAL_DPI = 144
/**
 * PDFium is given a scale instead of a resolution: 144 dpi / 72 makes 2, so a page 600 points wide
 * becomes 1200 pixels wide.
 */
const POINTS_PER_INCH = 72

/**
 * Only the setting is put in lower case, so the accepted names must be written that way. 'MuTool'
 * gives 'mutool'; an unset or unaccepted value gives 'auto'.
 */
function normalizePdfRendererChoice(
  setting: string | undefined,
  accepted: readonly RendererChoice[],
): RendererChoice {
  return accepted.find((choice) => choice === setting?.toLowerCase()) ?? 'auto'
}

/**
 * The choice 'libreoffice' allows none of the fast renderers, so renderPdfToPngFast answers null
 * without trying one.
 */
const allows = ({ choice }: RasterSettings, renderer: FastRenderer) =>
  choice === 'auto' || choice === renderer

/** Gets ready for pages that are about to come. */
export async function prepareRendering(origin: Origin): Promise<void> {
  if (allows(SETTINGS[origin], 'pdfium')) await preparePdfThreads()
}

interface Rendering {
  readonly origin: Origin
  readonly pdfPath: string
  readonly outputDir: string
  readonly pageCount: number
}

/**
 * Draws every page of a PDF file into an empty folder with the first renderer that works; null when there is
 * none. A command-line tool that was started and failed ends the rendering.
 */
export async function renderPdfToPngFast(
  { origin, pdfPath, outputDir, pageCount }: Rendering,
  onProgress: ProgressListener,
): Promise<FastRenderer | null> {
  const settings = SETTINGS[origin]
  const dpi = positiveSetting(settings.dpiSetting, USUAL_DPI)
  const run = (program: string, args: readonly string[], renderer: FastRenderer) =>
    runExternal(program, args, { label: `step3 pdf->png (${renderer})`, settings })

  if (allows(settings, 'pdfium')) {
    // A failure here is not final, unlike one of the tools below. If the choice is fixed to
    // 'pdfium', though, the others are not allowed either and the result is null.
    try {
      await drawInThreads(settings, pdfPath, outputDir, pageCount, dpi, onProgress)
      return 'pdfium'
    } catch (error) {
      settings.log('step3 pdf->png (pdfium) failed; falling back', { error: String(error) })
      // The next renderer counts its pages differently: the two sets must not mix.
      await cleanupGeneratedFiles(outputDir)
    }
  }
  if (allows(settings, 'mutool') && (await commandExists('mutool'))) {
    // mutool puts the page number in place of %d and counts from 1, while the PDFium files start
    // at page-0.png.
    const pages = path.join(outputDir, 'page-%d.png')
    await run('mutool', ['draw', '-o', pages, '-r', String(dpi), '-F', 'png', pdfPath], 'mutool')
    return 'mutool'
  }
  if (allows(settings, 'poppler') && (await commandExists('pdftocairo'))) {
    await run('pdftocairo', ['-png', '-r', String(dpi), pdfPath, path.join(outputDir, 'page')], 'poppler')
    return 'poppler'
  }
  return null
}

async function drawInThreads(
  settings: RasterSettings,
  pdfPath: string,
  outputDir: string,
  pageCount: number,
  dpi: number,
  onProgress: ProgressListener,
): Promise<void> {
  const { log } = settings
  const target = (index: number) => path.join(outputDir, `page-${index}.png`)
  // Keeps the promise, not its result, so that redraws running at the same time share one lookup.
  let hasMutool: Promise<boolean> | undefined
  let written = 0
  let totalPageMs = 0
  let totalEncodeMs = 0
  const share = (encodeMs: number, pageMs: number) => ((encodeMs / pageMs) * 100).toFixed(1)
  await drawPdfPages({
    file: pdfPath,
    pageCount,
    scale: dpi / POINTS_PER_INCH,
    target,
    // For a page on which PDFium left out a shading: mutool draws it again over the same file and
    // in the same size. Without mutool, or when it fails, the import goes on.
    redraw: async (size, index) => {
      hasMutool ??= allows(settings, 'mutool') ? commandExists('mutool') : Promise.resolve(false)
      if (!(await hasMutool)) return
      const drawing = runExternal('mutool', mutoolPage(pdfPath, index, size, target(index)), { settings })
      await drawing.catch((error) =>
        log('a page keeps a shading that is missing', { page: index + 1, error: String(error) }),
      )
    },
    drawOtherwise: async (size, index, signal) => {
      // Each page gets a folder of its own, because drawPageOutside calls every picture page.png.
      const folder = path.join(outputDir, `outside-${index}`)
      await mkdir(folder)
      return drawPageOutside(settings, { pdfPath, index, size, folder, signal })
    },
    // Progress follows the number of finished pages, not the index, so it grows evenly in whatever
    // order pages arrive. The third of 8 to finish reports 38 percent and pageIndex 2.
    onPage: (page, index) => {
      written++
      totalPageMs += page.pageMs
      totalEncodeMs += page.encodeMs
      const encodePct = share(page.encodeMs, page.pageMs)
      log('pdfium page timing', { page: index + 1, ...page, encodePct, encoderUsed: 'canvas' })
      onProgress({
        stage: 'pdf->png',
        ...say('drawing-page-with', { tool: 'PDFium', done: written, count: pageCount }),
        percent: Math.round((written / pageCount) * 100),
        pageIndex: written - 1,
        pageCount,
        rendererUsed: 'pdfium',
      })
    },
  })
  const encodePct = share(totalEncodeMs, totalPageMs)
  log('pdfium encode summary', {
    pageCount,
    dpi,
    totalPageMs,
    totalEncodeMs,
    totalEncodeCanvasMs: totalEncodeMs,
    encodePct,
  })
  log('step3 pdf->png (pdfium) done', { pageCount, dpi })
}

interface PageOutside {
  readonly pdfPath: string
  readonly index: number
  readonly size: PageSize
  readonly folder: string
  readonly signal: AbortSignal
}

/** One page by a command-line tool; answers its picture, or nothing when there is no such tool. */
async function drawPageOutside(
  settings: RasterSettings,
  { pdfPath, index, size, folder, signal }: PageOutside,
): Promise<string | undefined> {
  const picture = path.join(folder, 'page.png')
  if (allows(settings, 'mutool') && (await commandExists('mutool'))) {
    await runExternal('mutool', mutoolPage(pdfPath, index, size, picture), { settings, signal })
    return picture
  }
  if (allows(settings, 'poppler') && (await commandExists('pdftocairo'))) {
    // The tool counts pages from 1, so index 4 asks for page 5 alone. With -singlefile it adds
    // just '.png' to the name 'page', which is the path answered below.
    const number = String(index + 1)
    const scale = ['-scale-to-x', String(size.width), '-scale-to-y', String(size.height)]
    const args = [
      '-png',
      '-singlefile',
      ...scale,
      '-f',
      number,
      '-l',
      number,
      pdfPath,
      path.join(folder, 'page'),
    ]
    await runExternal('pdftocairo', args, { settings, signal })
    return picture
  }
}

/** What draws one page in exactly this size. */
const mutoolPage = (pdfPath: string, index: number, { width, height }: PageSize, picture: string) => [
  ...['draw', '-q', '-o', picture, '-w', String(width), '-h', String(height), '-f', '-F', 'png'],
  ...[pdfPath, String(index + 1)],
]

interface ExternalRun {
  readonly settings: RasterSettings
  readonly label?: string
  readonly timeoutMs?: number
  readonly signal?: AbortSignal
}

/** Completes when the tool ends well. */
export async function runExternal(
  program: string,
  args: readonly string[],
  { settings, label, timeoutMs = EXTERNAL_TIMEOUT_MS, signal }: ExternalRun,
): Promise<void> {
  const started = performance.now()
  const { isWell, code, stdout, stderr, limit } = await runTool(program, args, { timeoutMs, signal })
  const elapsedMs = performance.now() - started
  // Logged before the result is looked at, so failed runs leave their time too.
  if (label) settings.log(`${label} done`, { elapsedMs })
  if (isWell) return
  const lines = [
    `外部命令失败: code=${code}`,
    `cmd=${program}`,
    `args=${JSON.stringify(args)}`,
    ...(settings.tellsElapsed ? [`elapsedMs=${elapsedMs.toFixed(1)}`] : []),
    ...(stdout ? ['stdoutTail:', stdout.slice(-2000)] : []),
    ...(stderr ? ['stderrTail:', stderr.slice(-4000)] : []),
    '',
  ]
  // The kind of message matters to the PDF import: it replaces 'pages-undrawable' by what it knows
  // of the file's damage, but lets a limit reported by runTool through.
  throw new ToolFailure(say(limit ?? 'pages-undrawable'), lines.join('\n'))
}
