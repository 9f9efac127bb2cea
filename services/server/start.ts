import { existsSync, mkdirSync, readdirSync, readFileSync, unwatchFile, watchFile } from 'node:fs'
import { createServer as createPlainServer, type Server } from 'node:http'
import { createServer as createSecureServer, type Server as SecureServer } from 'node:https'
import { join } from 'node:path'
import { keptSecret, newSecret } from '../accounts/tokens'
import { buildApp, keepTidy, openData } from '../app'
import { DamagedDatabase, databaseOf, hasDatabase, type PlatformDatabase, requireSound } from '../database'
import type { Platform } from '../platform'
import { FolderStore } from '../storage/folder-store'
import { newAdmission } from '../users/invitations'
import { comingDatabaseOf, objectsOf } from './copying'
import { localNetworkOnly, strangersLimits } from './gates'
import { LastRoom } from './last-room'
import type { ServerSettings } from './settings'

interface ServerOptions {
  /** the folder `resources` of the program: songs, Bible versions and backgrounds for everybody */
  readonly resourcesFolder: string
  /** Opens the control interface for tests, to requests that carry this secret. */
  readonly controlSecret?: string
}

export interface RunningServer {
  /** With this code somebody makes the first account; absent once there is one. */
  readonly firstInvitation?: string
  stop(): Promise<void>
}

const HOUR_SECONDS = 60 * 60
/** Longer than the largest film takes to be looked through. */
const SILENCE_MS = 10 * 60 * 1000

/** Starts the cloud platform for programs on other computers. */
export async function startServer(
  settings: ServerSettings,
  { resourcesFolder, controlSecret }: ServerOptions,
): Promise<RunningServer> {
  const { folder, url, tls, isBehindProxy, bucket } = settings
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  requireWhole(folder)
  const lastRoom = new LastRoom(folder)
  const database = openData(folder)
  try {
    requireSound(database)
    const platform: Platform = {
      database,
      folder,
      // Few need it, and it takes long to load.
      store: bucket
        ? new (await import('./bucket-store')).BucketStore(bucket)
        : new FolderStore(folder, database),
      url,
      // Nobody's: a sign-in takes a password here.
      appSecret: newSecret(),
      needsInvitation: true,
      accessTokenSeconds: HOUR_SECONDS,
      webServiceKey: keptSecret(database, 'webServiceKey'),
      songFolders: [join(folder, 'songs'), join(resourcesFolder, 'songs')],
      publishedFolder: join(resourcesFolder, 'published'),
    }
    const gates = [...(tls ? [] : [localNetworkOnly]), strangersLimits(), lastRoom.gate(database)]
    const app = buildApp(platform, { gates, controlSecret })
    // The proxy says whose request it is. Nobody else is believed.
    if (isBehindProxy) app.set('trust proxy', 'loopback, linklocal, uniquelocal')

    // A large file may take its time.
    const server = tls
      ? createSecureServer({ ...readCertificate(tls), requestTimeout: 0 }, app)
      : createPlainServer({ requestTimeout: 0 }, app)
    // Whoever closes the lid in the middle of a request never ends it, and some never mean to.
    server.setTimeout(SILENCE_MS)
    await listen(server, settings)
    const endWatching = tls && followCertificate(server as SecureServer, tls)
    const endTidying = keepTidy(platform)
    return {
      firstInvitation: firstInvitation(database),
      async stop() {
        endWatching?.()
        endTidying()
        const closed = new Promise((resolve) => server.close(resolve))
        server.closeAllConnections()
        await closed
        database.close()
      },
    }
  } catch (error) {
    database.close()
    throw error
  }
}

/** Files without their database, or a restore that was cut off: an empty platform would take their place for good. */
function requireWhole(folder: string): void {
  if (hasDatabase(folder)) return
  const hasFiles = existsSync(objectsOf(folder)) && readdirSync(objectsOf(folder)).length > 0
  const traces = [comingDatabaseOf(folder), `${databaseOf(folder)}-wal`]
  if (hasFiles || traces.some((path) => existsSync(path)))
    throw new DamagedDatabase(`the database of the platform in ${folder} is missing`)
}

/** Other programs know this port: when it is taken, another one would be of no use to them. */
function listen(server: Server, { host, port }: ServerSettings): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      const reason = {
        EADDRINUSE: 'is taken: end what uses it, or choose another one with PLATFORM_LISTEN',
        EACCES: 'is kept for services of the system: start the platform as one, or choose a port above 1023',
      }[error.code ?? '']
      reject(reason ? new Error(`port ${port} ${reason}`) : error)
    })
    server.listen(port, host, resolve)
  })
}

type Tls = NonNullable<ServerSettings['tls']>

const readCertificate = ({ certificate, key }: Tls) => ({
  cert: readFileSync(certificate),
  key: readFileSync(key),
})

/** Certificates are renewed every few weeks. Nobody should have to start anything anew for that. */
function followCertificate(server: SecureServer, tls: Tls): () => void {
  const takeOver = () => {
    try {
      server.setSecureContext(readCertificate(tls))
    } catch (error) {
      // One of the two files may still be the old one; the other's change follows.
      console.error('[platform] the new certificate could not be read yet:', (error as Error).message)
    }
  }
  for (const file of [tls.certificate, tls.key])
    watchFile(file, { interval: 60_000, persistent: false }, takeOver)
  return () => {
    for (const file of [tls.certificate, tls.key]) unwatchFile(file, takeOver)
  }
}

function firstInvitation(database: PlatformDatabase): string | undefined {
  if (database.prepare('SELECT 1 FROM users').get()) return undefined
  const known = database
    .prepare<[string], string>('SELECT code FROM admissions WHERE expires_at > ?')
    .pluck()
    .get(new Date().toISOString())
  return known ?? newAdmission(database)
}
