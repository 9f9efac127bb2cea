import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { WebSocketServer } from 'ws'
import { PHONE_PORT } from '../../bridge/phones/requests'
import type { SyncServerStatus } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { logDetail } from '../log-detail'
import {
  acceptPhone,
  callPhones,
  countPhones,
  dismissPhones,
  getTrustedConnections,
  listFollowedOutputs,
} from './hub'
import { getLocalIPAddress } from './lan-address'
import { changePassword, getPassword, networkOf } from './password'
import { createRoutes } from './routes'
import { isFromThisNetwork } from './visitors'

const CALL_INTERVAL_MS = 30_000
/** Phones only send short commands. */
const LONGEST_MESSAGE_BYTES = 16 * 1024
/** A connection over which nothing has moved for so long has lost its phone. */
const SILENCE_MS = 2 * 60_000
/** More than a full hall needs, and fewer than the system gives to a program that has files to open, too. */
const MOST_CONNECTIONS = 2000
/** No device takes the place of all others. A whole hall may be behind one, on a network of its own. */
const MOST_FROM_ONE_DEVICE = 500
const HEADERS_MS = 10_000
/** Browsers wait for the answer before they ask again on the same connection. */
const MOST_UNANSWERED = 3

/** There from the start until the server has closed: while it is, the service runs. */
let httpServer: Server | null = null
let currentPort = PHONE_PORT

export function getStatus(): SyncServerStatus {
  return {
    isRunning: httpServer !== null,
    port: currentPort,
    // Chosen anew each time: the computer may have changed its network.
    serverUrl: httpServer && `http://${getLocalIPAddress()}:${currentPort}`,
    connectedClients: countPhones(),
    followedOutputs: listFollowedOutputs(),
    password: getPassword(),
  }
}

/** Lets phones in. Fails when the service runs already, or with the system's reason when the port can't be had. */
export async function startSyncServer(port = PHONE_PORT, password = ''): Promise<SyncServerStatus> {
  if (httpServer) throw new KnownFailure(say('phone-service-runs'))
  currentPort = port
  changePassword(password)
  const patience = { headersTimeout: HEADERS_MS, connectionsCheckingInterval: HEADERS_MS / 2 }
  const server = createServer(patience, oneByOne(createRoutes()))
  httpServer = server
  // A whole programme may take its time on a slow network, as long as it comes.
  server.requestTimeout = 0
  server.timeout = SILENCE_MS
  server.on('connection', keepRoomForOthers())

  const hub = new WebSocketServer({
    noServer: true,
    maxPayload: LONGEST_MESSAGE_BYTES,
    verifyClient: ({ req }, answer) => answer(isFromThisNetwork(req), 403),
  })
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
  logDetail('[Sync] 服务已启动:', status.serverUrl)
  return status
}

/** Thousands of requests in one breath would all be begun before the operator's next key. */
function oneByOne(answer: RequestListener): RequestListener {
  const unanswered = new WeakMap<Socket, number>()
  return (request, response) => {
    const { socket } = request
    if (socket.destroyed) return
    const count = (unanswered.get(socket) ?? 0) + 1
    if (count > MOST_UNANSWERED) {
      socket.destroy()
      return
    }
    unanswered.set(socket, count)
    response.once('close', () => unanswered.set(socket, (unanswered.get(socket) ?? 1) - 1))
    answer(request, response)
  }
}

function keepRoomForOthers(): (socket: Socket) => void {
  const connections = new Map<string, Set<Socket>>()
  let count = 0
  return (socket) => {
    const device = networkOf(socket.remoteAddress ?? '')
    const own = connections.get(device) ?? new Set()
    connections.set(device, own.add(socket))
    count++
    socket.once('close', () => {
      count--
      own.delete(socket)
      if (own.size === 0) connections.delete(device)
    })
    if (own.size > MOST_FROM_ONE_DEVICE) socket.destroy()
    else if (count > MOST_CONNECTIONS) findLeastMissed([...connections.values()])?.destroy()
  }
}

/** Somebody may fill all places from many addresses: the latest stranger goes of the device that has most of them. */
function findLeastMissed(devices: readonly ReadonlySet<Socket>[]): Socket | undefined {
  const trusted = getTrustedConnections()
  const strangers = devices.map((sockets) => [...sockets].filter((socket) => !trusted.has(socket)))
  return strangers.reduce((most, own) => (own.length > most.length ? own : most)).at(-1)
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
    logDetail('[Sync] 服务已停止')
  }
}
