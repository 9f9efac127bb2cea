import { stat } from 'node:fs/promises'
import { normalize } from 'node:path'
import { fileURLToPath } from 'node:url'

/** How a file was when it was first shown in this run, and how it is by now. */
interface Versions {
  readonly first: string
  readonly newest: string
}

/** By path. */
const seen = new Map<string, Versions>()

/** Where the file at a `file:` address lies; nothing for one of another system. */
export function readFileUrl(address: string): string | undefined {
  try {
    return normalize(fileURLToPath(address))
  } catch {
    return undefined
  }
}

/**
 * The newest addresses of those files that somebody has replaced since they were first asked about. A page goes on showing
 * what it has once read from an address, and a film must not begin anew while its file is the same.
 */
export async function findNewAddresses(addresses: readonly string[]): Promise<Record<string, string>> {
  const found: Record<string, string> = {}
  // One after another: those on a drive that doesn't answer would hold up everybody else's.
  for (const address of addresses) {
    const path = readFileUrl(address)
    if (!path) continue
    const version = await readVersion(path)
    const { first, newest } = seen.get(path) ?? { first: version, newest: version }
    // Of one that has gone with its stick, pages still have the picture.
    seen.set(path, { first, newest: version || newest })
    const mark = getNewVersion(path)
    if (mark) found[address] = `${address}?v=${mark}`
  }
  return found
}

/** Tells a replaced file from the one that was shown before it; empty for one that is as it was. */
export function getNewVersion(path: string): string {
  const { first, newest } = seen.get(path) ?? {}
  return newest === first ? '' : (newest ?? '')
}

const readVersion = (path: string): Promise<string> =>
  stat(path).then(
    ({ size, mtimeMs }) => `${size}-${mtimeMs}`,
    () => '',
  )
