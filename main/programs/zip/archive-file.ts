import { read } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { fromRandomAccessReaderPromise, RandomAccessReader, type ZipFile } from 'yauzl'

const PIECE = 256 * 1024

/** The file stays open until its owner closes it. */
export async function openArchive(file: FileHandle): Promise<ZipFile> {
  const { size } = await file.stat()
  const end = await findEnd(file, size)
  return fromRandomAccessReaderPromise(new ArchiveFile(file, end), end, { autoClose: false })
}

/** Mail programs, copying tools and some servers leave something behind an archive, from a line break to a web page. */
const LONGEST_REST = 1024 * 1024
/** The last record of an archive, and what stands right before it in a large one. */
const [END_SIGN, END_LENGTH] = [Buffer.from('PK\x05\x06', 'latin1'), 22]
const [LARGE_SIGN, LARGE_LENGTH, LARGE_DIRECTORY_LENGTH] = [0x07064b50, 20, 56]

/**
 * Where the archive itself ends. An archive that was cut off has an end only inside, of another archive packed in it:
 * that one's directory isn't where the record says.
 */
async function findEnd(file: FileHandle, size: number): Promise<number> {
  const tail = Buffer.alloc(Math.min(size, LONGEST_REST))
  const start = size - tail.length
  await file.read(tail, 0, tail.length, start)
  for (let at = tail.lastIndexOf(END_SIGN); at >= 0; at = at > 0 ? tail.lastIndexOf(END_SIGN, at - 1) : -1) {
    if (at + END_LENGTH > tail.length) continue
    const end = start + at + END_LENGTH + tail.readUInt16LE(at + 20)
    if (end === size) return size
    if (end < size && isOwnEnd(tail, at, start + at)) return end
  }
  return size
}

function isOwnEnd(tail: Buffer, at: number, position: number): boolean {
  const before = at - LARGE_LENGTH
  if (before >= 0 && tail.readUInt32LE(before) === LARGE_SIGN) {
    return Number(tail.readBigUInt64LE(before + 8)) + LARGE_DIRECTORY_LENGTH + LARGE_LENGTH === position
  }
  return tail.readUInt32LE(at + 12) + tail.readUInt32LE(at + 16) === position
}

/**
 * An open archive for the library that reads it. Archives can lie about where their parts are; for a place that no file
 * has, the library's own reader would fail where nobody can catch it, and whoever waits would wait for ever.
 */
class ArchiveFile extends RandomAccessReader {
  constructor(
    private readonly file: FileHandle,
    private readonly size: number,
  ) {
    super()
  }

  override read(...[buffer, offset, length, position, done]: Parameters<RandomAccessReader['read']>): void {
    if (position + length <= this.size) read(this.file.fd, buffer, offset, length, position, done)
    else setImmediate(done, new Error(`no such place in the archive: ${position}`))
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return Readable.from(this.readPieces(start, end), { objectMode: false })
  }

  private async *readPieces(start: number, end: number): AsyncGenerator<Buffer> {
    for (let position = start; position < end; ) {
      const piece = Buffer.allocUnsafe(Math.min(PIECE, end - position))
      const { bytesRead } = await this.file.read(piece, 0, piece.length, position)
      if (bytesRead === 0) return
      position += bytesRead
      yield piece.subarray(0, bytesRead)
    }
  }
}
