import type { ErrorRequestHandler, RequestHandler } from 'express'

/** A programme is sent as one JSON text with everything that was typed into it. */
export const LARGEST_JSON = '256mb'

/** A request that is turned down on purpose. People read the message as it stands, so it is written for them. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** Further fields of the reply, for example the edit lock that stands in the way. */
    readonly details: Readonly<Record<string, unknown>> = {},
  ) {
    super(message)
  }
}

/** A text field of a request body, trimmed; refused when it is missing or blank. */
export function requiredText(body: unknown, field: string): string {
  const value = (body as Record<string, unknown> | undefined | null)?.[field]
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw new Refusal(400, `缺少参数：${field}`)
  return text
}

const LOOPBACK_NAMES = new Set(['127.0.0.1', 'localhost', '[::1]'])

/**
 * A web site can point a name of its own at this computer and then read our answers as if they were its own.
 * Such requests still carry that name, so only the computer's own names are served.
 */
export const loopbackNamesOnly: RequestHandler = (request, _response, next) => {
  const name = (request.headers.host ?? '').replace(/:\d+$/, '').toLowerCase()
  if (!LOOPBACK_NAMES.has(name)) throw new Refusal(403, '只接受来自本机的请求')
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
    const sameOrigin =
      origin === undefined || origin === ownOrigin || origin === `http://${request.headers.host}`
    if (!sameOrigin) throw new Refusal(403, '不接受其他网页的登录请求')
    next()
  }
}

export const unknownRoute: RequestHandler = () => {
  throw new Refusal(404, '接口不存在')
}

export const isDiskFull = (error: { readonly code?: unknown } | undefined) =>
  error?.code === 'ENOSPC' || error?.code === 'SQLITE_FULL'

/** Gives every failure the one form that callers read. */
export const answerFailure: ErrorRequestHandler = (error, request, response, next) => {
  if (response.headersSent) return next(error)
  // The caller has hung up and waits for no answer.
  if (response.destroyed) return
  // What is still on its way would be taken for the next request.
  if (!request.complete) response.set('Connection', 'close')
  if (error instanceof Refusal) {
    response.status(error.status).json({ error: error.message, ...error.details })
  } else if (error?.type === 'entity.too.large') {
    response.status(413).json({ error: '请求内容过大' })
  } else if (isDiskFull(error)) {
    response.status(507).json({ error: '服务器磁盘空间已满' })
  } else if (error?.status >= 400 && error.status < 500) {
    response.status(error.status).json({ error: '请求格式不正确' })
  } else {
    console.error(`[services] ${request.method} ${request.path} failed:`, error)
    response.status(500).json({ error: '服务内部错误，请稍后重试' })
  }
}
