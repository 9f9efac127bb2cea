import { get as getPlain, type IncomingMessage } from 'node:http'
import { get as getSecure } from 'node:https'

const MOST_REDIRECTS = 5

export interface WebRequest {
  readonly url: string
  /** The first byte that is wanted. */
  readonly offset?: number
  /** Gives up after this time without any traffic, also while the body comes. */
  readonly idleTimeoutMs: number
  readonly signal?: AbortSignal
  /** Hears of each redirect. */
  onMoved?(url: string): void
}

interface WebAnswer {
  readonly body: IncomingMessage
  /** Where the body begins in the file: servers may ignore the wish for a part of it. */
  readonly offset: number
  /** Where the body ends; 0 when the server doesn't say. */
  readonly totalBytes: number
}

/** Opens a file on the web; read its body or destroy it. Fails with the status when there is none. */
export async function openWebFile(request: WebRequest): Promise<WebAnswer> {
  let { url, offset = 0 } = request
  for (let redirects = 0; ; ) {
    const answer = await send(url, offset, request)
    const { statusCode: status = 0, headers } = answer
    const isPart = status === 206 && rangeStart(headers['content-range'], offset) === offset
    if (isPart || status === 200) {
      const start = isPart ? offset : 0
      const length = Number(headers['content-length'] ?? 0)
      return { body: answer, offset: start, totalBytes: length > 0 ? start + length : 0 }
    }
    // Nobody reads this body, however long it is.
    answer.destroy()
    if (status >= 300 && status < 400 && headers.location) {
      if (++redirects > MOST_REDIRECTS) throw new Error('Too many redirects')
      url = new URL(headers.location, url).href
      request.onMoved?.(url)
    } else if (offset > 0 && (status === 206 || status === 416)) {
      // The file has changed and no longer fits what the caller holds, or the caller holds all of it.
      offset = 0
    } else throw Object.assign(new Error(`HTTP ${status}`), { status })
  }
}

/** Some servers leave the range out and send the one that was asked for. */
const rangeStart = (range: string | undefined, asked: number) =>
  range === undefined ? asked : Number(/^bytes (\d+)-/.exec(range)?.[1])

function send(url: string, offset: number, { signal, idleTimeoutMs }: WebRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const get = new URL(url).protocol === 'https:' ? getSecure : getPlain
    const headers = offset > 0 ? { Range: `bytes=${offset}-` } : {}
    let answer: IncomingMessage | undefined
    const request = get(url, { headers, signal, timeout: idleTimeoutMs }, (response) => {
      answer = response
      resolve(response)
    })
    request.on('error', reject)
    request.on('timeout', () => (answer ?? request).destroy(new Error('Request timeout')))
  })
}
