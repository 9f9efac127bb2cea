import { homedir, networkInterfaces } from 'node:os'
import { join, resolve } from 'node:path'
import { isLocalNetwork } from './networks'

export interface ServerSettings {
  /** Everything the platform keeps lives in this folder, but files may lie in a bucket. */
  readonly folder: string
  /** all of this computer's addresses when absent */
  readonly host?: string
  readonly port: number
  /** by which programs and browsers reach it, without a slash at its end */
  readonly url: string
  /** paths of PEM files */
  readonly tls?: { readonly certificate: string; readonly key: string }
  /** Somebody in front speaks TLS and passes requests on. */
  readonly isBehindProxy: boolean
  /** address of a bucket in an object storage, with the bucket's name as its path */
  readonly bucket?: URL
}

const DEFAULT_PORT = 8456

/** Reads the settings, and says in one sentence what is wrong with them. */
export function readSettings(environment: Readonly<Record<string, string | undefined>>): ServerSettings {
  const setting = (name: string) => environment[name]?.trim() || undefined
  const certificate = setting('PLATFORM_CERTIFICATE')
  const key = setting('PLATFORM_KEY')
  if (!certificate !== !key) throw new Error('PLATFORM_CERTIFICATE and PLATFORM_KEY belong together')
  const tls = certificate && key ? { certificate: resolve(certificate), key: resolve(key) } : undefined

  const { host, port = DEFAULT_PORT } = readListen(setting('PLATFORM_LISTEN'))
  const scheme = tls ? 'https' : 'http'
  const url = readAddress(setting('PLATFORM_API_URL') ?? `${scheme}://${ownAddress()}:${port}`)
  const isBehindProxy = !tls && url.protocol === 'https:'
  if (tls && url.protocol === 'http:')
    throw new Error('With a certificate, PLATFORM_API_URL begins with https:')

  const bucket = setting('PLATFORM_BUCKET')
  return {
    folder: resolve(setting('PLATFORM_FOLDER') ?? join(homedir(), 'selvane-platform')),
    // Only the proxy has to reach it then, and usually that runs beside it.
    host: host ?? (isBehindProxy ? '127.0.0.1' : undefined),
    port,
    url: url.href.replace(/\/+$/, ''),
    tls,
    isBehindProxy,
    bucket: bucket ? readAddress(bucket, 'PLATFORM_BUCKET') : undefined,
  }
}

/** "8456", "192.168.1.5:8456" or "[::1]:8456" */
function readListen(text: string | undefined): { host?: string; port?: number } {
  if (!text) return {}
  const [, host, port] = /^(?:(.+):)?(\d{1,5})$/.exec(text) ?? []
  if (!port || Number(port) > 65535) {
    throw new Error('PLATFORM_LISTEN has to be a port, or an address and a port such as 192.168.1.5:8456')
  }
  return { host: host?.replace(/^\[|\]$/g, ''), port: Number(port) }
}

function readAddress(text: string, name = 'PLATFORM_API_URL'): URL {
  if (!/^https?:\/\//.test(text) || !URL.canParse(text)) {
    throw new Error(`${name} has to be a whole address such as https://cloud.example.org`)
  }
  return new URL(text)
}

/** What others in the building call this computer. */
function ownAddress(): string {
  const addresses = Object.values(networkInterfaces()).flatMap((found) => found ?? [])
  const inNetwork = addresses.find(
    ({ internal, family, address }) => !internal && family === 'IPv4' && isLocalNetwork(address),
  )
  return inNetwork?.address ?? '127.0.0.1'
}
