import { closeSync, fsyncSync, openSync, readdirSync, readFileSync, statSync, writeSync } from 'node:fs'
import { join } from 'node:path'

const BLOCK = 32 * 1024
/** checksum, length, kind */
const HEADER = 7
const PUT = 1
/** The browser begins a new one long before; the start of the program mustn't wait for more. */
const LARGEST_LOG = 8 * 1024 * 1024

/**
 * Pages store their settings in a log that only grows: a value that was overwritten, a key of old among them, can be
 * read on the disk for months, until the browser begins a new log and tidies up. Before it opens the log, such values
 * are blanked out. A log that isn't as expected stays as it is.
 */
export function forgetOverwrittenValues(profileFolder: string): void {
  const folder = join(profileFolder, 'Default', 'Local Storage', 'leveldb')
  try {
    for (const name of readdirSync(folder)) {
      if (name.endsWith('.log')) blankOut(join(folder, name))
    }
  } catch {
    // There is no storage yet, or another program looks into it.
  }
}

function blankOut(path: string): void {
  if (statSync(path).size > LARGEST_LOG) return
  const bytes = readFileSync(path)
  const pieces = readPieces(bytes)
  const outdated = findOutdated(bytes, pieces).filter((at) => bytes[at] !== 0)
  if (outdated.length === 0) return
  for (const at of outdated) bytes[at] = 0
  for (const piece of pieces) writeChecksum(bytes, piece)
  const file = openSync(path, 'r+')
  try {
    writeSync(file, bytes, 0, bytes.length, 0)
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}

interface Piece {
  readonly start: number
  readonly end: number
  /** a whole record, or the first, middle or last piece of one */
  readonly kind: number
}

const [WHOLE, , , LAST] = [1, 2, 3, 4]

function readPieces(bytes: Buffer): Piece[] {
  const pieces: Piece[] = []
  let at = 0
  while (at + HEADER <= bytes.length) {
    const roomInBlock = BLOCK - (at % BLOCK)
    if (roomInBlock < HEADER) {
      at += roomInBlock
      continue
    }
    const kind = bytes[at + 6]
    if (kind === 0) break
    const start = at + HEADER
    const end = start + bytes.readUInt16LE(at + 4)
    if (kind > LAST || end > bytes.length) throw new Error('Not a log that we know')
    if (bytes.readUInt32LE(at) !== checksumOf(bytes, start, end)) throw new Error('A damaged log')
    pieces.push({ start, end, kind })
    at = end
  }
  return pieces
}

/** The places of all bytes that belong to values with a later one of the same name. */
function findOutdated(bytes: Buffer, pieces: readonly Piece[]): number[] {
  const latest = new Map<string, number[]>()
  const outdated: number[] = []
  let places: number[] = []
  for (const { start, end, kind } of pieces) {
    for (let at = start; at < end; at++) places.push(at)
    if (kind !== WHOLE && kind !== LAST) continue
    for (const { name, value } of readChanges(bytes, places)) {
      outdated.push(...(latest.get(name) ?? []))
      latest.set(name, value)
    }
    places = []
  }
  return outdated
}

function* readChanges(
  bytes: Buffer,
  places: readonly number[],
): Generator<{ name: string; value: number[] }> {
  // A sequence number and a count come first.
  let at = 12
  const readText = () => {
    let length = 0
    for (let shift = 0; ; shift += 7) {
      const part = bytes[places[at++]]
      length |= (part & 127) << shift
      if (part < 128) break
    }
    if (at + length > places.length) throw new Error('Not a log that we know')
    at += length
    return places.slice(at - length, at)
  }
  while (at < places.length) {
    const kind = bytes[places[at++]]
    const name = Buffer.from(readText().map((place) => bytes[place])).toString('latin1')
    yield { name, value: kind === PUT ? readText() : [] }
  }
}

function writeChecksum(bytes: Buffer, { start, end }: Piece): void {
  bytes.writeUInt32LE(checksumOf(bytes, start, end), start - HEADER)
}

/** Over the piece's kind and content; turned and shifted, as the format has it. */
function checksumOf(bytes: Buffer, start: number, end: number): number {
  let sum = 0xffffffff
  for (let at = start - 1; at < end; at++) sum = TABLE[(sum ^ bytes[at]) & 255] ^ (sum >>> 8)
  sum = ~sum >>> 0
  return (((sum >>> 15) | (sum << 17)) + 0xa282ead8) >>> 0
}

/** CRC-32C. */
const TABLE = Uint32Array.from({ length: 256 }, (_, index) => {
  let sum = index
  for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >>> 1) ^ 0x82f63b78 : sum >>> 1
  return sum
})
