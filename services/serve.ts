/*
 * Turns a route of the agreement into a chain of express handlers: taking a turn, `admit`, reading
 * the body, then checking and answering. `read` holds query and body against the route's schemas,
 * so a failed check ends in a refusal before `answer` runs.
 */
import type { Request, RequestHandler, Response, Router } from 'express'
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
import { JsonText } from './json-text'
import { readBody } from './read-body'
import { doWork, noteAnswer, takeTurn } from './turns'

/**
 * `query` and `body` are what the schemas gave out, while `params` are passed on as express found
 * them in the path.
 */
export interface Asked<R extends Route> {
  readonly params: ParamsOf<R>
  readonly query: QueryOf<R>
  readonly body: BodyOf<R>
  readonly request: Request
}

type Answer<R extends Route> = ReplyOf<R> | JsonText

export const METHODS = {
  GET: 'get',
  POST: 'post',
  PUT: 'put',
  PATCH: 'patch',
  DELETE: 'delete',
} as const satisfies Record<Method, string>

/**
 * Answers a route of the agreement. What was sent has been checked when `answer` sees it. What can be refused without the
 * body is refused by `admit`, before anybody takes the trouble to read it.
 */
export function serve<R extends Route>(
  router: Router,
  route: R,
  answer: (asked: Asked<R>, response: Response) => Answer<R> | Promise<Answer<R>>,
  admit?: (asked: Pick<Asked<R>, 'params' | 'request'>, response: Response) => void,
): void {
  const { largestBody = USUAL_BODY } = route
  // Thrown when the route is set up, not when somebody asks.
  if (largestBody > USUAL_BODY && !admit) throw new Error(`${route.path} reads much for everybody`)
  const handlers: RequestHandler[] = [
    takeTurn(largestBody),
    (request, response, next) => {
      // A refusal thrown here skips `next`, so the body is never read.
      admit?.({ params: request.params as ParamsOf<R>, request }, response)
      next()
    },
    readBody(largestBody),
    async (request, response) => {
      const reply = await doWork(request, response, () => {
        // A missing body is checked as an empty object, which suits schemas whose fields are all
        // optional.
        const asked = {
          params: request.params,
          query: route.query && read(route.query, request.query),
          body: route.body && read(route.body, request.body ?? {}),
          request,
        } as unknown as Asked<R>
        return answer(asked, response)
      })
      if (reply instanceof JsonText) {
        noteAnswer(request, response, reply.length)
        await reply.send(response)
      } else if (response.headersSent) {
        // The answer has begun already, so its status and headers are settled and the JSON can
        // only end it.
        response.end(JSON.stringify(reply))
      } else {
        // Has to come before the note, since `json` is what sets the content length.
        doWork(request, response, () => response.json(reply))
        noteAnswer(request, response, Number(response.getHeader('content-length')) || 0)
      }
    },
  ]
  router[METHODS[route.method]](route.path, ...handlers)
}

function read(schema: GenericSchema, given: unknown): unknown {
  // Without a text of its own an issue gets an empty one, and then the field's name says most.
  const { success, output, issues } = safeParse(schema, given, { abortEarly: true, message: '' })
  if (success) return output
  const [{ message }] = issues
  // A message that is a code becomes its own sentence. Otherwise the refusal names the field, or
  // the content as a whole when the issue has no path.
  if (isPlainCode(message)) throw new Refusal(400, say(message))
  throw new Refusal(400, say('field-missing', { field: getDotPath(issues[0]) ?? say('content') }))
}
