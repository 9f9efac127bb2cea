import { open, stat } from 'node:fs/promises'
import type { FileSource } from 'tus-js-client'

/**
 * Gives the transfer client a file piece by piece. Each is read whole before it is sent: a memory stick that is pulled
 * out meanwhile is a failure that can be told, not a request that never ends.
 */
export async function openPieces(path: string): Promise<FileSource> {
  const { size } = await stat(path)
  return {
    size,
    async slice(start, end) {
      const piece = Buffer.allocUnsafe(Math.max(0, Math.min(end, size) - start))
      const file = await open(path)
      try {
        const { bytesRead } = await file.read(piece, 0, piece.length, start)
        if (bytesRead < piece.length) throw new Error('本地上传源文件已被更改')
      } finally {
        await file.close()
      }
      // The client reads the length from here.
      return { value: Object.assign(piece, { size: piece.length }), done: end >= size }
    },
    close() {},
  }
}
