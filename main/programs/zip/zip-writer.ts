/*
 * Lays out a zip archive through an open file handle, writing at absolute positions and leaving
 * the handle open. Adding an entry claims its byte range at once, then lets the filler supply
 * content and checksum, and writes the local header last. The entry list and the next free
 * position are the shared state, and finishing turns them into the directory and end records
 * behind the last entry. Numbers too big for the classic fields move to 64-bit ones, decided
 * separately for each header and for the end.
 */
import type { FileHandle } from 'node:fs/promises'
import { crc32 } from 'node:zlib'

interface Entry {
  readonly name: Buffer
  readonly size: number
  /** of the local header */
  readonly position: number
  /**
   * Stays 0 until the content is filled, so a header built earlier is good only for its length.
   */
  checksum: number
}

const LOCAL_HEADER = 0x04034b50
const CENTRAL_HEADER = 0x02014b50
const END_RECORD = 0x06054b50
const LARGE_END_RECORD = 0x06064b50
const LARGE_END_LOCATOR = 0x07064b50
const LARGE_FIELDS = 0x0001

const UTF8_NAMES = 0x0800
const PLAIN_VERSION = 10
const LARGE_VERSION = 45
const MADE_ON_UNIX = 3 << 8
/**
 * Multiplied, not shifted: a shift by 16 would turn this negative, and an unsigned write refuses
 * that.
 */
const READABLE_FILE = 0o100644 * 0x10000

/** Stands in a 32-bit field whose value doesn't fit and follows among the large fields. */
const SEE_LARGE_FIELDS = 0xffffffff

/**
 * Writes a zip archive whose entries lie in it as they are, without compression. Room is reserved for an entry
 * before its bytes arrive, so that several can be filled at once.
 */
export class ZipWriter {
  private readonly entries: Entry[] = []
  /**
   * The next free byte; after the last entry, where the directory starts.
   */
  private position = 0
  private readonly now = toDosTime(new Date())

  constructor(private readonly file: FileHandle) {}

  async addData(name: string, data: Buffer): Promise<void> {
    await this.addEntry(name, data.length, async (position) => {
      await writeAt(this.file, data, position)
      return crc32(data)
    })
  }

  /** `fill` writes the entry's bytes from the given position on and answers their checksum. */
  async addEntry(name: string, size: number, fill: (position: number) => Promise<number>): Promise<void> {
    const entry: Entry = { name: Buffer.from(name), size, position: this.position, checksum: 0 }
    // A five-byte name with 10 bytes of content at position 0 has a header of 35 bytes, so its
    // data starts at 35 and the next entry at 45.
    const dataPosition = entry.position + this.localHeader(entry).length
    // Must stay ahead of the first await, or overlapping calls would claim the same range.
    this.position = dataPosition + size
    this.entries.push(entry)
    entry.checksum = await fill(dataPosition)
    await writeAt(this.file, this.localHeader(entry), entry.position)
  }

  /** Writes the directory, without which nothing can be read. Call it when every entry is filled. */
  async finish(): Promise<void> {
    const directory = Buffer.concat(this.entries.map((entry) => this.centralHeader(entry)))
    await writeAt(this.file, Buffer.concat([directory, this.endRecords(directory.length)]), this.position)
  }

  private localHeader({ name, size, checksum }: Entry): Buffer {
    // A size equal to the marker counts as large too, since a reader couldn't tell the two apart.
    const large = size >= SEE_LARGE_FIELDS
    const extra = large ? largeFields(size, size) : Buffer.alloc(0)
    const header = Buffer.alloc(30)
    header.writeUInt32LE(LOCAL_HEADER, 0)
    this.writeCommonFields(header, 4, { name, size, checksum, large, extra })
    return Buffer.concat([header, name, extra])
  }

  private centralHeader({ name, size, checksum, position }: Entry): Buffer {
    // A small entry that starts far into the archive is large here but not in its local header.
    // Its sizes then move along with the position.
    const large = size >= SEE_LARGE_FIELDS || position >= SEE_LARGE_FIELDS
    const extra = large ? largeFields(size, size, position) : Buffer.alloc(0)
    const header = Buffer.alloc(46)
    header.writeUInt32LE(CENTRAL_HEADER, 0)
    header.writeUInt16LE(MADE_ON_UNIX | (large ? LARGE_VERSION : PLAIN_VERSION), 4)
    this.writeCommonFields(header, 6, { name, size, checksum, large, extra })
    header.writeUInt32LE(READABLE_FILE, 38)
    header.writeUInt32LE(large ? SEE_LARGE_FIELDS : position, 42)
    return Buffer.concat([header, name, extra])
  }

