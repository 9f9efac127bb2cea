import { once } from 'node:events'
import { appendFile, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipFile } from 'yazl'
import type { DocumentImportProgress } from '../../bridge/records'
import { setDataFolders } from '../own-folders'
import { cutForeignLinks } from './deck-links'
import { lookAt, makeDeck } from './import/documents.fixture'
import { warmupPPTConversion } from './office-warmup'
import { importPPT } from './slide-deck-import'

const OLE_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex')

let folder: string
const at = (name: string) => path.join(folder, name)
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'decks-'))
  setDataFolders({ userData: folder })
})
afterAll(() => rm(folder, { recursive: true, force: true }))

test('a deck asked for during the warm-up becomes one sharp image for each slide', async () => {
  const deck = at(`主日 50%25 #1 "quoted" it's.pptx`)
  await makeDeck(deck, 4)
  const progress: Omit<DocumentImportProgress, 'filePath'>[] = []
  const [pages] = await Promise.all([
    importPPT(deck, (record) => progress.push(record)),
    warmupPPTConversion(),
  ])

  expect(pages.map(({ index }) => index)).toEqual([0, 1, 2, 3])
  for (const { imageUrl } of pages) {
    const look = await lookAt(imageUrl, [0.01, 0.5], [0.98, 0.98])
    expect(look).toEqual({ width: 1920, height: 1080, colours: ['192,0,0/255', '255,255,255/255'] })
  }
  expect(await readdir(path.dirname(pages[0].imageUrl))).toHaveLength(4)
  expect(progress.map(({ message }) => message.replace(/\d+ms/, 'ms'))).toEqual([
    '准备转换...',
    '正在将 PPT 转为 PDF（LibreOffice）...',
    'PPT→PDF 完成（ms）',
    '正在解析 PDF 页数...',
    '已识别 4 页',
    '正在将 PDF 转为图片...',
    '正在生成图片（PDFium，1/4）...',
    '正在生成图片（PDFium，2/4）...',
    '正在生成图片（PDFium，3/4）...',
    '正在生成图片（PDFium，4/4）...',
    '正在将 PDF 转为图片（pdfium）...',
    '图片生成完成（ms）',
    '正在整理输出图片...',
    '已生成 4/4 张图片',
    '导入完成（ms）',
  ])
})

