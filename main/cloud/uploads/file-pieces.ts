import { open, stat } from 'node:fs/promises'
import type { FileSource } from 'tus-js-client'
import { say } from '../../../bridge/say'
import { SourceLost } from './failures'

/**
 * Gives the transfer client a file piece by piece. Each is read whole before it is sent: a memory stick that is pulled
 * out meanwhile is a failure that can be told, not a request that never ends.
 */
export async function openPieces(path: string): Promise<FileSource> {
  const { size } = await stat(path)
  // Fresh memory for every piece would take longer than reading and sending it.
  let memory = Buffer.alloc(0)
  let lastEnd = 0
  return {
    size,
    async slice(start, end) {
      const length = Math.max(0, Math.min(end, size) - start)
      // Asked for the next piece, the server has all of the last one. One that failed may still be on its way.
      if (start !== lastEnd || memory.length < length) memory = Buffer.allocUnsafeSlow(length)
      lastEnd = start + length
      const piece = memory.subarray(0, length)
      const bytesRead = await readPiece(path, piece, start)
      if (bytesRead < length) throw new SourceLost(say('upload-source-changed'))
      // The client reads the length from here.
      return { value: Object.assign(piece, { size: length }), done: end >= size }
    },
    close() {},
  }
}

async function readPiece(path: string, piece: Uint8Array, start: number): Promise<number> {
  try {
    const file = await open(path)
    try {
      return (await file.read(piece, 0, piece.length, start)).bytesRead
    } finally {
      await file.close()
    }
  } catch (cause) {
    throw new SourceLost(say('upload-source-unreadable'), { cause })
  }
}
