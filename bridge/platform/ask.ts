import { joinAddress } from '../join-address'
import { KnownFailure, readSentence, type Said, say } from '../say'
import { codeOf, isRequestFailure, type RequestFailure } from './failures'
import { type Method, type PlaceOf, pathOfRoute, type ReplyOf, type Route, type Sending } from './route'

/** Who asks, and which server. */
export interface Asker {
  readonly server: string
  /** how the server knows who it is */
  readonly headers: Readonly<Record<string, string>>
  /** ms without a word from the server until people are told that it doesn't answer */
  readonly patience: number
  /** what the server is called where it refuses, when it has no words for people itself */
  readonly serverName?: string
  /** gives the question up */
  readonly signal?: AbortSignal
  /** the question outlives the page that asks it */
  readonly keepalive?: boolean
}

/** A question that is ready to be sent. Without a signal it can go to another thread. */
export interface Question extends Asker {
  readonly method: Method
  readonly path: string
  /** JSON */
  readonly body?: string
  /** Any answer will do that isn't a refusal. */
  readonly tellsByStatus?: boolean
}

/** Turned down by a server, or never answered. Judge by `code`; the message is for people. */
export class PlatformFailure extends KnownFailure {
  constructor(
    told: Said,
    readonly code: RequestFailure,
    /** absent when no answer came */
    readonly status?: number,
    /** the record that came with it */
    readonly body?: Readonly<Record<string, unknown>>,
    options?: ErrorOptions,
  ) {
    super(told, options)
    this.name = 'PlatformFailure'
  }
}

/** Asks a server by a row of its table and answers what it replies. Whatever else comes of it is a `PlatformFailure`. */
export const ask = <R extends Route>(
  asker: Asker,
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R>> => send<ReplyOf<R>>(toQuestion(asker, route, place, ...body))

export function toQuestion<R extends Route>(
  asker: Asker,
  route: R,
  place: PlaceOf<R>,
  ...[body]: Sending<R>
): Question {
  const { method, tellsByStatus } = route
  return {
    ...asker,
    method,
    tellsByStatus,
    path: pathOfRoute(route, place),
    ...(body !== undefined && { body: JSON.stringify(body) }),
  }
}

export async function send<Reply>(question: Question): Promise<Reply> {
  const { response, text } = await exchange(question)
  const body = parseAnswer(text)
  if (!response.ok) throw refusal(question, response.status, text, body)
  // A guest network's log-in page answers in the server's place, and says that all is well.
  if (!body && !question.tellsByStatus)
    throw new PlatformFailure(damagedAnswer(question), 'no-answer', response.status)
  return (body ?? {}) as Reply
}

/** Bytes in a millisecond: what a phone carries whose month is used up. Programmes get their time on it. */
const SLOWEST_LINE = 8

/** A server that takes a question and then says nothing holds nobody up. */
async function exchange({ server, path, method, headers, body, patience, signal, keepalive }: Question) {
  const silence = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const waitFor = (bytes: number) => {
    clearTimeout(timer)
    timer = setTimeout(() => silence.abort(), patience + bytes / SLOWEST_LINE)
  }
  waitFor(body ? new Blob([body]).size : 0)
  try {
    const response = await fetch(joinAddress(server, path), {
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body,
      signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
      ...(keepalive && { keepalive }),
    })
    return { response, text: await readAll(response, () => waitFor(0)) }
  } catch (cause) {
    // Only browsers know it.
    const { navigator } = globalThis as { readonly navigator?: { readonly onLine?: boolean } }
    const isOffline = navigator?.onLine === false
    const reason = silence.signal.aborted ? 'answer-too-late' : isOffline ? 'offline' : 'server-unreachable'
    throw new PlatformFailure(say(reason), 'no-answer', undefined, undefined, { cause })
  } finally {
    clearTimeout(timer)
  }
}

/** While anything comes, somebody is there, however slow the line. */
async function readAll({ body }: Response, onWord: () => void): Promise<string> {
  onWord()
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    onWord()
    text += decoder.decode(part.value, { stream: true })
  }
  return text + decoder.decode()
}

function refusal(
  { serverName, method, path }: Question,
  status: number,
  text: string,
  body: PlatformFailure['body'],
): PlatformFailure {
  const code = codeOf(status, body)
  if (!serverName) return new PlatformFailure(wordsOf(status, text, body), code, status, body)
  const message = `${serverName} ${method === 'GET' ? '' : `${method} `}${path} failed: HTTP ${status}`
  return new PlatformFailure({ ...say('service-unavailable'), message }, code, status, body)
}

/** For an answer that isn't what the table promises. */
export function damagedAnswer({ serverName, path }: Pick<Question, 'serverName' | 'path'>): Said {
  const told = say('answer-damaged')
  return serverName
    ? { ...told, message: `${serverName} ${path}: the answer is not the expected JSON` }
    : told
}

/** What a refusal says, as far as it says anything to people: a page in between speaks to a browser. */
export function wordsOf(status: number, text: string, body = parseAnswer(text)): Said {
  const said = body ? body.message || body.error : !text.trimStart().startsWith('<') && text
  const isBroken = !said && status >= 500
  const sentence = isBroken ? say('service-failed', { status }).said : readSentence(body?.said)
  return { message: String(said || `HTTP ${status}`), ...(sentence && { said: sentence }) }
}

/** The record that an answer holds; undefined for a web page, or whatever else somebody on the way may send. */
export function parseAnswer(text: string | undefined): Readonly<Record<string, unknown>> | undefined {
  try {
    const answer: unknown = JSON.parse(text ?? '')
    return typeof answer === 'object' && answer !== null ? (answer as Record<string, unknown>) : undefined
  } catch {
    return undefined
  }
}

/** The code of the platform's failure that an error comes from, however often it was wrapped on its way. */
export function failureCodeOf(error: unknown): RequestFailure | undefined {
  for (let found = error; found instanceof Error; found = found.cause) {
    // Over the bridge the failure comes as a plain error with the same code.
    const { code } = found as { readonly code?: unknown }
    if (isRequestFailure(code)) return code
  }
  return undefined
}

/** Whether the server did it, where its reply doesn't matter. Without an answer it still fails. */
export const isAccepted = (asking: Promise<unknown>): Promise<boolean> =>
  asking.then(
    () => true,
    (error) => {
      if (error instanceof PlatformFailure && error.status) return error.status < 400
      throw error
    },
  )

/** What the server replies, or nothing when it turns the question down. Without an answer it still fails. */
export const unlessRefused = <Reply>(asking: Promise<Reply>): Promise<Reply | undefined> =>
  asking.catch((error) => {
    if (error instanceof PlatformFailure && error.status && error.status >= 400) return undefined
    throw error
  })
