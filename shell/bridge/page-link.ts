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
import { ByteStreams, HeardTexts, type NewText, pack, ToldTexts, unpack } from './wire'

const TEXT_PART_LENGTH = 100_000

type Question = Exclude<PageMessage, NewText>

/** The main process's end of the bridge to one window's page. */
export class PageLink {
  readonly secret = randomBytes(32).toString('hex')
  readonly #page: WebContents
  readonly #streams = new ByteStreams()
  readonly #told = new ToldTexts()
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
    // One that is closing belongs to the document before a reload, and so does all that was told there.
    if (this.#messages && this.#messages.readyState !== this.#messages.OPEN) this.#disconnect()
    this.#send({ type: 'push', channel }, args)
  }

  /** The two connections of a page come in any order, also after its first message has arrived. */
  connect(socket: WebSocket, { carries, pair }: Hello): void {
    if (pair !== this.#pair) this.#disconnect()
    this.#pair = pair
    if (carries === 'messages') {
      this.#messages = socket
      const heard = new HeardTexts()
      listen(socket, (data) => {
        const message = JSON.parse(String(data)) as PageMessage
        if (message.type === 'text') heard.hear(message)
        else this.#take(socket, message, heard)
      })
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
    this.#told.clear()
  }

  #take(socket: WebSocket, message: Question, heard: HeardTexts): void {
    const args = unpack(message, this.#streams.take, heard.take)
    if (args instanceof Promise) {
      args.then(
        (complete) => this.#dispatch(socket, message, complete),
        () => {}, // The page has gone before its bytes arrived.
      )
    } else this.#dispatch(socket, message, args as unknown[])
  }

  #dispatch(socket: WebSocket, message: Question, args: unknown[]): void {
    if (message.type === 'send') {
      deliverMessage(this.#page, message.channel, args)
      return
    }
    const { id, channel } = message
    // The answer is for the document that asked, not for one loaded meanwhile.
    const isAwaited = () => socket === this.#messages
    answerRequest(this.#page, channel, args)
      .then((result) => isAwaited() && this.#send({ type: 'reply', id }, result))
      .catch((error) => isAwaited() && this.#tell({ type: 'failure', id, ...describeFailure(error) }))
  }

  #send(message: { type: 'reply'; id: number } | { type: 'push'; channel: string }, value: unknown): void {
    const packed = pack(value, {
      sendBytes: (bytes) =>
        this.#streams.send(bytes, (piece) => {
          if (this.#bytes) this.#bytes.send(piece)
          else this.#waitingPieces.push(piece)
        }),
      nameText: this.#told.forMessage((text) => this.#tell(text)),
    })
    this.#tell({ ...message, ...packed })
  }

  #tell(message: MainMessage): void {
    const text = JSON.stringify(message)
    if (this.#messages) sendText(this.#messages, text)
    else this.#waitingTexts.push(text)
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
