import { once } from 'node:events'
import { WebSocket } from 'ws'

export type Message = Readonly<Record<string, unknown>>

/** A phone as the service sees it: a connection that remembers what it was sent. */
export class TestPhone {
  readonly received: Message[] = []

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', (frame) => this.received.push(JSON.parse(String(frame))))
    // The end of the service may reach it in the middle of something.
    socket.on('error', () => {})
  }

  static async connect(port: number, path = '/any/path'): Promise<TestPhone> {
    const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`)
    const phone = new TestPhone(socket)
    await once(socket, 'open')
    return phone
  }

  send(message: Message | string | Buffer): void {
    const isPlain = typeof message === 'string' || Buffer.isBuffer(message)
    this.socket.send(isPlain ? message : JSON.stringify(message))
  }

  /** What has come since the last call, once nothing is on its way any more. */
  async takes(): Promise<Message[]> {
    // The service answers in order, so after this answer everything before it is here.
    this.socket.ping()
    await once(this.socket, 'pong')
    return this.received.splice(0)
  }

  /** Waits for the next message of a type. */
  async gets(type: string): Promise<Message> {
    for (;;) {
      const index = this.received.findIndex((message) => message.type === type)
      if (index >= 0) return this.received.splice(0, index + 1)[index]
      await once(this.socket, 'message')
    }
  }

  get isOpen(): boolean {
    return this.socket.readyState === WebSocket.OPEN
  }

  async closed(): Promise<{ code: number; reason: string }> {
    const [code, reason] = await once(this.socket, 'close')
    return { code, reason: String(reason) }
  }

  leave(): void {
    this.socket.terminate()
  }
}