test('a picture that lies on a stranger’s computer isn’t asked for', async () => {
  const calls: unknown[] = []
  const stranger = createServer((request, response) => {
    calls.push(request.url)
    response.end()
  }).listen(0, '127.0.0.1')
  await once(stranger, 'listening')
  const address = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}/who.png`
  await writeDeckWithPictures(at('linked.odp'), address, 'file://stranger/share/who.png')
  expect(await importPPT(at('linked.odp'))).toHaveLength(1)
  stranger.close()
  expect(calls).toEqual([])
})

test.each([
  ['.odp', String.raw`\\stranger\share\x.png`, true],
  ['.odp', 'file:&#x2F;/stranger/share/x.png', true],
  ['.odp', 'smb://stranger/share/x.png', true],
  ['.odp', '../../../net/stranger/x.png', true],
  ['.odp', '&computer;/stranger/x.png', true],
  ['.odp', '../pictures/of a stranger.png', false],
  ['.odp', 'file:///home/ann/stranger.png', false],
  ['.odp', String.raw`\\office\decks\stranger.png`, false],
  ['.ppt', String.raw`\\stranger\share\x.png`, true],
  ['.ppt', 'file:///C:/stranger.png', false],
  ['.ppt', '//我要歌颂祢//\r//哈利路亚//', false],
])('in an %s file, a link to %s is cut: %s', async (ending, address, isCut) => {
  const deck = at(`linking${ending}`)
  // Where one chunk ends and the next begins, too.
  const ole = [OLE_FILE, Buffer.alloc(4 * 1024 * 1024 - 15), Buffer.from(`${address}\0`, 'utf16le')]
  if (ending === '.ppt') await writeFile(deck, Buffer.concat(ole))
  else await writeDeckWithPictures(deck, address)
  const copy = await cutForeignLinks({ deck, folder, knownHosts: new Set(['office']) })
  expect(copy !== deck).toBe(isCut)
  if (!isCut) return
  const text = (await readFile(copy, 'latin1')).replaceAll('\0', '')
  expect(text).not.toMatch(/[\\/;]stranger/)
})

test.each([
  ['a drawing', (drawing: string) => Buffer.from(drawing)],
  ['one of two bytes a character', (drawing: string) => Buffer.from(`\ufeff${drawing}`, 'utf16le')],
  ['one the other way round', (drawing: string) => Buffer.from(drawing, 'utf16le').swap16()],
])('links in %s are cut, whatever its name', async (_kind, write) => {
  const archive = new ZipFile()
  archive.addBuffer(write('<svg><image href="file://stranger/share/x.png"/></svg>'), 'media/lake.png')
  archive.addBuffer(Buffer.from('\x89PNG href="//stranger/a picture"', 'latin1'), 'media/hill.png')
  archive.end()
  await writeFile(at('drawn.pptx'), archive.outputStream)
  const copy = await readFile(
    await cutForeignLinks({ deck: at('drawn.pptx'), folder, knownHosts: new Set() }),
    'latin1',
  )
  expect(copy.replaceAll('\0', '')).toContain('<svg><image href=""/></svg>')
  expect(copy).toContain('PNG href="//stranger/a picture"')
})

/** The smallest deck that the office suite opens: a slide with pictures that aren't in the file. */
async function writeDeckWithPictures(file: string, ...addresses: string[]): Promise<void> {
  const frames = addresses.map(
    (address) =>
      `<draw:frame svg:width="9cm" svg:height="9cm"><draw:image xlink:href="${address}"/></draw:frame>`,
  )
  const type = 'application/vnd.oasis.opendocument.presentation'
  const names = ['office', 'manifest'].map(
    (name) => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`,
  )
  const archive = new ZipFile()
  archive.addBuffer(Buffer.from(type), 'mimetype', { compress: false })
  archive.addBuffer(
    Buffer.from(`<office:document-content ${names[0]} office:version="1.2"
      xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"
      xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
      xmlns:xlink="http://www.w3.org/1999/xlink"><office:body><office:presentation><draw:page>
        ${frames.join('')}
      </draw:page></office:presentation></office:body></office:document-content>`),
    'content.xml',
  )
  archive.addBuffer(
    Buffer.from(`<manifest:manifest ${names[1]}>
      <manifest:file-entry manifest:full-path="/" manifest:media-type="${type}"/>
      <manifest:file-entry manifest:full-path="content.xml" manifest:media-type="text/xml"/>
    </manifest:manifest>`),
    'META-INF/manifest.xml',
  )
  archive.end()
  await writeFile(file, archive.outputStream)
}

test('a deck that was sent with something behind its end opens like in the office suite', async () => {
  await makeDeck(at('sent.pptx'), 2)
  await appendFile(at('sent.pptx'), '\r\n--=_boundary--\r\n')
  expect(await importPPT(at('sent.pptx'))).toHaveLength(2)
})

test('a name as long as the system allows is no obstacle', async () => {
  const deck = at(`${'奇'.repeat(83)}.pptx`)
  await makeDeck(deck, 1)
  expect(await importPPT(deck)).toHaveLength(1)
})

test.each([
  [
    '.pptx',
    () => Buffer.concat([OLE_FILE, Buffer.alloc(5_000_000), Buffer.from('EncryptedPackage', 'utf16le')]),
  ],
  [
    '.ppt',
    () =>
      Buffer.concat([OLE_FILE, Buffer.alloc(4 * 1024 * 1024 - 12), Buffer.from('14000000dfc4d1f3', 'hex')]),
  ],
  [
    '.odp',
    async () => {
      const archive = new ZipFile()
      archive.addBuffer(Buffer.from('<manifest:encryption-data/>'), 'META-INF/manifest.xml')
      archive.end()
      return buffer(archive.outputStream)
    },
  ],
])('a %s with a password says that it has one', async (ending, make) => {
  await writeFile(at(`locked${ending}`), await make())
  await expect(importPPT(at(`locked${ending}`))).rejects.toThrow('此文件需要密码才能打开')
})

test('what cannot become slides fails and says why', async () => {
  await expect(importPPT(at('gone.pptx'))).rejects.toThrow(`文件不存在: ${at('gone.pptx')}`)
  await writeFile(at('empty.pptx'), '')
  await expect(importPPT(at('empty.pptx'))).rejects.toThrow('文件是空的')
  await writeFile(at('broken.pptx'), 'PK\u0003\u0004 no deck at all')
  await expect(importPPT(at('broken.pptx'))).rejects.toThrow('此文件已损坏，或不是演示文稿')
})
