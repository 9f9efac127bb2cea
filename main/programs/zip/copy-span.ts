import { crc32 } from 'node:zlib'
import { KnownFailure, say } from '../../../bridge/say'

/** As `cp` does it: calls cost little then, and the system finds memory for each write at once. */
export const BUFFER_SIZE = 128 * 1024

/** A run of bytes to be copied from one open file into another. */
export interface Span {
  /** file descriptors */
  readonly from: number
  readonly to: number
  readonly fromPosition: number
  readonly toPosition: number
  readonly length: number
}

type Transfer = (
  file: number,
  buffer: Uint8Array,
  offset: number,
  length: number,
  position: number,
) => number | Promise<number>

/** Answers the checksum of the bytes copied. Threads pass Node's blocking calls, the main process passes others. */
export async function copySpan(
  span: Span,
  buffer: Uint8Array,
  read: Transfer,
  write: Transfer,
): Promise<number> {
  let checksum = 0
  for (let done = 0; done < span.length; ) {
    // From one multiple of the size to the next, since the system is slow to write parts of its memory pages.
    const room = BUFFER_SIZE - ((span.toPosition + done) % BUFFER_SIZE)
    const wanted = Math.min(buffer.length, room, span.length - done)
    const received = await read(span.from, buffer, 0, wanted, span.fromPosition + done)
    if (received === 0) throw new KnownFailure(say('file-shrank'))
    checksum = crc32(buffer.subarray(0, received), checksum)
    for (let written = 0; written < received; ) {
      written += await write(span.to, buffer, written, received - written, span.toPosition + done + written)
    }
    done += received
  }
  return checksum
}
