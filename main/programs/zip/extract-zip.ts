import { createWriteStream } from 'node:fs'
import { type FileHandle, mkdir, open, statfs } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { crc32 } from 'node:zlib'
import type { Entry, ZipFile } from 'yauzl'
import { KnownFailure, say } from '../../../bridge/say'
import { isWithin } from '../../files/is-within'
import { openArchive } from './archive-file'
import { copyBytes } from './copy-bytes'
import { SideBySide } from './side-by-side'

const STORED = 0
const DEFLATED = 8
const FILES_AT_ONCE = 6
const TOLD_EVERY_MS = 50

/** Media hardly shrink, so a small archive that says it holds this much more was made to fill the disk. */
const MAX_EXPANSION = 100
const ALWAYS_ALLOWED_BYTES = 64 * 1024 * 1024

export const MAX_ENTRIES = 100_000

/**
 * Unpacks a whole archive, also one that a general zip tool has compressed. `onProgress` gets percentages. Answers the
 * names of entries whose content isn't what was packed.
 */
export async function extractZip(
  zipPath: string,
  destDir: string,
  onProgress?: (percentDone: number) => void,
): Promise<string[]> {
  const file = await open(zipPath)
  const jobs = new SideBySide(FILES_AT_ONCE)
  const damaged: string[] = []
  try {
    const archive = await openWhole(file)
    const entries = await readDirectory(archive, destDir)
    await refuseBombs(archive, [...entries.values()], destDir)

    const total = [...entries.values()].reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0)
    let done = 0
    let toldAt = 0
    // Also in the midst of a film: whoever waits for one from a slow stick has to see that it comes.
    const noteUnpacked = (length: number) => {
      done += length
      if (performance.now() < toldAt + TOLD_EVERY_MS) return
      toldAt = performance.now()
      onProgress?.((100 * done) / total)
    }
    const folders = new Set<string>()
    for (const [target, entry] of entries) {
      if (jobs.hasFailed) break
      const folder = isFolder(entry) ? target : dirname(target)
      if (!folders.has(folder)) await mkdir(folder, { recursive: true })
      folders.add(folder)
      await jobs.start(async () => {
        const isWhole =
          isFolder(entry) ||
          (await extractEntry(archive, entry, file, target, noteUnpacked).catch(takeDamage))
        if (!isWhole) {
          damaged.push(entry.fileName)
        }
      })
    }
  } finally {
    await jobs.end().finally(() => file.close())
  }
  return damaged
}

/** A file that was packed into an archive, as it was then. */
export interface PackedFile {
  readonly archive: string
  readonly entry: string
  readonly checksum: number
}

/** Unpacks one file alone. False when the archive no longer holds it. */
export async function extractOne(
  { archive: path, entry: name, checksum }: PackedFile,
  target: string,
): Promise<boolean> {
  const file = await open(path)
  try {
    const archive = await openWhole(file)
    let packed: Entry | undefined
    for await (const entry of archive.eachEntry()) {
      if (entry.fileName === name && entry.crc32 === checksum) packed = entry
    }
    return packed !== undefined && (await extractEntry(archive, packed, file, target))
  } finally {
    await file.close()
  }
}

/** A text that was packed into an archive; an empty one when it isn't in there. Fails when it is longer than allowed. */
export async function readPackedText(path: string, name: string, maxBytes: number): Promise<string> {
  const file = await open(path)
  try {
    const archive = await openWhole(file)
    for await (const entry of archive.eachEntry()) {
      if (entry.fileName !== name) continue
      if (entry.uncompressedSize > maxBytes) throw new KnownFailure(say('program-too-large'))
      return await text(await archive.openReadStreamPromise(entry))
    }
    return ''
  } finally {
    await file.close()
  }
}

/** The place of an entry under the folder, or nothing for a name that would lead out of it. */
export function locateEntry(
  folder: string,
  entryName: string,
  platform: NodeJS.Platform = process.platform,
): string | undefined {
  // Packages made elsewhere may hold names that Windows refuses; one of them must not cost the whole programme.
  const name = platform === 'win32' ? entryName.replace(/[<>:"|?*\p{Cc}]|[. ]+(?=\/|$)/gu, '_') : entryName
  const target = join(folder, name)
  return isWithin(folder, target) ? target : undefined
}

const isFolder = (entry: Entry) => entry.fileName.endsWith('/')

async function openWhole(file: FileHandle): Promise<ZipFile> {
  try {
    return await openArchive(file)
  } catch (cause) {
    refuseSystemFault(cause)
    // The directory stands at the end, so this is what becomes of a copy or download that was cut off.
    throw new KnownFailure(say('archive-cut-off'), { cause })
  }
}

/** The entries by their place on the disk. Of two with one place the later one counts. */
async function readDirectory(archive: ZipFile, destDir: string): Promise<Map<string, Entry>> {
  if (archive.entryCount > MAX_ENTRIES) throw new KnownFailure(say('archive-too-many'))
  const entries = new Map<string, Entry>()
  try {
    for await (const entry of archive.eachEntry()) {
      entries.set(locateEntry(destDir, entry.fileName) ?? '', entry)
    }
  } catch (cause) {
    refuseSystemFault(cause)
    // The library says it in its own words, and names places that mean nothing to the operator.
    throw new KnownFailure(say('archive-damaged'), { cause })
  }
  if (entries.has('')) throw new KnownFailure(say('archive-writes-outside'))
  for (const entry of entries.values()) refuseUnreadable(entry)
  return entries
}

function refuseUnreadable(entry: Entry): void {
  if (entry.isEncrypted()) throw new KnownFailure(say('archive-has-password'))
  if (![STORED, DEFLATED].includes(entry.compressionMethod)) {
    throw new KnownFailure(say('archive-packed-oddly'))
  }
}

export async function refuseBombs(
  archive: ZipFile,
  entries: readonly Entry[],
  destDir: string,
): Promise<void> {
  const total = entries.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0)
  if (total > ALWAYS_ALLOWED_BYTES && total > archive.fileSize * MAX_EXPANSION) {
    throw new KnownFailure(say('archive-too-large'))
  }
  const disk = await statfs(destDir).catch(() => undefined)
  if (disk && total > disk.bavail * disk.bsize) {
    throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
  }
}

/** A full disk or a stick that was pulled out is no damage of the file. */
function refuseSystemFault(error: unknown): void {
  if (/^E[A-Z]+$/.test((error as NodeJS.ErrnoException).code ?? '')) throw error
}

/** One spoilt picture must not cost the whole programme. */
function takeDamage(error: unknown): false {
  refuseSystemFault(error)
  return false
}

/** False when the checksum tells that the content was damaged. */
async function extractEntry(
  archive: ZipFile,
  entry: Entry,
  file: FileHandle,
  target: string,
  onUnpacked: (length: number) => void = () => {},
): Promise<boolean> {
  let checksum = 0
  if (entry.compressionMethod === STORED) {
    const { fileDataStart } = await archive.readLocalFileHeaderPromise(entry, { minimal: true })
    const unpacked = await open(target, 'w')
    try {
      const length = entry.uncompressedSize
      const span = { from: file.fd, fromPosition: fileDataStart, to: unpacked.fd, toPosition: 0, length }
      checksum = await copyBytes(span, onUnpacked)
    } finally {
      await unpacked.close()
    }
  } else {
    const content = await archive.openReadStreamPromise(entry)
    content.on('data', (chunk: Buffer) => {
      checksum = crc32(chunk, checksum)
      onUnpacked(chunk.length)
    })
    await pipeline(content, createWriteStream(target))
  }
  return checksum === entry.crc32
}
