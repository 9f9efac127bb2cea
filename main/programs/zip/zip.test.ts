/*
 * Runs the zip code on real files in one test folder: checksums joined from two parts, a copy made
 * in pieces, an archive written and listed again, and a failing extraction. The expected values
 * come from elsewhere, from Node's own crc32 and from yauzl, not from the code under test.
 */
import { open, readFile, stat, writeFile } from 'node:fs/promises'
import { crc32 } from 'node:zlib'
import { expect, test } from 'vitest'
import { openPromise } from 'yauzl'
import { setUpTestFolder } from '../programme.fixture'
import { copyBytes } from './copy-bytes'
import { combineCrc32 } from './crc32'
import { extractZip } from './extract-zip'
import { ZipWriter } from './zip-writer'

const { at } = setUpTestFolder()

test.each([
  [0, 0],
  [0, 5],
  [7, 0],
  [1, 1],
  [1000, 70_001],
])('the checksum of %i and %i bytes in a row', (first, second) => {
  const bytes = Buffer.from(Array.from({ length: first + second }, (_, index) => (index * 31) % 251))
  const parts = [bytes.subarray(0, first), bytes.subarray(first)]
  expect(combineCrc32(crc32(parts[0]), crc32(parts[1]), second)).toBe(crc32(bytes))
})

test('a large file is copied by several threads, each byte to its place', async () => {
  const bytes = Buffer.alloc(34_000_001)
  // Marks lie 4099 bytes apart, and 4099 % 256 is 3, so they run 0, 3, 6 and so on. A piece that
  // lands in the wrong place therefore changes the comparison below.
  for (let position = 0; position < bytes.length; position += 4099) bytes.writeUInt8(position % 256, position)
  await writeFile(at('large'), bytes)
  const [from, to] = [await open(at('large')), await open(at('copy'), 'w')]
  const span = { from: from.fd, fromPosition: 1, to: to.fd, toPosition: 3, length: bytes.length - 1 }
  const checksum = await copyBytes(span)
  // Starting at byte 1, this span ends 10 bytes past the end of the file. It goes to the same
  // target at the same offset, so whatever it still writes repeats the first copy.
  await expect(copyBytes({ ...span, length: bytes.length + 9 })).rejects.toThrow('文件在读取时变短了')
  expect(console.warn).not.toHaveBeenCalled() // as it is when no thread can start
  await Promise.all([from.close(), to.close()])
  expect(checksum).toBe(crc32(bytes.subarray(1)))
  expect((await readFile(at('copy'))).subarray(3).equals(bytes.subarray(1))).toBe(true)
})

test('archives beyond 4 GB can be read', async () => {
  const huge = 5 * 1024 ** 3
  const file = await open(at('huge.zip'), 'w')
  const archive = new ZipWriter(file)
  await archive.addEntry('视频.mp4', huge, async () => 0) // a hole in the file takes no room
  await archive.addData('后面.txt', Buffer.from('still found'))
  await archive.finish()
  await file.close()
  expect((await stat(at('huge.zip'))).size).toBeGreaterThan(huge)

  // Without autoClose: false, yauzl would close the archive after the last entry, before the
  // stream below is opened.
  const read = await openPromise(at('huge.zip'), { lazyEntries: true, autoClose: false })
  const entries = []
  for await (const entry of read.eachEntry()) entries.push(entry)
  expect(entries.map(({ fileName, uncompressedSize }) => [fileName, uncompressedSize])).toEqual([
    ['视频.mp4', huge],
    ['后面.txt', 11],
  ])
  // This entry begins beyond 5 × 1024³ bytes, more than a 32-bit offset can hold (4,294,967,295),
  // so finding it proves that the larger offsets work.
  const content = await (await read.openReadStreamPromise(entries[1])).toArray()
  expect(Buffer.concat(content).toString()).toBe('still found')
  read.close()
})

test('what the system says of a disk isn’t taken for damage of the file', async () => {
  // Opens like a file, and fails as soon as it is read.
  await expect(extractZip(at(''), at('unpacked'))).rejects.toMatchObject({ code: 'EISDIR' })
})
