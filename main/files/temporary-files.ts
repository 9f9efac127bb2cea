import { createWriteStream } from 'node:fs'
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { KnownFailure, say } from '../../bridge/say'

/** A path in a new folder that nobody else can foresee or write to. Remove that folder afterwards. */
export async function makeTemporaryPath(name: string): Promise<string> {
  return join(await mkdtemp(join(tmpdir(), 'selvane-')), name)
}

export function isWebAddress(address: string): boolean {
  return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol)
}

/** Fails with the status when the server has no such file. */
export async function fetchToFile(address: string, path: string): Promise<void> {
  const response = await fetch(address)
  if (!response.ok || !response.body)
    throw new KnownFailure(say('file-not-given', { status: response.status }))
  await pipeline(response.body, createWriteStream(path))
}
