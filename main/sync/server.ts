import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import type { SyncServerStatus } from '../../bridge/records'
import { acceptPhone, callPhones, countPhones, dismissPhones } from './hub'
import { getLocalIPAddress } from './lan-address'
import { changePassword, getPassword } from './password'
import { createRoutes } from './routes'

const DEFAULT_PORT = 3456
const CALL_INTERVAL_MS = 30_000
/** Phones only send short commands. */
const LONGEST_MESSAGE_BYTES = 16 * 1024
/** A connection over which nothing has moved for so long has lost its phone. */
const SILENCE_MS = 2 * 60_000

/** There from the start until the server has closed: while it is, the service runs. */
let httpServer: Server | null = null
let currentPort = DEFAULT_PORT

export function getStatus(): SyncServerStatus {
  return {
    isRunning: httpServer !== null,
    port: currentPort,
    // Chosen anew each time: the computer may have changed its network.
    serverUrl: httpServer && `http://${getLocalIPAddress()}:${currentPort}`,
    connectedClients: countPhones(),
    password: getPassword(),
  }
}

/** Lets phones in. Fails when the service runs already, or with the system's reason when the port can't be had. */
export async function startSyncServer(port = DEFAULT_PORT, password = ''): Promise<SyncServerStatus> {
  if (httpServer) throw new Error('服务器已在运行')
  currentPort = port
  changePassword(password)
  const server = createServer(createRoutes())
  httpServer = server
  // A whole programme may take its time on a slow network, as long as it comes.
  server.requestTimeout = 0
  server.timeout = SILENCE_MS

  const hub = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE_BYTES })
  server.on('upgrade', (request, socket, head) => hub.handleUpgrade(request, socket, head, acceptPhone))
  const calls = setInterval(callPhones, CALL_INTERVAL_MS).unref()
  server.once('close', () => clearInterval(calls))

  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject)
      server.listen(port, () => {
        server.off('error', reject)
        resolve()
      })
    })
  } catch (error) {
    console.error('[Sync] 服务器错误:', error)
    clearInterval(calls)
    httpServer = null
    throw error
  }
  // Asked for 0, the system has chosen one.
  currentPort = (server.address() as AddressInfo).port
  server.on('error', (error) => console.error('[Sync] 服务器错误:', error))
  const status = getStatus()
  console.log('[Sync] 服务已启动:', status.serverUrl)
  return status
}

/** What phones were shown is kept for the next start. */
export async function stopSyncServer(): Promise<void> {
  const server = httpServer
  if (!server) return
  dismissPhones()
  await new Promise((resolve) => {
    server.close(resolve)
    // Without this a phone that plays a film would keep the service from stopping.
    server.closeAllConnections()
  })
  if (httpServer === server) {
    httpServer = null
    console.log('[Sync] 服务已停止')
  }
}
