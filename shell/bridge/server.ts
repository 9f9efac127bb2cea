import type { AddressInfo } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Hello } from './messages'
import type { PageLink } from './page-link'

const HELLO_LIMIT_MS = 5000
/** A whole programme with its pictures inside, as text. */
const LONGEST_MESSAGE = 512 * 1024 * 1024

interface Entry {
  readonly link: PageLink
  origin: string
}

/** Where pages connect to: the loopback interface only, and nobody without a window's secret. */
class BridgeServer {
  #server?: WebSocketServer
  readonly #links = new Map<string, Entry>()

  async start(): Promise<void> {
    const server = new WebSocketServer({
      host: '127.0.0.1',
      port: 0,
      maxPayload: LONGEST_MESSAGE,
      perMessageDeflate: false,
    })
    await new Promise<void>((resolve, reject) => {
      server.once('listening', resolve)
      server.once('error', reject)
    })
    server.on('connection', (socket, request) => this.#greet(socket, request.headers.origin))
    server.on('error', (error) => console.error('The bridge to the pages failed:', error))
    this.#server = server
  }

  get address(): string {
    const { port } = (this.#server as WebSocketServer).address() as AddressInfo
    return `ws://127.0.0.1:${port}`
  }

  /** `pageAddress` is where the window's page comes from; no other origin is let in. */
  admit(link: PageLink, pageAddress: string): void {
    const { protocol, origin } = new URL(pageAddress)
    this.#links.set(link.secret, { link, origin: protocol === 'file:' ? 'file://' : origin })
  }

  dismiss(link: PageLink): void {
    this.#links.delete(link.secret)
    link.reset()
  }

  stop(): void {
    for (const socket of this.#server?.clients ?? []) socket.terminate()
    this.#server?.close()
  }

  #greet(socket: WebSocket, origin: string | undefined): void {
    const tooLate = setTimeout(() => socket.terminate(), HELLO_LIMIT_MS)
    socket.on('error', () => socket.terminate())
    socket.once('message', (data) => {
      clearTimeout(tooLate)
      const hello = readHello(String(data))
      const entry = hello && this.#links.get(hello.secret)
      if (!entry || entry.origin !== origin) socket.close(1008, 'Not admitted')
      else entry.link.connect(socket, hello)
    })
    socket.once('close', () => clearTimeout(tooLate))
  }
}

function readHello(text: string): Hello | undefined {
  try {
    const { secret, carries, pair } = JSON.parse(text)
    return typeof secret === 'string' ? { secret, carries, pair } : undefined
  } catch {
    return undefined
  }
}

export const bridgeServer = new BridgeServer()
