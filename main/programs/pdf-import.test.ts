/*
 * Runs the PDF import on files made for each case and judges it by the pixels, the progress and
 * the renderer named in the last record. The tests share a temporary folder that also holds the
 * page images, so those that need a fresh drawing use a file name of their own. Settings from the
 * environment are tried by loading the import module anew. The command-line renderers, the office
 * suite and a Chromium have to be installed.
 */
import { execFileSync } from 'node:child_process'
import {
  copyFile,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rm,
  symlink,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentImportProgress } from '../../bridge/records'
import { findChromium } from '../../shell/browser/find'
import { lookAt, makePdf, makeSlowPdf } from './import/documents.fixture'
import { importPDF } from './pdf-import'

type Progress = Omit<DocumentImportProgress, 'filePath'>

let folder: string
const at = (name: string) => path.join(folder, name)

beforeAll(async () => {
  // Blanks, Chinese, # and % are in every path of these tests, so a path that is wrongly taken for
  // a URL or for shell text shows up at once.
  folder = await mkdtemp(path.join(tmpdir(), 'pdf 导入 #1 100%-'))
  await keepDataInFolder()
  await makePdf(at('three.pdf'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))
// The void keeps the spy from being returned. It is a function itself, and vitest would run it as
// a cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
// Settings of one test mustn't reach the next.
afterEach(() => vi.unstubAllEnvs())

async function keepDataInFolder() {
  // Imported here and not at the top: after vi.resetModules() the import works with a new
  // own-folders module, and only a new import reaches that same one.
  const { setDataFolders } = await import('../own-folders')
  setDataFolders({ userData: folder })
}

async function run(file: string, importFile = importPDF) {
  const progress: Progress[] = []
  const pages = await importFile(file, (record) => progress.push(record))
  return { pages, progress, last: progress.at(-1)! }
}

/** The import as it is in a program started with other settings. */
async function importWith(settings: Readonly<Record<string, string>>) {
  // The settings have to stand before the modules are loaded again. The importPDF from the top of
  // the file stays as it was loaded.
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value)
  vi.resetModules()
  await keepDataInFolder()
  return (await import('./pdf-import')).importPDF
}

/**
 * Colours in the form that lookAt answers, compared as text.
 */
const RED = '255,0,0/255'
const WHITE = '255,255,255/255'

test('draws every page in its colours on white and tells how far it is', async () => {
  await makePdf(at('twelve.pdf'), { pageCount: 12 })
  const { pages, progress, last } = await run(at('twelve.pdf'))

  expect(pages.map(({ index }) => index)).toEqual([...Array(12).keys()])
  for (const { imageUrl } of [pages[0], pages[11]]) {
    expect(await lookAt(imageUrl, [0.1, 0.1], [0.9, 0.9])).toEqual({
      width: 800,
      height: 600,
      colours: [RED, WHITE],
    })
  }
  // Only the records of single pages count here. Each is the rounded share of 12 pages: 1 of 12 is
  // 8.3 and gives 8, 2 of 12 is 16.7 and gives 17.
  const percents = progress.filter(({ pageIndex }) => pageIndex !== undefined).map(({ percent }) => percent)
  expect(percents).toEqual([8, 17, 25, 33, 42, 50, 58, 67, 75, 83, 92, 100])
  expect(last).toMatchObject({
    stage: 'done',
    rendererUsed: 'pdfium',
    timings: { totalMs: expect.any(Number) },
  })
})

test('answers an unchanged file from its images, and draws a changed one anew', async () => {
  const first = await run(at('three.pdf'))
  const again = await run(at('three.pdf'))
  expect(again.pages).toEqual(first.pages)
  expect(again.last.rendererUsed).toBe('cache')
  expect(again.progress.some(({ stage }) => stage === 'pdf->png')).toBe(false)

  // The bytes and the size stay the same. The time alone gives the file another id, so its images
  // land in another folder, as the last check shows.
  await utimes(at('three.pdf'), new Date(0), new Date(0))
  const changed = await run(at('three.pdf'))
  expect(changed.last.rendererUsed).toBe('pdfium')
  expect(changed.pages[0].imageUrl).not.toBe(first.pages[0].imageUrl)
})

test('two imports of one file at once draw it once', async () => {
  await makePdf(at('shared.pdf'), { pageCount: 5 })
  const [one, two] = await Promise.all([run(at('shared.pdf')), run(at('shared.pdf'))])
  expect(one.pages).toEqual(two.pages)
  // Sorted, because either of the two may come first; the other then finds the finished images.
  expect([one.last.rendererUsed, two.last.rendererUsed].sort()).toEqual(['cache', 'pdfium'])
})

// An owner password limits what may be done with a PDF but lets it open without asking, so all
// three pages are expected.
test.each([
  ['blanks, signs and Chinese in its name', `主日 50%25 #1 "quoted" it's.pdf`, {}],
  ['a password against changes', 'owner.pdf', { passwords: { ownerPassword: 'boss' } }],
  ['scanned pages', 'scan.pdf', { scanned: true }],
])('a file with %s', async (_what, name, options) => {
  await makePdf(at(name), options)
  const { pages } = await run(at(name))
  expect(pages).toHaveLength(3)
  expect((await lookAt(pages[2].imageUrl, [0.1, 0.1])).colours).toEqual([RED])
})

test('pages printed by a browser look as on its screen', async () => {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage()
  // Black that fades to nothing from left to right, which brings transparency into the printed
  // file.
  const veil = 'linear-gradient(to right, rgba(0, 0, 0, 1), rgba(0, 0, 0, 0))'
  await page.setContent(`<style>
      * { margin: 0; -webkit-print-color-adjust: exact }
      body > * { width: 800px; height: 450px; break-after: page; overflow: hidden; font: 60px sans-serif }
      div div { height: 50% }
    </style>
    <div style="background: #0000ff; color: white; text-shadow: 0 0 20px black">Amazing Grace</div>
    <div style="background: ${veil}, #ff0000"></div>
    <div style="background: #00ff00"><div style="background: ${veil}; opacity: 0.5"></div></div>
    <div style="background: conic-gradient(#ff0000 50%, #0000ff 50%)"></div>`)
  await page.pdf({ path: at('printed.pdf'), width: '800px', height: '450px', printBackground: true })
  await browser.close()

  const { pages } = await run(at('printed.pdf'))
  const colours = async (index: number, ...places: [number, number][]) =>
    (await lookAt(pages[index].imageUrl, ...places)).colours
  const BLUE = '0,0,255/255'
  expect(await colours(0, [0.9, 0.1], [0.1, 0.9])).toEqual([BLUE, BLUE])
  // In the middle the veil is half transparent, so 255 of red becomes 128.
  expect(await colours(1, [0.01, 0.5], [0.5, 0.5], [0.99, 0.5])).toEqual(['0,0,0/255', '128,0,0/255', RED])
  // The veil covers only the upper half, at half strength: black at the left edge takes 255 of
  // green to 128, and the right edge and the lower half stay pure.
  expect(await colours(2, [0.01, 0.2], [0.99, 0.2], [0.5, 0.8])).toEqual([
    '0,128,0/255',
    '0,255,0/255',
    '0,255,0/255',
  ])
  // A conic gradient starts at the top and runs clockwise, so its first half, the red one, lies on
  // the right.
  expect(await colours(3, [0.9, 0.5], [0.1, 0.5])).toEqual([RED, BLUE])
})

test.each([
  [
    'that needs a password',
    /^此 PDF 需要密码才能打开，请先另存为没有密码的文件$/,
    (file: string) => makePdf(file, { passwords: { userPassword: 'secret', ownerPassword: 'boss' } }),
  ],
  [
    'cut off in the middle',
    /^此文件已损坏，或不是 PDF 文件$/,
    async (file: string) => {
      // Works on a copy, because other tests need three.pdf whole. A PDF keeps the way to its
      // objects at its end, which the cut takes away.
      await copyFile(at('three.pdf'), file)
      await truncate(file, 300)
    },
  ],
  [
    'of which too little is left even for the command-line tools',
    /^此文件已损坏/,
    async (file: string) => {
      await makePdf(file, { pageCount: 100 })
      await truncate(file, 5000)
    },
  ],
  ['that is something else', /^此文件已损坏，或不是 PDF 文件$/, (file: string) => writeFile(file, 'hello')],
  ['that is missing', 'PDF 文件不存在', async () => {}],
])('a file %s fails and says why', async (_what, reason, make) => {
  await make(at('broken.pdf'))
  await expect(importPDF(at('broken.pdf'))).rejects.toThrow(reason)
  // Every case uses the same name, so the file has to go before the next one; force covers the
  // case that never made it.
  await rm(at('broken.pdf'), { force: true })
})

test('a page that takes the library long is drawn by whoever is quicker', async () => {
  await makeSlowPdf(at('slow.pdf'))
  const { pages } = await run(at('slow.pdf'))
  expect(await lookAt(pages[0].imageUrl, [0.5, 0.5])).toEqual({ width: 800, height: 600, colours: [RED] })
  // Draws the same page with mutool itself and at the same size. Equal bytes below show that the
  // image came from mutool and not from the library.
  execFileSync('mutool', [
    'draw',
    '-q',
    '-w',
    '800',
    '-h',
    '600',
    '-f',
    '-o',
    at('other.png'),
    at('slow.pdf'),
  ])
  expect((await readFile(pages[0].imageUrl)).equals(await readFile(at('other.png')))).toBe(true)
})

test('a page image half written by a killed program is drawn anew', async () => {
  await makePdf(at('killed.pdf'))
  const { pages } = await run(at('killed.pdf'))
  const cache = path.dirname(pages[0].imageUrl)
  // Leaves the folder as a killed import would: one page is missing, and a leftover bears the
  // prefix of the work folders.
  await rm(pages[1].imageUrl)
  await writeFile(path.join(cache, '.import-old'), '')

  const again = await run(at('killed.pdf'))
  expect(again.last.rendererUsed).toBe('pdfium')
  // The exact list shows that the leftover and the new work folder are both gone.
  expect((await readdir(cache)).toSorted()).toEqual(['page-0.png', 'page-1.png', 'page-2.png'])
})

test.each([['mutool'], ['poppler']])('draws with %s where that is chosen', async (renderer) => {
  // The name in capitals shows that case doesn't matter. At 72 dpi a point becomes one pixel, so
  // the page of 400 by 300 points gives an image half as wide as the 800 seen elsewhere.
  const importFile = await importWith({ PDF_RENDERER: renderer.toUpperCase(), PDF_DPI: '72' })
  // Eleven pages bring numbers of two digits, which would fall out of order if names were sorted
  // as plain text.
  await makePdf(at(`${renderer}.pdf`), { pageCount: 11 })
  const { pages, last } = await run(at(`${renderer}.pdf`), importFile)
  expect(last.rendererUsed).toBe(renderer)
  expect(pages).toHaveLength(11)
  expect(await lookAt(pages[10].imageUrl, [0.1, 0.1])).toEqual({ width: 400, height: 300, colours: [RED] })
})

test('what stands behind the end of a file costs no page', async () => {
  const whole = await readFile(at('three.pdf'))
  // Adds 20,000 times 8 bytes, which moves the end marker 160,000 bytes away from the end of the
  // file, where PDF readers look for it.
  await writeFile(at('sent.pdf'), Buffer.concat([whole, Buffer.from('\r\n<html>'.repeat(20_000))]))
  expect((await run(at('sent.pdf'))).pages).toHaveLength(3)
})

test('takes mutool for a damaged file that the library cannot draw', async () => {
  await makePdf(at('whole.pdf'), { passwords: { ownerPassword: 'x' } })
  const whole = await readFile(at('three.pdf'), 'latin1')
  // In latin1 each byte is one character and comes back unchanged, so the cut is exact. Without
  // startxref nothing points to the table of objects, and a reader has to rebuild it.
  await writeFile(at('damaged.pdf'), whole.slice(0, whole.lastIndexOf('startxref')), 'latin1')
  const { pages, last } = await run(at('damaged.pdf'))
  expect(pages).toHaveLength(3)
  // Either may manage the repair; what counts is that no page is lost.
  expect(['pdfium', 'mutool']).toContain(last.rendererUsed)
})

test('draws even a protected file with the office suite when there is nothing else', async () => {
  // The suite's start script needs these; the other renderers are out of reach.
  await mkdir(at('bin'))
  for (const tool of ['sh', 'dirname', 'basename', 'readlink', 'sed', 'uname', 'ls', 'grep', 'cat']) {
    await symlink(`/usr/bin/${tool}`, at(`bin/${tool}`))
  }
  // PATH holds only the folder of links, which has no mutool, so the chosen renderer can't start
  // and the import has to move on.
  const importFile = await importWith({ PDF_RENDERER: 'mutool', PATH: at('bin') })
  await makePdf(at('office.pdf'), { pageCount: 2, passwords: { ownerPassword: 'boss' } })
  const { pages, progress, last } = await run(at('office.pdf'), importFile)
  expect(last.rendererUsed).toBe('libreoffice')
  expect(progress.map(({ message }) => message)).toContain('正在生成图片（LibreOffice，2/2）...')
  expect((await lookAt(pages[1].imageUrl, [0.1, 0.1], [0.9, 0.9])).colours).toEqual([RED, WHITE])
})
