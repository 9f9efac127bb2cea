import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { joinAddress } from '../../bridge/join-address'
import type { LocalServicesOptions } from '../../services'
import { APP_HEADER } from '../../services/accounts/approval-key'
import { resourcesFolder } from '../page-locations'
import { packedPlatform } from '../updater/release'
import { workerUrl } from '../workers/worker-url'

interface Addresses {
  readonly url: string
  readonly webServiceUrl: string
  readonly webServiceKey: string
}

/** A name that never resolves: whoever calls it fails as without a network. */
const NO_SERVER = 'http://platform.invalid'

/** What the local services know this app by. Others at the computer reach them, too. */
const appSecret = randomBytes(32).toString('base64url')

let addresses: Addresses | undefined
let localServices: Worker | undefined
let started: Promise<void> | undefined

/**
 * Settles where the cloud platform and the web service are. Addresses in the environment name outside servers
 * (`PLATFORM_API_URL`, and `WEB_SERVICE_URL` where the songs live elsewhere, with `WEB_SERVICE_KEY` as the key they ask
 * for); then counts the platform that the copy was packed for. Without either the program serves itself from the
 * user-data folder. Wait for it before the first window opens, since pages get the address with their start.
 */
export function startPlatform(userDataFolder: string): Promise<void> {
  started ??= findAddresses(userDataFolder)
  return started
}

async function findAddresses(userDataFolder: string): Promise<void> {
  const { WEB_SERVICE_URL, WEB_SERVICE_KEY, SELVANE_SERVICES_CONTROL } = process.env
  const outside = process.env.PLATFORM_API_URL || packedPlatform()
  const platform = outside
    ? { url: outside, webServiceUrl: outside, webServiceKey: '' }
    : await startLocalServices({
        folder: join(userDataFolder, 'cloud-services'),
        appSecret,
        controlSecret: SELVANE_SERVICES_CONTROL || undefined,
        songFolder: join(resourcesFolder, 'songs'),
        publishedFolder: join(resourcesFolder, 'published'),
      })
  addresses = {
    url: platform.url,
    webServiceUrl: WEB_SERVICE_URL || platform.webServiceUrl,
    // Our own key is nobody else's business.
    webServiceKey: WEB_SERVICE_KEY || (WEB_SERVICE_URL ? '' : platform.webServiceKey),
  }
}

export async function stopPlatform(): Promise<void> {
  const worker = localServices
  if (!worker) return
  const ended = new Promise((resolve) => worker.once('exit', resolve))
  worker.postMessage('stop')
  await ended
}

/** The platform's base address; pages get the same one. */
export const platformApiUrl = () => known().url

export const webServiceUrl = () => known().webServiceUrl

/** Belongs to requests that only this app may make. Outside servers don't get to see the secret. */
export const appHeaders = (): Record<string, string> => (localServices ? { [APP_HEADER]: appSecret } : {})

/** Goes with each request for songs, and nowhere else. */
export const webServiceKey = () => known().webServiceKey

/** The full address of a platform path. */
export const buildUrl = (path: string) => joinAddress(platformApiUrl(), path)

function known(): Addresses {
  if (!addresses) throw new Error('The platform has not been started yet')
  return addresses
}

function startLocalServices(options: LocalServicesOptions): Promise<Addresses> {
  return new Promise((resolve) => {
    const worker = new Worker(workerUrl('local-services-worker'), { workerData: options })
    localServices = worker
    worker.once('message', resolve)
    worker.on('error', (error) => console.error('[cloud] the local services have failed:', error))
    worker.once('exit', () => {
      localServices = undefined
      // A Sunday service goes on without the cloud, so this never keeps the program from starting.
      resolve({ url: NO_SERVER, webServiceUrl: NO_SERVER, webServiceKey: '' })
    })
  })
}
