/*
 * Checks that opening a programme file copes with archives that are malformed, cut off, oversized
 * or untruthful, and that sound ones open with their media in place. Most tests write an archive
 * to disk through packageOf, yazl or savePackage, often change some of its bytes, and hand the
 * path to loadPackage. They then look at the programme returned, at the error thrown, or at the
 * progress records, where a notice with stage 'error' doesn't stop the opening. The tests share
 * one test folder, so each archive gets a file name of its own.
 */
import { execFileSync } from 'node:child_process'
import { access, mkdir, open, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import { ZipFile } from 'yazl'
import type { FileProgress } from '../../bridge/records'
import { read } from '../reader/readers'
import { makeLargePicture } from '../resources/large-picture.fixture'
import { loadPackage } from './package-reader'
import { savePackage } from './package-writer'
import { announcement, pictureStyle, plainStyle, programmeOf, setUpTestFolder } from './programme.fixture'
import { locateEntry } from './zip/extract-zip'
import { ZipWriter } from './zip/zip-writer'

// Vitest lifts this call above the imports, so the modules under test already get this app when
// they load.
vi.mock('../../shell', () => ({ app: { isPackaged: true, getVersion: () => '1.2.3' } }))

const { at, media } = setUpTestFolder()

/** As a careless or hostile program would write it: no name is checked. */
async function packageOf(name: string, entries: Readonly<Record<string, string>>): Promise<string> {
  // With recursive set, a folder that is already there is no error, so each test may call this.
  // Opening with 'w' empties an existing file, which lets a loop reuse one name.
  await mkdir(at('packages'), { recursive: true })
  const file = await open(at('packages', name), 'w')
  const archive = new ZipWriter(file)
  // The entries go one after another into the same file handle, so each is awaited before the
  // next. finish must come before close, as it still writes to the file.
  for (const [entry, content] of Object.entries(entries)) await archive.addData(entry, Buffer.from(content))
  await archive.finish()
  await file.close()
  return at('packages', name)
}

const manifestOf = (...args: Parameters<typeof programmeOf>) => JSON.stringify(programmeOf(...args))

// Each row holds a file name, the entries and a part of the expected message. The later rows are
// small on disk but costly to parse: 'deep.qz' nests a million arrays, 'numbers.qz' has 3,000,001
// numbers and 'wide.qz' as many empty arrays.
test.each([
  ['outside.qz', { '../../outside.txt': 'x' }, '无法读取ZIP条目'],
  ['absolute.qz', { '/outside.txt': 'x' }, '无法读取ZIP条目'],
  ['drive.qz', { 'C:/outside.txt': 'x' }, '无法读取ZIP条目'],
  ['none.qz', { 'meta.json': '{}' }, '无效的 .qz 文件：缺少 manifest.json'],
  ['list.qz', { 'manifest.json': '{"program":{}}' }, '文件中没有流程单'],
  ['null.qz', { 'manifest.json': 'null' }, '文件中没有流程单'],
  ['nothing.qz', { 'manifest.json': '{"program":[null]}' }, '第 1 项无法识别'],
  ['cut.qz', { 'manifest.json': '{"program":[' }, '流程单内容已损坏'],
  ['deep.qz', { 'manifest.json': '['.repeat(1e6) + ']'.repeat(1e6) }, '流程单内容嵌套过深'],
  ['numbers.qz', { 'manifest.json': `[${'1,'.repeat(3_000_000)}1]` }, '流程单内容过大'],
  ['wide.qz', { 'manifest.json': `[${'[],'.repeat(3_000_000)}[]]` }, '流程单内容过大'],
])('%s is refused', async (name, entries, message) => {
  await expect(loadPackage(await packageOf(name, entries))).rejects.toThrow(message)
  // An entry is unpacked into a folder with a generated id inside qz-packages, so
  // '../../outside.txt' would land directly in user-data. The next line covers a climb of a single
  // level.
  await expect(access(at('user-data', 'outside.txt'))).rejects.toThrow()
  await expect(access(at('user-data', 'qz-packages', 'outside.txt'))).rejects.toThrow()
})

test('a picture inside a text that no screen could draw is refused, however it is written', async () => {
  const picture = makeLargePicture(20_000, 20_000)
  // A data URL may also spell out its bytes without base64. padStart keeps two digits for small
  // values: byte 10 becomes %0a, not %a.
  const escaped = [...picture].map((byte) => `%${byte.toString(16).padStart(2, '0')}`).join('')
  for (const address of [`;base64,${picture.toString('base64')}`, `,${escaped}`]) {
    const manuscript = `光\n![](data:image/png${address})`
    await writeFile(at('picture.md'), manuscript)
    await expect(read('readManuscript', at('picture.md'))).rejects.toThrow('里面有一张图片的像素过多')
    // The manuscript that was just refused as a text file now arrives inside a manifest, which
    // takes another way in and has to meet the same limit.
    const sermon = { id: 's', type: 'sermon', title: '光', manuscript, projectionSlides: [] }
    // Some write slashes so.
    const text = JSON.stringify({ program: [sermon] }).replaceAll('/', String.raw`\/`)
    // JSON reads \/ as a plain slash, so the parsed manuscript is the same, but a search of the
    // raw text for 'image/png' would find nothing.
    const path = await packageOf('pictured.qz', { 'manifest.json': text })
    await expect(loadPackage(path)).rejects.toThrow('里面有一张图片的像素过多')
  }
})

test('a package that was cut off says so', async () => {
  const path = await packageOf('whole.qz', { 'manifest.json': manifestOf() })
  const bytes = await readFile(path)
  // The lengths stand for an empty file, one that ends within its first header, and one that lacks
  // its last 30 bytes: the 22 bytes of the end record and the last 8 of the directory before it.
  for (const length of [0, 10, bytes.length - 30]) {
    await writeFile(path, bytes.subarray(0, length))
    await expect(loadPackage(path)).rejects.toThrow('文件不完整或已损坏')
  }
})

// A zip is read from its end, so the end record has to be found although it isn't last. The error
// page is 8 × 20,000 = 160,000 bytes, more than the 65,535 a zip comment may have, and it repeats
// the letters PK with which zip signatures begin.
test.each([
  ['a line break', (file: Buffer) => Buffer.concat([file, Buffer.from('\r\n')])],
  ['a server’s error page', (file: Buffer) => Buffer.concat([file, Buffer.from('<html>PK'.repeat(20_000))])],
  [
    'a comment and blanks',
    (file: Buffer) => {
      // The last two bytes of the end record give the length of the comment. With 3 written there,
      // 'abc' is the comment and the four blanks lie behind the archive.
      file.writeUInt16LE(3, file.length - 2)
      return Buffer.concat([file, Buffer.from('abc    ')])
    },
  ],
])('a package with %s behind its end opens', async (_name, append) => {
  const path = await packageOf('longer.qz', { 'manifest.json': manifestOf([announcement('a')]) })
  await writeFile(path, append(await readFile(path)))
  expect((await loadPackage(path)).program).toMatchObject([{ id: 'a' }])
})

test('a package that was cut off behind another archive isn’t taken for that one', async () => {
  const inner = await readFile(await packageOf('inner.qz', { 'manifest.json': manifestOf() }))
  const path = await packageOf('outer.qz', {
    'deck.pptx': inner.toString('latin1'),
    'manifest.json': manifestOf(),
  })
  const bytes = await readFile(path)
  // The first end signature is that of the inner archive, stored uncompressed as the first entry.
  // The cut keeps that whole record and a little more but loses the outer directory, so a search
  // from the end meets a plausible record that belongs to another archive.
  await writeFile(path, bytes.subarray(0, bytes.indexOf('PK\x05\x06', 0, 'latin1') + 60))
  await expect(loadPackage(path)).rejects.toThrow('文件不完整或已损坏')
})

test('what is no file is refused at once, and read by nobody', async () => {
  // Reading a named pipe waits until somebody writes to it, so without the check on the kind of
  // file the opening would hang instead of failing.
  execFileSync('mkfifo', [at('pipe.qz')])
  await expect(loadPackage(at('pipe.qz'))).rejects.toThrow('这不是一个文件')
  await expect(loadPackage(at('packages'))).rejects.toThrow('这不是一个文件')
})

// Each row names the field that lies by its offset in the 76 bytes of records built below, and the
// false value. The first record takes 56 bytes, so 56 + 8 is a field of the locator behind it. 2n
// ** 53n is one more than the largest integer a number holds safely.
test.each([
  ['where its directory’s record is', 56 + 8, -5n],
  ['where its directory is', 48, -1n],
  ['where its directory is, by a little', 48, 3n],
  ['how many entries it has', 32, 2n ** 53n],
])('an archive that lies about %s is refused', async (_name, field, value) => {
  const path = await packageOf('liar.qz', { 'manifest.json': manifestOf() })
  const bytes = await readFile(path)
  // The end record has 22 bytes when there is no comment. The additional records belong between
  // the directory and that end.
  const [archive, end] = [bytes.subarray(0, -22), bytes.subarray(-22)]
  // The records that archives beyond 4 GB have.
  const records = Buffer.alloc(76)
  records.writeUInt32LE(0x06064b50, 0)
  records.writeBigUInt64LE(1n, 32)
  // The directory's true offset is copied from the ordinary end record, and the locator gets the
  // true place of the new record, so that the field overwritten afterwards is the one that lies.
  records.writeBigUInt64LE(BigInt(end.readUInt32LE(16)), 48)
  records.writeUInt32LE(0x07064b50, 56)
  records.writeBigUInt64LE(BigInt(archive.length), 64)
  // This must come after the true values, since it replaces one of them. asUintN turns a negative
  // into its unsigned form, -1n into 2 ** 64 - 1, because writeBigUInt64LE throws on negatives.
  records.writeBigUInt64LE(BigInt.asUintN(64, value), field)
  await writeFile(path, Buffer.concat([archive, records, end]))
  await expect(loadPackage(path)).rejects.toThrow(/ZIP/)
})

test('an archive that would fill the disk is refused before anything is written', async () => {
  const path = await packageOf('bomb.qz', { 'manifest.json': manifestOf() })
  const bytes = await readFile(path)
  // The sizes are changed in the central directory alone, and the few bytes of content stay as
  // they were. The refusal has to rest on what the directory announces.
  const directory = bytes.indexOf('PK\x01\x02', 0, 'latin1')
  bytes.writeUInt16LE(8, directory + 10) // deflated
  bytes.writeUInt32LE(0x7fffffff, directory + 24) // to 2 GB
  await writeFile(path, bytes)
  const before = await readdir(at('user-data', 'qz-packages'))
  await expect(loadPackage(path)).rejects.toThrow('解压后的内容异常庞大')
  // loadPackage makes its folder before it reads the archive, so an equal listing also shows that
  // the folder was removed after the failure.
  expect(await readdir(at('user-data', 'qz-packages'))).toEqual(before)
})

test('a manifest cannot point out of its package', async () => {
  const path = 'assets/../../../secret.txt'
  // The first '..' only undoes 'assets', and the other two would climb out of the unpacked folder.
  // The path therefore stays as written and isn't joined to that folder.
  const opened = await loadPackage(
    await packageOf('pointer.qz', { 'manifest.json': manifestOf([announcement('a', path)]) }),
  )
  expect(opened.program[0].style?.background?.path).toBe(path)
})

test('a damaged picture is named, and the programme opens all the same', async () => {
  const file = at('damaged.qz')
  await savePackage(programmeOf([announcement('a', await media('lake.jpg'))]), file)
  const bytes = await readFile(file)
  // Media are stored uncompressed, so their text can be found in the archive. One changed byte is
  // enough for the content to no longer match the entry's checksum.
  bytes[bytes.indexOf('content of lake.jpg')] = 0
  await writeFile(file, bytes)
  const progress: FileProgress[] = []
  const { program } = await loadPackage(file, (record) => progress.push(record))
  expect(program).toHaveLength(1)
  expect(progress.filter(({ stage }) => stage === 'error').map(({ message }) => message)).toEqual([
    '文件已部分损坏，请检查以下内容：lake.jpg',
  ])
  expect(progress.at(-1)?.stage).toBe('done')
})

test('a picture that claims more pixels than any panorama is named and not shown, and the others stay', async () => {
  // Width and height go in as four bytes each, highest first: 000055f0 is 22,000. The header makes
  // 29 bytes, and with 200 zeros a picture has 229, the length expected below.
  const header = (size: string) => `89504e470d0a1a0a0000000d49484452${size}0100000000`
  const claim = (size: string) => Buffer.concat([Buffer.from(header(size), 'hex'), Buffer.alloc(200)])
  const archive = new ZipFile()
  const folder = 'assets/backgrounds/images'
  archive.addBuffer(claim('000055f0000055f0'), `${folder}/trap.png`) // 22,000 × 22,000
  archive.addBuffer(claim('0000753000001f40'), `${folder}/panorama.png`) // 30,000 × 8,000
  // A film whose beginning could be that of a picture of 65,535 × 65,535.
  const film = Buffer.concat([Buffer.from('000002000000000000000000ffffffff1820', 'hex'), Buffer.alloc(211)])
  archive.addBuffer(film, `${folder}/film.png`)
  const items = ['trap', 'panorama', 'film'].map((name) => announcement(name, `${folder}/${name}.png`))
  archive.addBuffer(Buffer.from(manifestOf(items)), 'manifest.json')
  archive.end()
  await writeFile(at('trap.qz'), await buffer(archive.outputStream))

  const heard: string[] = []
  const { program } = await loadPackage(at('trap.qz'), ({ stage, message }) => {
    if (stage === 'error') heard.push(message)
  })
  const sizes = program.map(async ({ style }) => (await readFile(style?.background?.path ?? '')).length)
  // The trap now leads to an empty file, while the panorama and the film keep their 229 bytes.
  expect(await Promise.all(sizes)).toEqual([0, 229, 229])
  const notice = '以下图片像素过多，无法显示，请缩小后重新添加：trap.png'
  expect(heard).toEqual([notice])

  // Saved, it is still in the file: there may be no other copy.
  await savePackage(programmeOf(program), at('trap again.qz'))
  await loadPackage(at('trap again.qz'), ({ stage, message }) => {
    if (stage === 'error') heard.push(message)
  })
  // The same notice a second time proves that the save wrote the huge picture itself and not the
  // empty file the programme points to.
  expect(heard).toEqual([notice, notice])
})

test('a package repacked by a zip tool opens, folders and compression included', async () => {
  // yazl deflates its entries by default, unlike the app's own writer. The folder entry has no
  // content to unpack, and the manifest comes last instead of first.
  const archive = new ZipFile()
  archive.addEmptyDirectory('assets/backgrounds/images')
  archive.addBuffer(Buffer.from('a lake '.repeat(999)), 'assets/backgrounds/images/lake.jpg')
  // An older file: no outputs, no metadata.
  const programme = {
    program: [announcement('a', 'assets/backgrounds/images/lake.jpg')],
    defaultStyle: plainStyle,
  }
  archive.addBuffer(Buffer.from(JSON.stringify(programme)), 'manifest.json')
  archive.end()
  await writeFile(at('repacked.qz'), await buffer(archive.outputStream))

  const opened = await loadPackage(at('repacked.qz'))
  expect(opened.profiles).toEqual([])
  expect(await readFile(opened.program[0].style?.background?.path ?? '', 'utf8')).toBe('a lake '.repeat(999))
})

// A path is handled by its kind and by its place. A background under 'user:' stays as it is, while
// the same path on a picture page becomes absolute. Cloud paths stay in both. A page's thumbnail
// is replaced by its picture, so 'other' vanishes.
test('paths that are not of the package', async () => {
  const photo = (imageUrl: string) => ({
    index: 0,
    imageUrl,
    thumbnailUrl: 'other',
    storageMode: 'managed' as const,
  })
  const manifest = manifestOf(
    [
      announcement('built-in', 'image/lake.jpg'),
      announcement('own', 'user:image/own.jpg'),
      {
        type: 'image',
        id: 'i',
        title: '',
        currentPage: 0,
        pages: [photo('user:image/own.jpg'), photo('cloud:b/c.jpg')],
      },
    ],
    {
      profiles: [
        {
          id: 'p',
          name: '',
          canvasWidth: 1,
          canvasHeight: 1,
          styleOverrides: { slideOverrides: { gone: pictureStyle('x') } },
        },
      ],
    },
  )
  const { program, profiles } = await loadPackage(await packageOf('paths.qz', { 'manifest.json': manifest }))
  expect(program[0].style?.background?.path).toBe(at('resources', 'image', 'lake.jpg'))
  expect(program[1].style?.background?.path).toBe('user:image/own.jpg')
  const own = join(at('user-data'), 'user-resources', 'image', 'own.jpg')
  expect(program[2]).toMatchObject({
    pages: [
      { imageUrl: own, thumbnailUrl: own },
      { imageUrl: 'cloud:b/c.jpg', thumbnailUrl: 'cloud:b/c.jpg' },
    ],
  })
  // No item has the id 'gone', so its override is dropped. As it was the last one, the
  // slideOverrides key goes with it.
  expect(profiles[0].styleOverrides).toEqual({})
})

test('media that aren’t on this computer are named when the programme is opened', async () => {
  const film = (id: string, filePath: string) => ({ type: 'video', id, title: id, filePath })
  const items = [film('here', at('film.mp4')), film('gone', '/elsewhere/testimony.mp4')]
  // An empty film will do, since being there is what counts.
  await writeFile(at('film.mp4'), '')
  const manifest = manifestOf([
    ...(items as never[]),
    announcement('cloud', 'cloud:b/c.jpg'),
    announcement('picture', '/elsewhere/lake.jpg'),
  ])
  const said: (string | undefined)[] = []
  await loadPackage(await packageOf('missing.qz', { 'manifest.json': manifest }), ({ message }) =>
    said.push(message),
  )
  // loadPackage doesn't wait for the search for missing media, so this notice may come after the
  // programme has been returned.
  await vi.waitFor(() => expect(said.at(-1)).toContain('找不到'))
  // The colon directly before the first name shows that neither the film that is there nor the
  // cloud picture was listed.
  expect(said.at(-1)).toMatch(/：testimony.mp4、lake.jpg$/)
})

test('names from other systems that Windows refuses get a name there', () => {
  // The platform is passed in, so the Windows rule can be tested on any system. Elsewhere the
  // question mark is allowed and stays.
  expect(locateEntry('/x', 'assets/images/why?.jpg', 'win32')).toBe(join('/x', 'assets/images/why_.jpg'))
  expect(locateEntry('/x', 'assets/images/why?.jpg', 'linux')).toBe(join('/x', 'assets/images/why?.jpg'))
})
