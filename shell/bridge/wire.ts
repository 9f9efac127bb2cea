// How values cross between the main process and a page. Used on both sides, so it knows neither Node nor the DOM.
// Most of a message is JSON. What JSON would lose is taken out first and noted in `marks`; byte arrays then
// travel beside the message, in pieces, and a large one doesn't hold up the messages after it. Long texts go before it,
// once.

type Path = (string | number)[]
type Mark =
  | { at: Path; kind: 'undefined' }
  | { at: Path; kind: 'number'; text: string }
  | { at: Path; kind: 'date'; time: number }
  | { at: Path; kind: 'bytes'; stream: number; isBuffer?: true }
  | { at: Path; kind: 'text'; number: number }

/** A value made ready for JSON. */
export interface Packed {
  readonly value: unknown
  readonly marks?: Mark[]
}

type Bytes = Uint8Array<ArrayBuffer>

const PIECE_LENGTH = 256 * 1024

/** In letters. Below it, a text is sent again sooner than it is looked up. */
const LONG_TEXT = 50_000
/** That each end of a connection keeps: the logos of a service, with photos in them, and its manuscript. Not much more. */
const MOST_LETTERS = 32_000_000

/** Takes what goes beside a message, and answers by which number the other end will find it. */
interface Ways {
  readonly sendBytes: (bytes: Uint8Array) => number
  readonly nameText: (text: string) => number
}

/** Collects what goes beside one message. */
export function pack(value: unknown, ways: Ways): Packed {
  const marks: Mark[] = []
  const packed = strip(value, [], marks, ways)
  return marks.length > 0 ? { value: packed, marks } : { value: packed }
}

function strip(value: unknown, at: Path, marks: Mark[], ways: Ways): unknown {
  if (typeof value === 'string' && value.length > LONG_TEXT && value.length < MOST_LETTERS) {
    marks.push({ at: [...at], kind: 'text', number: ways.nameText(value) })
    return null
  }
  if (value === undefined) {
    marks.push({ at: [...at], kind: 'undefined' })
    return null
  }
  if (typeof value === 'number' && !Number.isFinite(value)) {
    marks.push({ at: [...at], kind: 'number', text: String(value) })
    return null
  }
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Date) {
    marks.push({ at: [...at], kind: 'date', time: value.getTime() })
    return null
  }
  if (ArrayBuffer.isView(value)) {
    const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
    marks.push({ at: [...at], kind: 'bytes', stream: ways.sendBytes(bytes) })
    return null
  }
  if (value instanceof ArrayBuffer) {
    const stream = ways.sendBytes(new Uint8Array(value))
    marks.push({ at: [...at], kind: 'bytes', stream, isBuffer: true })
    return null
  }
  if ('toJSON' in value) return value

  // Copied only where something was taken out: most messages are plain throughout.
  let copy: Record<string | number, unknown> | undefined
  const source = value as Record<string | number, unknown>
  const isList = Array.isArray(value)
  const keys = isList ? value.keys() : Object.keys(value)
  for (const key of keys) {
    const part = source[key]
    // An absent field and an undefined one mean the same; in a list the place counts.
    if (part === undefined && !isList) continue
    at.push(key)
    const packed = strip(part, at, marks, ways)
    at.pop()
    if (packed === part) continue
    copy ??= (isList ? [...value] : { ...value }) as Record<string | number, unknown>
    copy[key] = packed
  }
  return copy ?? value
}

/** Needs all its byte arrays; without any, it answers at once. */
export function unpack(
  { value, marks }: Packed,
  takeBytes: (stream: number) => Promise<Uint8Array>,
  takeText: (number: number) => string,
): unknown {
  if (!marks) return value
  const root = { value }
  const put = ({ at }: Mark, part: unknown) => {
    const path = ['value', ...at]
    const key = path.pop() as string | number
    let holder: Record<string | number, unknown> = root
    for (const step of path) {
      // The message says where to go, but never into what it didn't bring along itself.
      if (!Object.hasOwn(holder, step)) throw new Error('A message is damaged')
      holder = holder[step] as Record<string | number, unknown>
    }
    Object.defineProperty(holder, key, { value: part, writable: true, enumerable: true, configurable: true })
  }
  const coming: Promise<void>[] = []
  for (const mark of marks) {
    if (mark.kind === 'undefined') put(mark, undefined)
    else if (mark.kind === 'number') put(mark, Number(mark.text))
    else if (mark.kind === 'date') put(mark, new Date(mark.time))
    else if (mark.kind === 'text') put(mark, takeText(mark.number))
    else {
      const arrived = takeBytes(mark.stream)
      coming.push(arrived.then((bytes) => put(mark, mark.isBuffer ? wholeBuffer(bytes) : bytes)))
    }
  }
  return coming.length > 0 ? Promise.all(coming).then(() => root.value) : root.value
}

