import { mkdirSync, renameSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { keptSecret, newSecret } from './accounts/tokens'
import { buildApp, keepTidy, openData } from './app'
import { DamagedDatabase, databaseOf, type PlatformDatabase, readSetting, writeSetting } from './database'
import { loopbackNamesOnly } from './http'
import type { Platform } from './platform'
import { FolderStore } from './storage/folder-store'

export interface LocalServicesOptions {
  /** Everything the services keep lives in this folder. */
  readonly folder: string
  /** Where to listen; 0 or absent: where they listened last time. A taken port is stepped over. */
  readonly port?: number
  /** What the app proves itself with; without it nobody can approve a sign-in in the browser. */
  readonly appSecret?: string
  /** Opens the control interface for tests, to requests that carry this secret. */
  readonly controlSecret?: string
  /** Song files that ship with the app; a church's own lie in the folder `songs` of the services. */
  readonly songFolder?: string
  /** Backgrounds and Bible versions to publish: the folders `image`, `video` and `bible`. */
  readonly publishedFolder?: string
}

export interface LocalServices {
  /** The cloud platform's address. */
  readonly url: string
  /** The address of the web service with songs, Bibles and backgrounds. */
  readonly webServiceUrl: string
  /** What the web service wants to see in the header `x-api-key`. */
  readonly webServiceKey: string
  stop(): Promise<void>
}

const HOST = '127.0.0.1'
// Below the range that operating systems hand out for outgoing connections, so it is rarely taken by chance.
const FIRST_PORT = 18456
const PORTS_TO_TRY = 20
const HOUR_SECONDS = 60 * 60

/** Starts the cloud platform and the web service on this computer, reachable from this computer only. */
export async function startLocalServices({
  folder,
  port,
  appSecret = newSecret(),
  controlSecret,
  songFolder,
  publishedFolder = join(folder, 'published'),
}: LocalServicesOptions): Promise<LocalServices> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const database = openOwnData(folder)
  // A large file may take its time.
  const server = createServer({ requestTimeout: 0 })
  try {
    const lastPort = Number(readSetting(database, 'port'))
    const firstPort = port || lastPort || FIRST_PORT
    const url = `http://${HOST}:${await listen(server, firstPort)}`
    const newPort = new URL(url).port
    // Other programs may have been told the old address.
    if (lastPort && Number(newPort) !== lastPort)
      console.warn(`[cloud] port ${lastPort} is taken: now at ${url}`)
    writeSetting(database, 'port', newPort)
    const platform: Platform = {
      database,
      folder,
      store: new FolderStore(folder, database),
      url,
      appSecret,
      needsInvitation: false,
      accessTokenSeconds: HOUR_SECONDS,
      webServiceKey: keptSecret(database, 'webServiceKey'),
      songFolders: [join(folder, 'songs'), ...(songFolder ? [songFolder] : [])],
      publishedFolder,
    }
    server.on('request', buildApp(platform, { gates: [loopbackNamesOnly], controlSecret }))
    const endTidying = keepTidy(platform)
    return {
      url,
      webServiceUrl: url,
      webServiceKey: platform.webServiceKey,
      async stop() {
        endTidying()
        const closed = new Promise((resolve) => server.close(resolve))
        server.closeAllConnections()
        await closed
        database.close()
      },
    }
  } catch (error) {
    server.close()
    database.close()
    throw error
  }
}

/**
 * At a person's own computer nobody keeps copies of it or could bring one back: a damaged database is kept aside and a
 * new one begun, or they could never sign in again.
 */
function openOwnData(folder: string): PlatformDatabase {
  try {
    return openData(folder)
  } catch (error) {
    if (!(error instanceof DamagedDatabase)) throw error
    const path = databaseOf(folder)
    const keptAs = `${path}.damaged`
    console.error(`[cloud] ${error.message}; it is kept as ${keptAs}`)
    renameSync(path, keptAs)
    for (const ending of ['-wal', '-shm']) rmSync(path + ending, { force: true })
    return openData(folder)
  }
}

/** Takes the first free port from the given one on; when a whole stretch is taken, any free one. */
async function listen(server: Server, firstPort: number): Promise<number> {
  const candidates = Array.from({ length: PORTS_TO_TRY }, (_, step) => firstPort + step).filter(
    (port) => port < 65536,
  )
  for (const port of [...candidates, 0]) {
    if (await tryPort(server, port)) return (server.address() as AddressInfo).port
  }
  throw new Error('No free port for the local services')
}

function tryPort(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const onError = (error: NodeJS.ErrnoException) => {
      server.off('listening', onListening)
      // EACCES: some systems keep stretches of ports to themselves.
      if (error.code === 'EADDRINUSE' || error.code === 'EACCES') resolve(false)
      else reject(error)
    }
    const onListening = () => {
      server.off('error', onError)
      resolve(true)
    }
    server.once('error', onError).once('listening', onListening).listen(port, HOST)
  })
}
