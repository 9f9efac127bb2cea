import { open } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { StorageRefusal } from './refusal'

/** Enough at a time that the disk isn't asked for every packet. */
const BATCH_BYTES = 1024 * 1024

/**
 * Appends what a request sends to a file. What has come before a broken connection stays in the file. Bytes beyond
 * `room` are refused; the ones within it stay too. After a failure the request can still be answered.
 */
export async function receiveBytes(request: IncomingMessage, path: string, room: number): Promise<void> {
  if (Number(request.headers['content-length'] ?? 0) > room) throw tooLarge()
  const file = await open(path, 'a')
  let left = room
  let batch: Buffer[] = []
  let size = 0
  let writing: Promise<void> = Promise.resolve()

  const write = async (chunks: Buffer[], expected: number) => {
    const { bytesWritten } = await file.writev(chunks)
    if (bytesWritten < expected) throw Object.assign(new Error('The disk is full'), { code: 'ENOSPC' })
  }
  /** The next batch comes in while this one is written. */
  const flush = async () => {
    await writing
    if (size > 0) writing = write(batch, size)
    // It is looked at with the next batch.
    writing.catch(() => {})
    batch = []
    size = 0
  }
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
      if (chunk.length > left) throw tooLarge()
      left -= chunk.length
      size += chunk.length
      batch.push(chunk)
      if (size >= BATCH_BYTES) await flush()
    }
  } finally {
    try {
      await flush()
      await writing
    } finally {
      await file.close()
    }
  }
}

const tooLarge = () =>
  new StorageRefusal(413, 'Payload too large', 'The object exceeded the maximum allowed size')
