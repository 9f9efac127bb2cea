import { constants } from 'node:fs'
import { chmod, copyFile, type FileHandle, open } from 'node:fs/promises'
import path from 'node:path'
import { crc32 } from 'node:zlib'
import type { Entry, ZipFile } from 'yauzl'
import { hostOf } from '../../bridge/checks/media-sources'
import { KnownFailure, say } from '../../bridge/say'
import { openArchive } from './zip/archive-file'
import { refuseBombs } from './zip/extract-zip'
import { ZipWriter } from './zip/zip-writer'

const OLE_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex')
const CHUNK = 4 * 1024 * 1024
/** Each chunk begins and ends with as much of its neighbours: an address may lie across the border. */
const OVERLAP = 1024

/** Pages, lists of links and drawings, whatever their names say. One character may take two bytes. */
const MARKUP = /^(?:\xef\xbb\xbf|\xff\xfe|\xfe\xff)?[\s\0]*(?:<|$)/
/** Nobody writes decks in them, but the office suite would read them, and find links that can't be seen here. */
const HIDING = /^[^>]*encoding\s*=\s*["'](?:utf-?(?:7|32)|iso-2022|ibm|cp037|ebcdic)/i
const LINK = /((?:href|Target|image-data)\s*=\s*)("[^"]*"|'[^']*')/g
/** All the words of a year's sermons are less. */
const LARGEST_PART = 256 * 1024 * 1024
/** In the older format, with two bytes for each character: two slashes, and what kind of address they stand in. */
const OLE_ADDRESS = /(?:(?:[a-z\d+.-]\0){2,30}:\0)?(?:[\\/]\0){2,8}/gi
/**
 * There a share follows the name of its computer, which has other letters only within a domain. The slides' own words
 * stand between such slashes, too: "//副歌//".
 */
const OLE_LINK = /^(?:[\w+.-]+:|[\\/]+(?:[!-~]+?|[^\s\\/]+\.[^\s\\/]+)[\\/]+[^\s\\/])/

interface DeckQuery {
  readonly deck: string
  readonly folder: string
  /** the computers of the network that decks may have pictures on */
  readonly knownHosts: ReadonlySet<string>
}

/**
 * The office suite fetches whatever pictures a deck names, from any computer of the network: its owner would learn who
 * opens the deck, and Windows hands over the user's login. Answers the deck itself, or a copy in `folder` without such
 * links. Addresses of the web may stay: the suite is kept from it.
 */
export async function cutForeignLinks({ deck, folder, knownHosts }: DeckQuery): Promise<string> {
  const copy = path.join(folder, `without-links${path.extname(deck)}`)
  const file = await open(deck)
  try {
    const start = Buffer.alloc(OLE_FILE.length)
    await file.read(start, 0, start.length, 0)
    const isCut = start.equals(OLE_FILE)
      ? await cutInOleFile(file, deck, copy, knownHosts)
      : await cutInPackage(file, copy, knownHosts)
    return isCut ? copy : deck
  } finally {
    await file.close()
  }
}

function isForeign(address: string, knownHosts: ReadonlySet<string>): boolean {
  const host = hostOf(address)
  if (host !== undefined) return !knownHosts.has(host)
  // A name that the file itself explains may stand for any address.
  if (/&(?!(?:amp|lt|gt|quot|apos);)\w+;/.test(address)) return true
  return /^\s*(?!https?:|file:)[a-z][a-z\d+.-]+:\/\//i.test(address)
}

async function cutInPackage(
  deck: FileHandle,
  copy: string,
  knownHosts: ReadonlySet<string>,
): Promise<boolean> {
  const { archive, entries, cutParts } = await readPackage(deck, knownHosts).catch((cause) => {
    throw new KnownFailure(say('deck-damaged'), { cause })
  })
  if (cutParts.size === 0) return false
  await refuseBombs(archive, entries, path.dirname(copy))
  const file = await open(copy, 'w')
  try {
    const writer = new ZipWriter(file)
    for (const entry of entries) {
      const part = cutParts.get(entry)
      if (part) await writer.addData(entry.fileName, part)
      else {
        await writer.addEntry(entry.fileName, entry.uncompressedSize, (position) =>
          unpack(archive, entry, file, position),
        )
      }
    }
    await writer.finish()
  } finally {
    await file.close()
  }
  return true
}

async function readPackage(deck: FileHandle, knownHosts: ReadonlySet<string>) {
  const archive = await openArchive(deck)
  const entries: Entry[] = []
  const cutParts = new Map<Entry, Buffer>()
  for await (const entry of archive.eachEntry()) {
    entries.push(entry)
    const part = await readMarkup(archive, entry)
    const cut = part && cutInMarkup(part, knownHosts)
    if (cut) cutParts.set(entry, cut)
  }
  return { archive, entries, cutParts }
}

/** undefined for pictures, films and the like, of which only the beginning is read. */
async function readMarkup(archive: ZipFile, entry: Entry): Promise<Buffer | undefined> {
  const pieces: Buffer[] = []
  try {
    for await (const piece of await archive.openReadStreamPromise(entry)) {
      if (pieces.length === 0 && !MARKUP.test(piece.toString('latin1'))) return undefined
      pieces.push(piece)
      if (entry.uncompressedSize > LARGEST_PART) throw new Error(`too large: ${entry.fileName}`)
    }
  } catch (error) {
    // A damaged picture names nothing, and the other slides can be shown.
    if (pieces.length === 0) return undefined
    throw error
  }
  return Buffer.concat(pieces)
}

/** undefined when there is nothing to cut. */
function cutInMarkup(part: Buffer, knownHosts: ReadonlySet<string>): Buffer | undefined {
  const start = part.toString('latin1', 0, 2)
  const isWide = /^(?:\xff\xfe|\xfe\xff|<\0|\0<)$/.test(start) && part.length % 2 === 0
  const isSwapped = isWide && /^[\xfe\0]/.test(start)
  // Every byte as one character, where that is possible: it keeps what isn't cut as it is.
  const encoding = isWide ? 'utf16le' : 'latin1'
  const text = (isSwapped ? Buffer.from(part).swap16() : part).toString(encoding)
  if (HIDING.test(text)) throw new Error('an encoding that hides links')
  const cut = text.replace(LINK, (all, name, value) =>
    isForeign(readEntities(value.slice(1, -1)), knownHosts) ? `${name}""` : all,
  )
  if (cut === text) return undefined
  const bytes = Buffer.from(cut, encoding)
  return isSwapped ? bytes.swap16() : bytes
}

const readEntities = (value: string) =>
  value.replace(/&#(?:x([\da-f]+)|(\d+));/gi, (_all, hex, decimal) =>
    String.fromCharCode(hex ? Number.parseInt(hex, 16) : Number(decimal)),
  )

async function unpack(archive: ZipFile, entry: Entry, to: FileHandle, position: number): Promise<number> {
  let checksum = 0
  for await (const piece of await archive.openReadStreamPromise(entry)) {
    await to.write(piece, 0, piece.length, position)
    position += piece.length
    checksum = crc32(piece, checksum)
  }
  return checksum
}

/** Blanks take the place of the slashes, since everything in such a file has to stay where it is. */
async function cutInOleFile(
  deck: FileHandle,
  deckPath: string,
  copy: string,
  knownHosts: ReadonlySet<string>,
): Promise<boolean> {
  const cuts: { readonly position: number; readonly length: number }[] = []
  const { size } = await deck.stat()
  const chunk = Buffer.alloc(CHUNK + 2 * OVERLAP)
  for (let start = 0; start < size; start += CHUNK) {
    const { bytesRead } = await deck.read(chunk, 0, chunk.length, start)
    for (const { 0: sign, index } of chunk.toString('latin1', 0, bytesRead).matchAll(OLE_ADDRESS)) {
      const isNeighbours = (start > 0 && index < OVERLAP) || index >= CHUNK + OVERLAP
      if (isNeighbours) continue
      const [address] = chunk.toString('utf16le', index, Math.min(index + OVERLAP, bytesRead)).split('\0')
      if (OLE_LINK.test(address) && isForeign(address, knownHosts))
        cuts.push({ position: start + index, length: sign.length })
    }
  }
  if (cuts.length === 0) return false
  await copyFile(deckPath, copy, constants.COPYFILE_FICLONE)
  // A deck that nobody may change has copies that nobody may change.
  await chmod(copy, 0o600)
  const file = await open(copy, 'r+')
  try {
    for (const { position, length } of cuts) {
      await file.write(Buffer.from(' '.repeat(length / 2), 'utf16le'), 0, length, position)
    }
  } finally {
    await file.close()
  }
  return true
}