function wholeBuffer({ buffer, byteOffset, byteLength }: Uint8Array): ArrayBufferLike {
  return byteLength === buffer.byteLength ? buffer : buffer.slice(byteOffset, byteOffset + byteLength)
}

/** A text that messages name from now on. */
export interface NewText {
  readonly type: 'text'
  readonly number: number
  readonly text: string
}

/**
 * The long texts that one end of a connection has told the other. A drawing is on every page, and a manuscript in every
 * copy of the programme: they go once, before the first message that has them. With the connection this is over, so that
 * nothing is ever named that isn't there.
 */
export class ToldTexts {
  readonly #numbers = new Map<string, number>()
  #letters = 0

  /** Numbers the long texts of one message. Those that the other end hasn't got are handed to `send` at once. */
  forMessage(send: (text: NewText) => void): (text: string) => number {
    if (this.#letters > MOST_LETTERS) this.clear()
    return (text) => {
      const known = this.#numbers.get(text)
      if (known) return known
      const number = this.#numbers.size + 1
      send({ type: 'text', number, text })
      this.#numbers.set(text, number)
      this.#letters += text.length
      return number
    }
  }

  clear(): void {
    this.#numbers.clear()
    this.#letters = 0
  }
}

/** What the other end has told on one connection. */
export class HeardTexts {
  readonly #texts = new Map<number, string>()

  hear({ number, text }: NewText): void {
    // The other end has begun anew.
    if (number === 1) this.#texts.clear()
    this.#texts.set(number, text)
  }

  take = (number: number): string => {
    const text = this.#texts.get(number)
    if (text === undefined) throw new Error('A message is damaged')
    return text
  }
}

/**
 * The byte arrays under way on one connection, in both directions. Each is sent as a header and then, without
 * anything in between, in pieces small enough not to keep the receiver busy for long.
 */
export class ByteStreams {
  readonly #arrived = new Map<number, Bytes>()
  readonly #awaited = new Map<number, { resolve(bytes: Uint8Array): void; reject(error: Error): void }>()
  #arriving?: { stream: number; bytes: Bytes; filled: number }
  #lastStream = 0

  /** Gives the array a number, and its header and pieces to `send`. */
  send(bytes: Uint8Array, send: (piece: Bytes) => void): number {
    const stream = ++this.#lastStream
    send(new Uint8Array(Float64Array.of(stream, bytes.length).buffer))
    for (let at = 0; at < bytes.length; at += PIECE_LENGTH) {
      send(bytes.subarray(at, at + PIECE_LENGTH) as Bytes)
    }
    return stream
  }

  receive(piece: Bytes): void {
    if (this.#arriving) {
      const { bytes, filled } = this.#arriving
      // Most arrays come in one piece, which then is the array.
      if (piece.length === bytes.length) this.#arriving.bytes = piece
      else bytes.set(piece, filled)
      this.#arriving.filled += piece.length
    } else {
      const [stream, length] = new Float64Array(new Uint8Array(piece).buffer)
      this.#arriving = { stream, bytes: new Uint8Array(length), filled: 0 }
    }
    const { stream, bytes, filled } = this.#arriving
    if (filled < bytes.length) return
    this.#arriving = undefined
    this.#arrived.set(stream, bytes)
    this.#handOver(stream)
  }

  take = (stream: number): Promise<Uint8Array> =>
    new Promise((resolve, reject) => {
      this.#awaited.set(stream, { resolve, reject })
      this.#handOver(stream)
    })

  /** The connection is lost, and with it whatever was under way. */
  clear(): void {
    for (const { reject } of this.#awaited.values()) reject(new Error('The connection was lost'))
    this.#awaited.clear()
    this.#arrived.clear()
    this.#arriving = undefined
  }

  #handOver(stream: number): void {
    const bytes = this.#arrived.get(stream)
    const awaited = this.#awaited.get(stream)
    if (!bytes || !awaited) return
    this.#arrived.delete(stream)
    this.#awaited.delete(stream)
    awaited.resolve(bytes)
  }
}
