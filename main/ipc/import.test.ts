/*
 * Runs the import handlers against real files in a temporary folder, with plain objects in place
 * of pages. Each such page records what is sent to it, so the tests can compare the stream of
 * progress records with the outcome of the request. They cover two imports at once, missing files
 * and a converter that runs out of time.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ImportProgress } from '../../bridge/records'
import type { WebContents } from '../../shell'
import { setDataFolders } from '../own-folders'
import { makePdf } from '../programs/import/documents.fixture'
import { documentImportHandlers, videoImportHandlers } from './import'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'bridge-'))
  // This has to come before the first import, so that the app's data folder is already the
  // temporary one.
  setDataFolders({ userData: folder })
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * The handlers need only a sender that is alive and can send. What it is sent lands in heard, in
 * order, so the last entry tells how the import ended.
 */
function openPage() {
  const heard: { channel: string; record: ImportProgress }[] = []
  const sender = {
    isDestroyed: () => false,
    send: (channel: string, record: ImportProgress) => heard.push({ channel, record }),
  } as unknown as WebContents
  return { context: { sender }, heard }
}

test('the page that asked hears of its import alone, from its start to its number of pages', async () => {
  const files = [path.join(folder, 'one.pdf'), path.join(folder, 'two.pdf')]
  const pages = [openPage(), openPage()]
  // The files get one and two pages, so a count that reached the wrong page would show.
  await Promise.all(files.map((file, index) => makePdf(file, { pageCount: index + 1 })))
  await Promise.all(files.map((file, index) => documentImportHandlers.importPDF(pages[index].context, file)))

  for (const [index, { heard }] of pages.entries()) {
    // The set folds many progress records into one entry of channel and path. A record about the
    // other file would add a second entry and fail the comparison.
    expect(new Set(heard.map(({ channel, record }) => `${channel} ${record.filePath}`))).toEqual(
      new Set([`pdf-import-progress ${files[index]}`]),
    )
    expect(heard[0].record).toMatchObject({
      filePath: files[index],
      stage: 'start',
      message: '开始导入 PDF...',
    })
    expect(heard.at(-1)?.record).toMatchObject({
      stage: 'done',
      message: `导入完成：${index + 1} 页`,
      pageCount: index + 1,
      rendererUsed: 'pdfium',
      timings: { totalMs: expect.any(Number) },
    })
  }
})

test.each([
  ['slide deck', documentImportHandlers.importPPT, '文件不存在: '],
  ['PDF file', documentImportHandlers.importPDF, 'PDF 文件不存在'],
  ['video', videoImportHandlers.importVideo, '视频文件不存在: '],
])(
  'a %s that is missing: the last record and the failed request say the same',
  async (_what, importFile, message) => {
    const { context, heard } = openPage()
    // An import that succeeds against expectation fails the test in the first callback; the second
    // turns the rejection into a value, so that its message can be compared with the last record.
    const failure = await Promise.resolve(importFile(context, path.join(folder, 'gone'))).then(
      () => expect.unreachable(),
      (error: Error) => error,
    )
    expect(failure.message).toContain(message)
    expect(heard.at(-1)?.record).toMatchObject({ stage: 'error', message: failure.message })
  },
)

test('a tool that fails is told of without its command line', async () => {
  // One millisecond is too short for a conversion, so the timeout is certain to strike.
  vi.stubEnv('PPT_PPT_TO_PDF_TIMEOUT_MS', '1')
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const deck = path.join(folder, 'deck.pptx')
  await writeFile(deck, Buffer.from('d0cf11e0a1b11ae1', 'hex'))
  const { context, heard } = openPage()
  // The pattern is anchored at both ends, so a command line before or after the sentence would not
  // match.
  await expect(documentImportHandlers.importPPT(context, deck)).rejects.toThrow(
    /^LibreOffice 转换超时（[\d.]+ms）。$/,
  )
  expect(heard.at(-1)?.record.message).toMatch(/^LibreOffice 转换超时（[\d.]+ms）。$/)
  // The command is not lost: it goes to the console, where the spy has caught it.
  expect(String(log.mock.lastCall)).toContain('cmd=')
  vi.unstubAllEnvs()
})
