/*
 * Sends numbered commands to the browser and pairs the answers with the promises that wait for
 * them. `call` stores its promise and writes the message; `#read` cuts the incoming bytes into
 * messages for `#take`, which settles a promise or passes an event to the listener of its session.
 * Once a stream ends or fails, open calls are rejected and new ones refused.
 */
import type { Readable, Writable } from 'node:stream'

type Json = Record<string, unknown>
type EventListener = (method: string, params: Json) => void

interface Waiting {
  readonly sessionId?: string
  resolve(result: never): void
  reject(error: Error): void
}

/** Speaks to Chromium over its debugging pipe: JSON texts, each ended by a zero byte. */
export class Connection {
  readonly #input: Writable
  readonly #waiting = new Map<number, Waiting>()
  readonly #listeners = new Map<string, EventListener>()
  /**
   * The bytes of a message whose closing zero byte hasn't arrived yet.
   */
  #parts: Buffer[] = []
  #lastId = 0
  #isOpen = true
  /** Settles when Chromium has gone. */
  readonly closed: Promise<void>

  constructor(input: Writable, output: Readable) {
    this.#input = input
    this.closed = new Promise((resolve) => {
      // Can run twice, as `close` often follows `error`; by then the map is empty and the promise
      // settled.
      const end = () => {
        this.#isOpen = false
        for (const { reject } of this.#waiting.values()) reject(new Error('The browser has ended'))
        this.#waiting.clear()
        resolve()
      }
      output.on('data', (part: Buffer) => this.#read(part))
      output.on('close', end)
      output.on('error', end)
      input.on('error', end)
    })
  }

  get isOpen(): boolean {
    return this.#isOpen
  }

  call<Result = Json>(method: string, params: Json = {}, sessionId?: string): Promise<Result> {
    if (!this.#isOpen) return Promise.reject(new Error('The browser has ended'))
    const id = ++this.#lastId
    return new Promise<Result>((resolve, reject) => {
      // Stored before the write, so that an answer can't come before its entry.
      this.#waiting.set(id, { sessionId, resolve, reject })
      // JSON escapes zero characters inside strings, so the only zero byte is the one that ends
      // the message. An undefined `sessionId` is left out of the text.
      this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  /** Events of one attached page, or of the browser itself (empty text). */
  listen(sessionId: string, listener: EventListener): void {
    this.#listeners.set(sessionId, listener)
  }

  /** For a page that has ended: nobody answers its open calls any more. */
  forget(sessionId: string): void {
    this.#listeners.delete(sessionId)
    for (const [id, waiting] of this.#waiting) {
      if (waiting.sessionId !== sessionId) continue
      this.#waiting.delete(id)
      waiting.reject(new Error('The called page has ended'))
    }
  }

  #read(part: Buffer): void {
    let rest = part
    // One part can hold several messages or a piece of one: `A\0B\0C` hands on A and B and keeps C
    // for the next part.
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      this.#parts.push(rest.subarray(0, end))
      // Decoded only when complete, since a part can end in the middle of a character.
      const text = (this.#parts.length === 1 ? this.#parts[0] : Buffer.concat(this.#parts)).toString('utf8')
      this.#parts = []
      rest = rest.subarray(end + 1)
      this.#take(JSON.parse(text))
    }
    if (rest.length > 0) this.#parts.push(rest)
  }

  #take(message: {
    id?: number
    result?: Json
    error?: { message: string }
    method?: string
    params?: Json
    sessionId?: string
  }): void {
    if (message.id !== undefined) {
      // An answer to a call that `forget` has already rejected finds nothing here and is dropped.
      const waiting = this.#waiting.get(message.id)
      this.#waiting.delete(message.id)
      if (message.error) waiting?.reject(new Error(message.error.message))
      else waiting?.resolve(message.result as never)
    } else if (message.method) {
      this.#listeners.get(message.sessionId ?? '')?.(message.method, message.params ?? {})
    }
  }
}
