import { open, stat } from 'node:fs/promises'
import { KnownFailure, type Said, say } from '../../bridge/say'

/** Fails for what is no file: reading from a pipe or a device may never end. */
export async function checkIsFile(path: string): Promise<void> {
  if (!(await stat(path)).isFile()) throw new KnownFailure(say('not-a-file'))
}

const SAMPLE = 1024
/** Every kind of film or font has some of these at its beginning, and no text has. */
const NOT_TEXT = /[^\t\n\f\r\x20-\xff]/

/** Fails for what can't be a film whatever its name says. Anything else the player may know. */
export const checkIsFilm = (path: string) => checkIsNoText(path, say('not-a-film'))

/** The same for a font: often the page of its download was saved in its place. */
export const checkIsFont = (path: string) => checkIsNoText(path, say('not-a-font'))

async function checkIsNoText(path: string, refusal: Said): Promise<void> {
  await checkIsFile(path)
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(SAMPLE), 0, SAMPLE, 0)
    if (bytesRead === 0) throw new KnownFailure(say('file-empty'))
    if (!NOT_TEXT.test(buffer.toString('latin1', 0, bytesRead))) throw new KnownFailure(refusal)
  } finally {
    await file.close()
  }
}
