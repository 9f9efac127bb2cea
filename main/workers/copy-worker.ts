// A thread that copies media into and out of programme files, so that slides can be shown while a large file is saved.
import { readSync, writeSync } from 'node:fs'
import { parentPort } from 'node:worker_threads'
import type { CopyAnswer } from '../programs/zip/copy-bytes'
import { BUFFER_SIZE, copySpan, type Span } from '../programs/zip/copy-span'

const buffer = Buffer.allocUnsafeSlow(BUFFER_SIZE)

parentPort?.on('message', async (span: Span) => {
  let answer: CopyAnswer
  try {
    answer = { checksum: await copySpan(span, buffer, readSync, writeSync) }
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException
    answer = { error: message, code }
  }
  parentPort?.postMessage(answer)
})
