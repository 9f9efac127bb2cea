import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { WebContents } from '../web-contents'
import { answerRequest, deliverMessage } from './ipc-main'
import {
  type Failure,
  type Hello,
  type MainMessage,
  MORE_FOLLOWS,
  type PageMessage,
  PIECE_TAKEN,
} from './messages'
import { ByteStreams, pack, unpack } from './wire'

const TEXT_PART_LENGTH = 100_000

/** The main process's end of the bridge to one window's page. */
export class PageLink {
  readonly secret = randomBytes(32).toString('hex')
  readonly #page: WebContents
  readonly #streams = new ByteStreams()
  #pair?: string
  #messages?: WebSocket
  #bytes?: WebSocket
  /** Pushes for a page that is still loading; it gets them in order once it has connected. */
  #waitingTexts: string[] = []
  #waitingPieces: Uint8Array[] = []

  constructor(page: WebContents) {
    this.#page = page
  }

  push(channel: string, args: unknown[]): void {
    const text = this.#write({ type: 'push', channel }, args)
    const socket = this.#messages
    // One that is closing belongs to the document before a reload.
    if (socket && socket.readyState === socket.OPEN) sendText(socket, text)
    else this.#waitingTexts.push(text)
  }

  /** The two connections of a page come in any order, also after its first message has arrived. */
  connect(socket: WebSocket, { carries, pair }: Hello): void {
    if (pair !== this.#pair) this.#disconnect()
    this.#pair = pair
    if (carries === 'messages') {
      this.#messages = socket
      listen(socket, (data) => this.#take(socket, JSON.parse(String(data)) as PageMessage))
      for (const text of this.#waitingTexts.splice(0)) sendText(socket, text)
    } else {
      this.#bytes = socket
      listen(socket, (piece) => {
        this.#streams.receive(piece)
        socket.send(PIECE_TAKEN)
      })
      for (const piece of this.#waitingPieces.splice(0)) socket.send(piece)
    }
    // One is no use without the other: the page then opens a new pair.
    socket.on('close', () => {
      if (pair === this.#pair) this.#disconnect()
    })
  }

  /** The page has gone: what was meant for it is dropped. */
  reset(): void {
    this.#disconnect()
    this.#waitingTexts = []
    this.#waitingPieces = []
  }

  #disconnect(): void {
    this.#pair = undefined
    // They belong to a message that has been sent, and has been lost.
    if (this.#messages) this.#waitingPieces = []
    this.#messages?.terminate()
    this.#bytes?.terminate()
    this.#messages = undefined
    this.#bytes = undefined
    this.#streams.clear()
  }

  #take(socket: WebSocket, message: PageMessage): void {
    const args = unpack(message, this.#streams.take)
    if (args instanceof Promise) {
      args.then(
        (complete) => this.#dispatch(socket, message, complete),
        () => {}, // The page has gone before its bytes arrived.
      )
    } else this.#dispatch(socket, message, args as unknown[])
  }

  #dispatch(socket: WebSocket, message: PageMessage, args: unknown[]): void {
    if (message.type === 'send') {
      deliverMessage(this.#page, message.channel, args)
      return
    }
    const { id, channel } = message
    const answer = (write: () => string) => {
      // The answer is for the document that asked, not for one loaded meanwhile.
      if (socket === this.#messages) sendText(socket, write())
    }
    answerRequest(this.#page, channel, args)
      .then((result) => answer(() => this.#write({ type: 'reply', id }, result)))
      .catch((error) => {
        const failure = describeFailure(error)
        answer(() => JSON.stringify({ type: 'failure', id, ...failure } satisfies MainMessage))
      })
  }

  #write(message: { type: 'reply'; id: number } | { type: 'push'; channel: string }, value: unknown): string {
    const packed = pack(value, (bytes) =>
      this.#streams.send(bytes, (piece) => {
        if (this.#bytes) this.#bytes.send(piece)
        else this.#waitingPieces.push(piece)
      }),
    )
    return JSON.stringify({ ...message, ...packed })
  }
}

/** Pages decide by the code: a message is for people, and worded for them. */
function describeFailure(error: unknown): Failure {
  if (!(error instanceof Error)) return { message: String(error) }
  const { message, code, said } = error as Error & Partial<Failure>
  return { message, ...(typeof code === 'string' && { code }), ...(said !== undefined && { said }) }
}

/** The browser reads a text in one go, and the page stands still meanwhile: a long one comes in parts. */
function sendText(socket: WebSocket, text: string): void {
  let start = 0
  while (text.length - start > TEXT_PART_LENGTH) {
    let end = start + TEXT_PART_LENGTH
    // Half a character would not arrive.
    if (/[\ud800-\udbff]/.test(text[end - 1])) end -= 1
    socket.send(MORE_FOLLOWS + text.slice(start, end))
    start = end
  }
  socket.send(text.slice(start))
}

/** A page that sends what can't be read is disconnected; it must not be able to end the program. */
function listen(socket: WebSocket, take: (data: Buffer<ArrayBuffer>) => void): void {
  socket.on('message', (data) => {
    try {
      take(data as Buffer<ArrayBuffer>)
    } catch (error) {
      console.error('A page sent something unreadable:', error)
      socket.terminate()
    }
  })
}
