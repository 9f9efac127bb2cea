import { open, stat } from 'node:fs/promises'
import { lookup } from 'mime-types'

const HEAD_BYTES = 4096

/** How files of each type begin, read byte by byte. */
const PICTURES: readonly (readonly [type: string, beginning: RegExp])[] = [
  ['image/png', /^\x89PNG\r\n\x1a\n/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/bmp', /^BM.{4}\0{4}/s],
  ['image/avif', /^.{4}ftypavi[fs]/s],
  ['image/svg+xml', /^(\xef\xbb\xbf)?\s*<([?!].*<)?svg\s/s],
]

const FILMS: readonly RegExp[] = [
  /^.{4}(ftyp|moov|mdat|wide|free|skip|pnot)/s,
  // WebM and Matroska
  /^\x1a\x45\xdf\xa3/,
  /^RIFF.{4}AVI /s,
  // Windows Media
  /^\x30\x26\xb2\x75\x8e\x66\xcf\x11/,
]

const FONT = /^(?:\0\x01\0\0|OTTO|true|ttcf|wOFF|wOF2)/

/**
 * The media type of a picture or film by what is in the file; nothing for anything else, whatever it calls itself.
 * Throws when it can't be read.
 */
export async function readMediaType(path: string): Promise<string | undefined> {
  const head = await readHead(path)
  const picture = PICTURES.find(([, beginning]) => beginning.test(head))
  if (picture) return picture[0]
  if (!FILMS.some((beginning) => beginning.test(head))) return undefined
  const named = lookup(path) || ''
  return named.startsWith('video/') ? named : 'video/mp4'
}

export const isFont = async (path: string): Promise<boolean> => FONT.test(await readHead(path))

async function readHead(path: string): Promise<string> {
  // Some that aren't plain files would never answer.
  if (!(await stat(path)).isFile()) return ''
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    return buffer.toString('latin1', 0, bytesRead)
  } finally {
    await file.close()
  }
}
