import { createPublicKey, verify } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import * as v from 'valibot'
import { KnownFailure, say } from '../../bridge/say'
import { isThisComputer } from '../../bridge/this-computer'

/** What an installed copy knows of itself; the packing writes it. */
const installed = v.object({
  version: v.string(),
  /** where newer versions are announced, without a slash at its end */
  feed: v.pipe(v.string(), v.url()),
  /** the cloud platform of those it was packed for; without it, everybody's own computer serves them */
  platform: v.optional(v.pipe(v.string(), v.url())),
  /** the key that their makers sign with, as PEM */
  publicKey: v.string(),
})

const announced = v.object({
  version: v.pipe(v.string(), v.regex(/^\d+\.\d+\.\d+$/)),
  releaseDate: v.optional(v.string()),
  releaseNotes: v.optional(v.string()),
  /** by system and processor: "linux-x64" */
  files: v.record(
    v.string(),
    v.object({
      path: v.pipe(v.string(), v.regex(/^[\w.-]+$/)),
      size: v.pipe(v.number(), v.integer(), v.minValue(1)),
      sha256: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/)),
    }),
  ),
})

/** The announcement as a text, letter for letter as it was signed. */
const signed = v.object({ content: v.string(), signature: v.string() })

export type InstalledRelease = v.InferOutput<typeof installed>
export type AnnouncedRelease = v.InferOutput<typeof announced>
export type AnnouncedFile = AnnouncedRelease['files'][string]

/** The folder of an installed copy, with a folder for each version. The launcher names it. */
export const installRoot = () => process.env.SELVANE_INSTALL_ROOT ?? ''

const runningFolder = () => join(dirname(process.argv[1]), '../..')

/** As its folder is called, and the launcher's marks. */
export const runningVersion = () => basename(runningFolder())

const releaseFile = () => join(runningFolder(), 'release.json')

export const readInstalledRelease = (): InstalledRelease =>
  v.parse(installed, JSON.parse(readFileSync(releaseFile(), 'utf8')))

/** The platform's address that was built into this copy. Started from its sources, the program has none. */
export const packedPlatform = () => (existsSync(releaseFile()) ? readInstalledRelease().platform : undefined)

/** How servers say that they have no such file, or have it no longer. */
const NOTHING_THERE = [404, 410]

/**
 * The newest release that the feed announces. The signature covers every letter of the announcement, so that neither
 * the feed's server nor anybody on the way can offer a file of their own. That is why a platform without a certificate
 * can announce releases, too, to the copies that are packed for it. Undefined where nobody announces any.
 */
export async function readAnnouncement({
  feed,
  platform,
  publicKey,
}: InstalledRelease): Promise<AnnouncedRelease | undefined> {
  const address = new URL(`${feed}/latest.json`)
  const isOwnPlatform = platform !== undefined && new URL(platform).origin === address.origin
  const isLocal = isThisComputer(address.hostname)
  if (address.protocol !== 'https:' && !isLocal && !isOwnPlatform)
    throw new KnownFailure(say('update-address-insecure'))
  const response = await fetch(address, { signal: AbortSignal.timeout(30_000) }).catch((error) => {
    // No network is missing here, only somebody who answers: the program may serve itself at another port.
    if (isLocal) return undefined
    throw error
  })
  if (!response || NOTHING_THERE.includes(response.status)) return undefined
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  const { content, signature } = v.parse(signed, await response.json())
  if (!verify(null, Buffer.from(content), createPublicKey(publicKey), Buffer.from(signature, 'base64'))) {
    throw new KnownFailure(say('update-forged'))
  }
  return v.parse(announced, JSON.parse(content))
}

/** Whether `version` comes after `known`. */
export function isNewer(version: string, known: string): boolean {
  const [one, other] = [version, known].map((text) => text.split('.').map(Number))
  const place = one.findIndex((number, index) => number !== (other[index] ?? 0))
  return place >= 0 && one[place] > (other[place] ?? 0)
}
