import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { WebSocketServer } from 'ws'
import type { Hello } from './messages'
import type { PageLink } from './page-link'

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
    // The browser's start doesn't wait for it.
    const { WebSocketServer } = await import('ws')
    const server = new WebSocketServer({
      host: '127.0.0.1',
      port: 0,
      maxPayload: LONGEST_MESSAGE,
      perMessageDeflate: false,
      verifyClient: ({ req }: { req: IncomingMessage }) => this.#recognise(req) !== undefined,
    })
    await new Promise<void>((resolve, reject) => {
      server.once('listening', resolve)
      server.once('error', reject)
    })
    server.on('connection', (socket, request) => {
      socket.on('error', () => socket.terminate())
      const page = this.#recognise(request)
      if (page) page.link.connect(socket, page.hello)
      else socket.terminate()
    })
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

  /** Strangers are turned away at the door: nothing of what they send is read. */
  #recognise({ url = '', headers }: IncomingMessage): { link: PageLink; hello: Hello } | undefined {
    const hello = Object.fromEntries(new URLSearchParams(url.split('?')[1])) as unknown as Hello
    const entry = this.#links.get(hello.secret)
    return entry && entry.origin === headers.origin ? { link: entry.link, hello } : undefined
  }
}

export const bridgeServer = new BridgeServer()
