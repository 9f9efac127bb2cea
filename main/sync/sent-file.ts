import { type FileHandle, mkdir, open, rm, statfs } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { KnownFailure, type Said, say } from '../../bridge/say'
import { getUserDataPath } from '../own-folders'
import { openArchive } from '../programs/zip/archive-file'
import { MAX_ENTRIES } from '../programs/zip/extract-zip'

const MAX_UPLOAD_SIZE = 500 * 1024 * 1024
const KEPT_FREE_BYTES = 1024 * 1024 * 1024
/** More than phones ever send. What they have unpacked stays until the next start, and somebody may send all evening. */
const MOST_KEPT_BYTES = 10 * MAX_UPLOAD_SIZE
const CHECKED_EVERY_BYTES = 32 * 1024 * 1024

/** What a phone is told when its file isn't taken. */
export class Refusal extends KnownFailure {
  constructor(
    readonly status: number,
    readonly told: Required<Said>,
  ) {
    super(told)
  }
}

/** What phones are sending now, and what their programmes have unpacked so far. */
let keptBytes = 0

function keep(size: number): void {
  if (keptBytes + size > MOST_KEPT_BYTES) throw new Refusal(507, say('sent-too-much'))
  keptBytes += size
}

function checkSize(size: number): void {
  if (size > MAX_UPLOAD_SIZE) throw new Refusal(413, say('sent-too-large'))
}

/**
 * Writes what a phone sends to the disk, for as long as it is worked on, whatever happens. Refuses what would fill the
 * disk, also once it is unpacked.
 */
export async function withSentFile<Result>(
  request: IncomingMessage,
  fileName: string,
  use: (path: string) => Promise<Result>,
): Promise<Result> {
  const announced = Number(request.headers['content-length'] ?? 0)
  checkSize(announced)
  const { path, file } = await createUploadFile(fileName).catch(refuseWriting)
  const sent = { size: 0 }
  try {
    await checkRoom(announced)
    await writeBody(request, file, sent)
    const unpacked = await measureContent(file)
    await checkRoom(unpacked)
    keep(unpacked)
    return await use(path).catch((error) => {
      // Nothing of it stays.
      keptBytes -= unpacked
      throw error
    })
  } finally {
    await file.close().catch(() => {})
    await rm(path, { force: true })
    keptBytes -= sent.size
  }
}

async function createUploadFile(fileName: string): Promise<{ path: string; file: FileHandle }> {
  const folder = join(getUserDataPath(), 'qz-uploads')
  await mkdir(folder, { recursive: true })
  const name = fileName.replace(/[^\w.-]/g, '_').slice(-100)
  for (let time = Date.now(); ; time++) {
    const path = join(folder, `${time}-${name}`)
    try {
      return { path, file: await open(path, 'wx+') }
    } catch (error) {
      // Two phones may send files of one name in the same millisecond.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

/** Counts in `sent` what lies on the disk. */
async function writeBody(request: IncomingMessage, file: FileHandle, sent: { size: number }): Promise<void> {
  let checkedSize = 0
  // The request outlives a refusal, or its answer would be lost with it.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    keep(chunk.length)
    sent.size += chunk.length
    checkSize(sent.size)
    if (sent.size - checkedSize > CHECKED_EVERY_BYTES) {
      checkedSize = sent.size
      await checkRoom(0)
    }
    await file.appendFile(chunk).catch(refuseWriting)
  }
}

/** The operator's own work needs room on the disk after it, too. */
async function checkRoom(coming: number): Promise<void> {
  const { bavail, bsize } = await statfs(getUserDataPath())
  if (bavail * bsize < coming + KEPT_FREE_BYTES) throw new Refusal(507, say('sent-without-room'))
}

/** Unpacked; nothing for a file that can't be read, which the reader will say. */
async function measureContent(file: FileHandle): Promise<number> {
  let size = 0
  try {
    const archive = await openArchive(file)
    if (archive.entryCount > MAX_ENTRIES) return 0
    for await (const { uncompressedSize } of archive.eachEntry()) size += uncompressedSize
  } catch {
    return 0
  }
  return size
}

function refuseWriting(error: unknown): never {
  console.error('[Sync] Upload write error:', error)
  throw new Refusal(500, say('sent-not-written'))
}
