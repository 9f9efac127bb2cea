import { createWriteStream } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { StorageRefusal } from './refusal'

/**
 * Appends what a request sends to a file. What has come before a broken connection stays in the file. Bytes beyond
 * `room` are refused; the ones within it stay too.
 */
export async function receiveBytes(request: IncomingMessage, file: string, room: number): Promise<void> {
  if (Number(request.headers['content-length'] ?? 0) > room) throw tooLarge()
  let left = room
  await pipeline(
    request,
    async function* (chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        if (chunk.length > left) throw tooLarge()
        left -= chunk.length
        yield chunk
      }
    },
    createWriteStream(file, { flags: 'a', highWaterMark: 1024 * 1024 }),
  )
}

const tooLarge = () =>
  new StorageRefusal(413, 'Payload too large', 'The object exceeded the maximum allowed size')