  /** The 26 bytes that both headers of an entry share. */
  private writeCommonFields(
    header: Buffer,
    at: number,
    { name, size, checksum, large, extra }: Omit<Entry, 'position'> & { large: boolean; extra: Buffer },
  ): void {
    header.writeUInt16LE(large ? LARGE_VERSION : PLAIN_VERSION, at)
    header.writeUInt16LE(UTF8_NAMES, at + 2)
    // Little-endian order puts the time first and the date after it. The method at `at + 4` stays
    // 0, which means stored.
    header.writeUInt32LE(this.now, at + 6)
    header.writeUInt32LE(checksum, at + 10)
    header.writeUInt32LE(large ? SEE_LARGE_FIELDS : size, at + 14)
    header.writeUInt32LE(large ? SEE_LARGE_FIELDS : size, at + 18)
    header.writeUInt16LE(name.length, at + 22)
    header.writeUInt16LE(extra.length, at + 24)
  }

  private endRecords(directoryLength: number): Buffer {
    const count = this.entries.length
    const large = count >= 0xffff || this.position >= SEE_LARGE_FIELDS || directoryLength >= SEE_LARGE_FIELDS
    const end = Buffer.alloc(22)
    end.writeUInt32LE(END_RECORD, 0)
    end.writeUInt16LE(large ? 0xffff : count, 8)
    end.writeUInt16LE(large ? 0xffff : count, 10)
    end.writeUInt32LE(large ? SEE_LARGE_FIELDS : directoryLength, 12)
    end.writeUInt32LE(large ? SEE_LARGE_FIELDS : this.position, 16)
    if (!large) return end

    const record = Buffer.alloc(56)
    record.writeUInt32LE(LARGE_END_RECORD, 0)
    // The record's length without its first 12 bytes: 56 - 12.
    record.writeBigUInt64LE(44n, 4)
    record.writeUInt16LE(MADE_ON_UNIX | LARGE_VERSION, 12)
    record.writeUInt16LE(LARGE_VERSION, 14)
    record.writeBigUInt64LE(BigInt(count), 24)
    record.writeBigUInt64LE(BigInt(count), 32)
    record.writeBigUInt64LE(BigInt(directoryLength), 40)
    record.writeBigUInt64LE(BigInt(this.position), 48)
    const locator = Buffer.alloc(20)
    locator.writeUInt32LE(LARGE_END_LOCATOR, 0)
    // Where the large end record begins, right behind the directory. The locator has to stand
    // directly before the classic end record, where readers look for it.
    locator.writeBigUInt64LE(BigInt(this.position + directoryLength), 8)
    locator.writeUInt32LE(1, 16)
    return Buffer.concat([record, locator, end])
  }
}

function largeFields(...values: number[]): Buffer {
  const field = Buffer.alloc(4 + 8 * values.length)
  field.writeUInt16LE(LARGE_FIELDS, 0)
  // Counts only the values: two make 16, in a field of 20 bytes.
  field.writeUInt16LE(8 * values.length, 2)
  for (const [index, value] of values.entries()) field.writeBigUInt64LE(BigInt(value), 4 + 8 * index)
  return field
}

async function writeAt(file: FileHandle, data: Buffer, position: number): Promise<void> {
  // One write may take fewer bytes than asked, so it goes on from where the last one stopped.
  for (let written = 0; written < data.length; ) {
    const { bytesWritten } = await file.write(data, written, data.length - written, position + written)
    written += bytesWritten
  }
}

/** Date in the upper half, time with two-second steps in the lower one. */
function toDosTime(time: Date): number {
  const date = ((time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate()
  const clock = (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1)
  // From 64 years after 1980 the shifted date reaches the sign bit; `>>> 0` keeps the result
  // unsigned.
  return ((date << 16) | clock) >>> 0
}
