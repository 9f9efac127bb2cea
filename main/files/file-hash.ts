import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'

/** The digest of the whole file, in hexadecimal digits. Read in pieces: a video may be larger than the memory. */
export async function calculateFileHash(
  filePath: string,
  algorithm: 'md5' | 'sha256' = 'md5',
): Promise<string> {
  const hash = createHash(algorithm)
  await pipeline(createReadStream(filePath), hash)
  return hash.digest('hex')
}
