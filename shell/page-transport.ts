// The page's side of the bridge. A preload program bundles this file; the shell starts that program with the
// address and secret of its window in a closure of its own.
import {
  type Failure,
  type Hello,
  type MainMessage,
  MORE_FOLLOWS,
  type PageMessage,
  PIECE_TAKEN,
  type TransportStart,
} from './bridge/messages'
import { ByteStreams, HeardTexts, pack, ToldTexts, unpack } from './bridge/wire'

type Listener = (...args: unknown[]) => void

/** For a preload program: everything a page can say to the main process and hear from it. */
export interface Transport {
  /**
   * Completes with the handler's reply; fails with an Error that has the message of the handler's, its code and what
   * else it has said for pages. Byte arrays are read while they travel, here and in `send`: don't write to one you have
   * handed over.
   */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Each call makes a registration of its own; the returned function removes just that one. */
  on(channel: string, listener: Listener): () => void
  /** Removes every registration on the channel. */
  off(channel: string): void
  /** Plain data the main process supplied for the start of the page. */
  readonly values: Readonly<Record<string, unknown>>
}

declare const __shell: TransportStart

const LONGEST_PAUSE_MS = 1000
/** The browser copies whatever is sent, and is several times slower when it has to find memory for all at once. */
const PIECES_ON_THE_WAY = 4

/** Connects to the main process. What is said before the connection stands waits for it. */
export function openTransport(start: TransportStart = __shell): Transport {
  const listeners = new Map<string, { listener: Listener }[]>()
  const requests = new Map<number, { resolve(reply: unknown): void; reject(error: Error): void }>()
  const streams = new ByteStreams()
  const told = new ToldTexts()
  let heard = new HeardTexts()
  let lastRequest = 0
  let pause = 50
  let messages: Line<string>
  let bytes: Line<Uint8Array<ArrayBuffer>>

  function connect(): void {
    const pair = String(Math.random())
    heard = new HeardTexts()
    messages = openLine(
      start,
      { carries: 'messages', pair },
      messages?.waiting,
      joinParts((text) => take(JSON.parse(text))),
      lose,
    )
    bytes = openLine(
      start,
      { carries: 'bytes', pair },
      bytes?.waiting,
      (data) => streams.receive(new Uint8Array(data as ArrayBuffer)),
      lose,
    )
  }

  function lose(): void {
    // What was never sent still waits for the next connection; of the rest nobody knows how far it came.
    if (messages.hasSent() || bytes.hasSent()) {
      for (const { reject } of requests.values()) reject(new Error('The connection to the program was lost'))
      requests.clear()
      messages.waiting.length = 0
      bytes.waiting.length = 0
      told.clear()
    }
    messages.close()
    bytes.close()
    streams.clear()
    setTimeout(connect, pause)
    pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
  }

  const write = (message: object, args: unknown[]) => {
    const packed = pack(args, {
      sendBytes: (array) => streams.send(array, bytes.send),
      nameText: told.forMessage((text) => messages.send(JSON.stringify(text))),
    })
    messages.send(JSON.stringify({ ...message, ...packed } as PageMessage))
  }

  // Pushes keep their order, also when one of them still waits for its byte arrays; and none comes before the
  // page's scripts have run and can listen.
  let pushes: Promise<unknown> | undefined = new Promise((resolve) => {
    if (document.readyState !== 'loading') resolve(undefined)
    else document.addEventListener('DOMContentLoaded', () => setTimeout(resolve), { once: true })
  })

  function take(message: MainMessage): void {
    pause = 50
    if (message.type === 'text') {
      heard.hear(message)
      return
    }
    if (message.type === 'push') {
      takePush(message)
      return
    }
    const request = requests.get(message.id)
    requests.delete(message.id)
    if (message.type === 'failure') request?.reject(toError(message))
    else request?.resolve(unpack(message, streams.take, heard.take))
  }

  function takePush(message: MainMessage & { type: 'push' }): void {
    const args = unpack(message, streams.take, heard.take)
    if (!pushes && !(args instanceof Promise)) {
      deliver(message.channel, args as unknown[])
      return
    }
    const delivered: Promise<unknown> = Promise.all([args, pushes])
      .then(([complete]) => deliver(message.channel, complete as unknown[]))
      .catch(() => {}) // Its bytes were lost with the connection.
      .then(() => {
        if (pushes === delivered) pushes = undefined
      })
    pushes = delivered
  }

  function deliver(channel: string, args: unknown[]): void {
    for (const { listener } of listeners.get(channel) ?? []) {
      try {
        listener(...args)
      } catch (error) {
        // Shows up like any error of the page, and the other listeners still get the event.
        reportError(error)
      }
    }
  }

  connect()

  return {
    values: start.values,
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastRequest
        write({ type: 'request', id, channel }, args)
        requests.set(id, { resolve, reject })
      }),
    send: (channel, ...args) => write({ type: 'send', channel }, args),
    on(channel, listener) {
      const entry = { listener }
      listeners.set(channel, [...(listeners.get(channel) ?? []), entry])
      return () => {
        const rest = (listeners.get(channel) ?? []).filter((other) => other !== entry)
        listeners.set(channel, rest)
      }
    },
    off: (channel) => void listeners.delete(channel),
  }
}

const toError = ({ message, code, said }: Failure) =>
  Object.assign(new Error(message), code !== undefined && { code }, said !== undefined && { said })

/** Long messages come in parts. */
function joinParts(take: (text: string) => void): (data: unknown) => void {
  let parts = ''
  return (data) => {
    const text = data as string
    if (text.startsWith(MORE_FOLLOWS)) {
      parts += text.slice(MORE_FOLLOWS.length)
      return
    }
    const complete = parts + text
    parts = ''
    take(complete)
  }
}

interface Line<Data> {
  /** What was said before the line stood, or before there was room for it. */
  readonly waiting: Data[]
  hasSent(): boolean
  send(data: Data): void
  close(): void
}

function openLine<Data extends string | Uint8Array<ArrayBuffer>>(
  { address, secret }: TransportStart,
  hello: Omit<Hello, 'secret'>,
  waiting: Data[] = [],
  receive: (data: unknown) => void,
  lose: () => void,
): Line<Data> {
  const socket = new WebSocket(`${address}?${new URLSearchParams({ secret, ...hello })}`)
  socket.binaryType = 'arraybuffer'
  let isOpen = false
  let hasSent = false
  let room = hello.carries === 'bytes' ? PIECES_ON_THE_WAY : Number.POSITIVE_INFINITY

  const sendWaiting = () => {
    while (isOpen && room > 0 && waiting.length > 0) {
      socket.send(waiting.shift() as Data)
      hasSent = true
      room -= 1
    }
  }
  socket.onopen = () => {
    isOpen = true
    sendWaiting()
  }
  socket.onmessage = ({ data }) => {
    if (data === PIECE_TAKEN) {
      room += 1
      sendWaiting()
    } else receive(data)
  }
  socket.onclose = lose
  return {
    waiting,
    hasSent: () => hasSent,
    send(data) {
      waiting.push(data)
      sendWaiting()
    },
    close() {
      isOpen = false
      socket.onclose = null
      socket.onmessage = null
      socket.close()
    },
  }
}
