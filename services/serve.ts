import express, { type Request, type Response, type Router } from 'express'
import { type GenericSchema, getDotPath, safeParse } from 'valibot'
import {
  type BodyOf,
  type Method,
  type ParamsOf,
  type QueryOf,
  type ReplyOf,
  type Route,
  USUAL_BODY,
} from '../bridge/platform/route'
import { isPlainCode, say } from '../bridge/say'
import { Refusal } from './http'
import { requirePlainJson } from './plain-json'

export interface Asked<R extends Route> {
  readonly params: ParamsOf<R>
  readonly query: QueryOf<R>
  readonly body: BodyOf<R>
  readonly request: Request
}

/** JSON that is stored as it came, so that nobody reads megabytes only to write them again. */
export class JsonText {
  constructor(readonly text: string) {}
}

type Answer<R extends Route> = ReplyOf<R> | JsonText

export const METHODS = {
  GET: 'get',
  POST: 'post',
  PUT: 'put',
  PATCH: 'patch',
  DELETE: 'delete',
} as const satisfies Record<Method, string>

/** Answers a route of the agreement. What was sent has been checked when `answer` sees it. */
export function serve<R extends Route>(
  router: Router,
  route: R,
  answer: (asked: Asked<R>, response: Response) => Answer<R> | Promise<Answer<R>>,
): void {
  const readBody = express.json({ limit: route.largestBody ?? USUAL_BODY, verify: requirePlainJson })
  router[METHODS[route.method]](route.path, readBody, async (request: Request, response: Response) => {
    const asked = {
      params: request.params,
      query: route.query && read(route.query, request.query),
      body: route.body && read(route.body, request.body ?? {}),
      request,
    } as unknown as Asked<R>
    const reply = await answer(asked, response)
    if (reply instanceof JsonText) response.type('json').send(reply.text)
    else response.json(reply)
  })
}

function read(schema: GenericSchema, given: unknown): unknown {
  // Without a text of its own an issue gets an empty one, and then the field's name says most.
  const { success, output, issues } = safeParse(schema, given, { abortEarly: true, message: '' })
  if (success) return output
  const [{ message }] = issues
  if (isPlainCode(message)) throw new Refusal(400, say(message))
  throw new Refusal(400, say('field-missing', { field: getDotPath(issues[0]) ?? say('content') }))
}
