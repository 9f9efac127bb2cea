import { createHash } from 'node:crypto'
import { mkdir, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { hostOf } from '../../bridge/checks/media-sources'
import { app } from '../../shell'
import { getKnownHosts } from './chosen-files'
import { replaceSafely } from './replace-safely'
import { isWebAddress } from './temporary-files'

const TIMEOUT_MS = 20_000
const LARGEST = 50 * 1024 * 1024

/**
 * Brings a picture from the web onto this computer, where the screens find it also without a network. Pages load none
 * themselves: an address can carry words away. One on a computer of the network stays there, when the user works with
 * that computer. Unless somebody has asked for it, only a copy that is here already counts: whoever wrote a manuscript
 * would hear who opens it. null when there is no picture.
 */
export async function fetchWebPicture(address: string, isAsked: boolean): Promise<string | null> {
  const host = hostOf(address)
  if (host !== undefined) return getKnownHosts().has(host) ? address.replace(/^file:/i, '') : null
  if (!isWebAddress(address)) return null
  const folder = join(app.getPath('userData'), 'web-pictures')
  const name = createHash('sha256').update(address).digest('hex').slice(0, 32)
  await mkdir(folder, { recursive: true })
  const known = (await readdir(folder)).find((file) => file.startsWith(`${name}.`))
  if (known) return join(folder, known)
  if (!isAsked) return null
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT_MS) })
    const [, kind] = /^image\/([a-z]+)/.exec(response.headers.get('content-type') ?? '') ?? []
    const bytes = response.ok && kind && (await readAll(response))
    if (!bytes) return null
    const path = join(folder, `${name}.${kind}`)
    await replaceSafely(path, (file) => file.writeFile(bytes))
    return path
  } catch (error) {
    console.warn('A picture could not be fetched from the web:', (error as Error).message)
    return null
  }
}

/** Nothing for more than any picture has, whatever the server has announced. */
async function readAll(response: Response): Promise<Buffer | null> {
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of response.body ?? []) {
    size += piece.length
    if (size > LARGEST) return null
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}
