import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { Worker } from 'node:worker_threads'
import express, { type Request, type RequestHandler, type Response } from 'express'
import { createLane, createLanes } from '../bridge/lanes'
import { say } from '../bridge/say'
import { Refusal } from './http'
import { JsonText } from './json-text'
import { isPlain } from './plain-json'
import { beginWork } from './turns'

/** Bytes of JSON that take no noticeable time. Longer ones are read in a thread of their own. */
const SHORT = 1024 ** 2
/** Parts that are longer stay text, as they are kept. */
const LONG_PART = 100_000
const WORKER_MIB = 2048

/** Somebody's second one waits for the first, and the processor has other work, too. */
const inLine = createLanes()
const inThread = createLane(2)

const tooLarge = () => new Refusal(413, say('request-too-large'))

/** Reads what is sent as JSON. */
export function readBody(largest: number): RequestHandler {
  const readShort = express.json({ limit: Math.min(largest, SHORT), verify: requirePlainJson })
  return async (request, response, next) => {
    const length = Number(request.get('content-length') ?? Number.POSITIVE_INFINITY)
    // For tests everything has been read before.
    const isLong = largest > SHORT && length > SHORT && request.body === undefined && request.is('json')
    if (!isLong) return readShort(request, response, next)
    if (length > largest && length < Number.POSITIVE_INFINITY) throw tooLarge()
    const text = await receive(request, largest)
    const person = response.locals.person?.userId ?? ''
    request.body = await inLine(person, () => inThread(() => parseElsewhere(text)))
    next()
  }
}

function requirePlainJson(_request: IncomingMessage, response: unknown, text: Buffer, encoding: string) {
  beginWork(response as Response)
  // Other encodings hide what is counted here, and no program uses them.
  if (encoding !== 'utf-8' || !isPlain(text)) {
    // The reader gives failures a status of its own, but leaves this word.
    throw Object.assign(new Error('The JSON holds too much'), { type: 'entity.too.large' })
  }
}

async function receive(request: Request, largest: number): Promise<Buffer> {
  if (request.get('content-encoding')) throw new Refusal(415, say('request-malformed'))
  const pieces: Buffer[] = []
  let length = 0
  // After a refusal the request can still be answered.
  for await (const piece of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    length += piece.length
    if (length > largest) throw tooLarge()
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

type Part = readonly [name: string, part: { readonly text: string } | { readonly value: unknown }]
type Parsed = readonly Part[] | 'too large' | 'malformed'

async function parseElsewhere(text: Buffer): Promise<Readonly<Record<string, unknown>>> {
  // Short ones share theirs with others.
  const isAlone = text.buffer.byteLength === text.byteLength
  const worker = new Worker(`(${parseHere})(${isPlain})`, {
    eval: true,
    workerData: { text, longPart: LONG_PART },
    transferList: isAlone ? [text.buffer as ArrayBuffer] : [],
    resourceLimits: { maxOldGenerationSizeMb: WORKER_MIB },
  })
  try {
    const [parsed] = (await once(worker, 'message')) as [Parsed]
    if (parsed === 'too large') throw tooLarge()
    if (parsed === 'malformed') throw new Refusal(400, say('request-malformed'))
    return Object.fromEntries(
      parsed.map(([name, part]) => [name, 'text' in part ? new JsonText(part.text) : part.value]),
    )
  } catch (error) {
    throw (error as NodeJS.ErrnoException).code === 'ERR_WORKER_OUT_OF_MEMORY' ? tooLarge() : error
  } finally {
    void worker.terminate()
  }
}

/** Runs in the other thread, where nothing of this file is known. */
function parseHere(isPlain: (text: Buffer) => boolean): void {
  const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')
  const parse = (): Parsed => {
    if (!isPlain(workerData.text)) return 'too large'
    try {
      const body: object = JSON.parse(new TextDecoder().decode(workerData.text))
      return Object.entries(body).map(([name, value]) => {
        const text = JSON.stringify(value)
        return [name, text.length > workerData.longPart ? { text } : { value }]
      })
    } catch {
      return 'malformed'
    }
  }
  parentPort?.postMessage(parse())
}
