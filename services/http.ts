import type { ErrorRequestHandler, RequestHandler } from 'express'
import { codeOf, type FailureCode } from '../bridge/platform/failures'
import { asAnswer, KnownFailure, type Said, say } from '../bridge/say'
import { isThisComputer } from '../bridge/this-computer'
import { isSumReached } from './sums'

/**
 * A request that is turned down on purpose. People read what is said, so it is written for them. Programs
 * judge by the code, which follows from the status unless the details name another one.
 */
export class Refusal extends KnownFailure {
  constructor(
    readonly status: number,
    told: Said | string,
    /** Further fields of the reply, for example the edit lock that stands in the way. */
    readonly details: { readonly code?: FailureCode; readonly [field: string]: unknown } = {},
  ) {
    super(typeof told === 'string' ? { message: told } : told)
  }
}

/** A text field of a request body, trimmed; refused when it is missing or blank. */
export function requiredText(body: unknown, field: string): string {
  const value = (body as Record<string, unknown> | undefined | null)?.[field]
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw new Refusal(400, say('field-missing', { field }))
  return text
}

/**
 * A web site can point a name of its own at this computer and then read our answers as if they were its own.
 * Such requests still carry that name, so only the computer's own names are served.
 */
export const loopbackNamesOnly: RequestHandler = (request, _response, next) => {
  const name = (request.headers.host ?? '').replace(/:\d+$/, '').toLowerCase()
  if (!isThisComputer(name)) throw new Refusal(403, say('this-computer-only'))
  next()
}

const RESUMABLE_HEADERS = 'Tus-Resumable,Upload-Length,Upload-Offset,Upload-Metadata,Upload-Expires'

/** The program's pages call from an origin of their own; what protects the data is the bearer token. */
export const allowPages: RequestHandler = (request, response, next) => {
  response
    .set('Access-Control-Allow-Origin', '*')
    .set('Access-Control-Expose-Headers', `Location,Tus-Version,Tus-Extension,${RESUMABLE_HEADERS}`)
  // A browser asks beforehand whether it may. Other clients ask with the same method what a route can do.
  if (request.method !== 'OPTIONS' || !request.get('access-control-request-method')) return next()
  response
    .set('Access-Control-Allow-Methods', 'GET,HEAD,POST,PUT,PATCH,DELETE,OPTIONS')
    .set(
      'Access-Control-Allow-Headers',
      `authorization,content-type,x-signature,x-upsert,x-http-method-override,${RESUMABLE_HEADERS}`,
    )
    .set('Access-Control-Max-Age', '600')
    .sendStatus(204)
}

/**
 * This computer's own user signs in with one click, which a page of any web site could otherwise make behind their back.
 * The main process sends no origin; the approval page sends our own.
 */
export function refuseForeignPages(ownOrigin: string): RequestHandler {
  return (request, response, next) => {
    response.removeHeader('Access-Control-Allow-Origin')
    const { origin } = request.headers
    const { host } = request.headers
    const sameOrigin = [undefined, ownOrigin, `http://${host}`, `https://${host}`].includes(origin)
    if (!sameOrigin) throw new Refusal(403, say('own-pages-only'))
    next()
  }
}

export const unknownRoute: RequestHandler = () => {
  throw new Refusal(404, say('route-missing'))
}

export function isDiskFull(error: unknown): boolean {
  const { code } = (error ?? {}) as { readonly code?: unknown }
  return code === 'ENOSPC' || code === 'SQLITE_FULL'
}

export const diskFull = () => new Refusal(507, say('server-disk-full'))

export const tooMuchKept = () => new Refusal(413, say('too-much-kept'), { code: 'no-room' })

/** Gives every failure the one form that callers read. */
export const answerFailure: ErrorRequestHandler = (error, request, response, next) => {
  if (response.headersSent) return next(error)
  // The caller has hung up and waits for no answer.
  if (response.destroyed) return
  // Those of the file that was to come.
  for (const header of ['Content-Type', 'Content-Disposition']) response.removeHeader(header)
  // What is still on its way would be taken for the next request.
  if (!request.complete) response.set('Connection', 'close')
  const refusal = error instanceof Refusal ? error : explain(error)
  if (refusal.status === 500) console.error(`[services] ${request.method} ${request.path} failed:`, error)
  const { status, details } = refusal
  response.status(status).json({ ...asAnswer(refusal), code: codeOf(status, details), ...details })
}

function explain(error: {
  readonly type?: string
  readonly status?: number
  readonly code?: string
}): Refusal {
  if (error?.type === 'entity.too.large') return new Refusal(413, say('request-too-large'))
  if (isDiskFull(error)) return diskFull()
  if (isSumReached(error)) return tooMuchKept()
  const { status = 500 } = error ?? {}
  if (status >= 400 && status < 500) return new Refusal(status, say('request-malformed'))
  return new Refusal(500, say('server-failed'))
}
