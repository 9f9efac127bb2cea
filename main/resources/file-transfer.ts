import { open, stat, writeFile } from 'node:fs/promises'
import { get as getPlain, type IncomingMessage } from 'node:http'
import { get as getSecure } from 'node:https'

const MOST_REDIRECTS = 5

export interface Transfer {
  readonly url: string
  /** What lies here already is taken for the beginning of the file, and only the rest is asked for. */
  readonly path: string
  readonly signal: AbortSignal
  /** Gives up after this time without any traffic. */
  readonly idleTimeoutMs: number
  /** The file has moved: later attempts had better begin there. */
  onMoved(url: string): void
  /** The file's bytes so far and in all (0: unknown), at the start and after every chunk. */
  onReceived(bytes: number, totalBytes: number): void
}

/** Fetches a file from a web address. Fails unless all of it has arrived; what did arrive stays for the next attempt. */
export async function transferFile(transfer: Transfer): Promise<void> {
  const { path, onReceived } = transfer
  const held = await stat(path).then(
    ({ size }) => size,
    () => 0,
  )
  const { response, offset } = await ask(transfer, held)
  const length = Number(response.headers['content-length'] ?? 0)
  const total = length > 0 ? offset + length : 0
  const file = await open(path, offset > 0 ? 'a' : 'w')
  try {
    await writeFile(
      file,
      counted(response, offset, (bytes) => onReceived(bytes, total)),
      { signal: transfer.signal },
    )
  } finally {
    response.destroy()
    // Whoever goes on here has to find the file at its true length.
    await file.close()
  }
}

async function* counted(
  chunks: AsyncIterable<Buffer>,
  offset: number,
  onReceived: (bytes: number) => void,
): AsyncGenerator<Buffer> {
  let received = offset
  onReceived(received)
  for await (const chunk of chunks) {
    received += chunk.length
    onReceived(received)
    yield chunk
  }
}

interface Answer {
  readonly response: IncomingMessage
  /** where in the file the answer's bytes begin */
  readonly offset: number
}

async function ask(transfer: Transfer, held: number): Promise<Answer> {
  let offset = held
  let { url } = transfer
  for (let redirects = 0; ; ) {
    const response = await request(url, offset, transfer)
    const { statusCode: status = 0, headers } = response
    if (status === 200) return { response, offset: 0 }
    if (status === 206 && rangeStart(headers['content-range'], offset) === offset) return { response, offset }

    // Nobody reads this body, however long it is.
    response.destroy()
    if (status >= 300 && status < 400 && headers.location) {
      if (++redirects > MOST_REDIRECTS) throw new Error('Too many redirects')
      url = new URL(headers.location, url).href
      transfer.onMoved(url)
    } else if (offset > 0 && (status === 206 || status === 416)) {
      // What is here doesn't fit the file any more, or is more than all of it.
      offset = 0
    } else throw new Error(`HTTP ${status}`)
  }
}

/** Some servers leave the range out and send the one that was asked for. */
const rangeStart = (range: string | undefined, asked: number) =>
  range === undefined ? asked : Number(/^bytes (\d+)-/.exec(range)?.[1])

function request(url: string, offset: number, { signal, idleTimeoutMs }: Transfer): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const get = new URL(url).protocol === 'https:' ? getSecure : getPlain
    const headers = offset > 0 ? { Range: `bytes=${offset}-` } : {}
    let answer: IncomingMessage | undefined
    const outgoing = get(url, { headers, signal, timeout: idleTimeoutMs }, (response) => {
      answer = response
      resolve(response)
    })
    outgoing.on('error', reject)
    outgoing.on('timeout', () => (answer ?? outgoing).destroy(new Error('Request timeout')))
  })
}
