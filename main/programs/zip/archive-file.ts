import { read } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { fromRandomAccessReaderPromise, RandomAccessReader, type ZipFile } from 'yauzl'

const PIECE = 256 * 1024

/** The file stays open until its owner closes it. */
export async function openArchive(file: FileHandle): Promise<ZipFile> {
  const { size } = await file.stat()
  return fromRandomAccessReaderPromise(new ArchiveFile(file, size), size, { autoClose: false })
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
