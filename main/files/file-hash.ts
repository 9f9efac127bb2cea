import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { checkIsFile } from './check-file'

/** One after another, so that nobody else has to wait for the disk; null for what can't be read. */
export async function readDigests(paths: readonly string[]): Promise<(string | null)[]> {
  const digests: (string | null)[] = []
  for (const path of paths) {
    const digest = checkIsFile(path).then(() => calculateFileHash(path))
    digests.push(await digest.catch(() => null))
  }
  return digests
}

/** The digest of the whole file, in hexadecimal digits. Read in pieces: a video may be larger than the memory. */
export async function calculateFileHash(
  filePath: string,
  algorithm: 'md5' | 'sha256' = 'md5',
): Promise<string> {
  const hash = createHash(algorithm)
  await pipeline(createReadStream(filePath), hash)
  return hash.digest('hex')
}
