import { type FileHandle, open } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import { openArchive } from './zip/archive-file'

const OLE_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex')
/** The stream that holds an encrypted .pptx, by its name; the token that marks an encrypted .ppt, with what precedes it. */
const SIGNS = [Buffer.from('EncryptedPackage', 'utf16le'), Buffer.from('14000000dfc4d1f3', 'hex')]
const CHUNK = 4 * 1024 * 1024

/**
 * Whether a slide deck asks for a password. The office suite has nobody to ask and only says that it can't load the
 * file. Never fails: what can't be looked into is left to the suite.
 */
export async function hasPassword(deck: string): Promise<boolean> {
  const file = await open(deck)
  try {
    const start = Buffer.alloc(OLE_FILE.length)
    await file.read(start, 0, start.length, 0)
    if (!start.equals(OLE_FILE)) return await isEncryptedOpenDocument(file)
    const overlap = 64
    const chunk = Buffer.alloc(CHUNK + overlap)
    for (let position = 0; ; position += CHUNK) {
      const { bytesRead } = await file.read(chunk, 0, chunk.length, position)
      const part = chunk.subarray(0, bytesRead)
      if (SIGNS.some((sign) => part.includes(sign))) return true
      if (bytesRead < chunk.length) return false
    }
  } catch {
    return false
  } finally {
    await file.close()
  }
}

async function isEncryptedOpenDocument(deck: FileHandle): Promise<boolean> {
  const archive = await openArchive(deck)
  for await (const entry of archive.eachEntry()) {
    if (entry.fileName === 'encrypted-package') return true
    if (entry.fileName !== 'META-INF/manifest.xml' || entry.uncompressedSize > CHUNK) continue
    return (await buffer(await archive.openReadStreamPromise(entry))).includes('encryption-data')
  }
  return false
}
