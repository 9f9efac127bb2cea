import { EventEmitter, once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import express, { Router } from 'express'
import { parse } from 'valibot'
import { givenRole } from '../bridge/platform/fields'
import { LARGEST_PROGRAMME } from '../bridge/platform/files'
import { requireSecret } from './access'
import { approveCode } from './accounts/devices'
import { Refusal, requiredText } from './http'
import type { Platform } from './platform'
import { STORAGE } from './storage/addresses'
import { addMember } from './teams/members'

/** What happens to the next calls of a route instead of, or before, its normal answer. */
export interface Fault {
  /** Any method when absent. */
  readonly method?: string
  /** The whole path; `*` stands for one segment. */
  readonly path: string
  /** How many calls it hits; 1 when absent. */
  readonly times?: number
  /** Does nothing before all faults are forgotten. */
  readonly isHeld?: boolean
  /** Waits before anything else happens. */
  readonly delayMs?: number
  /** Closes the connection without an answer. */
  readonly drop?: boolean
  /** The call does what it should, and then its answer gets lost. */
  readonly isUnheard?: boolean
  /** Answers with this status; without it the call goes on to its route. */
  readonly status?: number
  /** A text is sent as HTML, anything else as JSON. */
  readonly body?: unknown
}

export interface RecordedRequest {
  readonly method: string
  readonly path: string
  readonly query: Readonly<Record<string, unknown>>
  readonly headers: Readonly<Record<string, string | string[] | undefined>>
  /** what was sent as JSON */
  readonly body?: unknown
}

export const CONTROL_HEADER = 'x-selvane-control'

/** Lets tests play the person at the browser and the bad day of a server. Never open in normal use. */
export function controlRoutes(platform: Platform, secret: string): Router {
  let faults: (Fault & { times: number })[] = []
  let requests: RecordedRequest[] = []
  const resets = new EventEmitter().setMaxListeners(0)

  const control = Router()
  control.use(requireSecret(CONTROL_HEADER, secret, new Refusal(403, 'Wrong control secret')), express.json())
  control.post('/faults', (request, response) => {
    const path = requiredText(request.body, 'path')
    faults.push({ ...request.body, path, times: request.body.times ?? 1 })
    response.json({})
  })
  control.get('/requests', (_request, response) => {
    response.json(requests)
  })
  /** Forgets faults and recorded requests, so that one test doesn't meet what another left. */
  control.post('/reset', (_request, response) => {
    faults = []
    requests = []
    resets.emit('reset')
    response.json({})
  })
  control.post('/approve', (request, response) => {
    const { body } = request
    const state = approveCode(
      platform,
      requiredText(body, 'userCode'),
      requiredText(body, 'email'),
      requiredText(body, 'name'),
    )
    if (state !== 'pending') throw new Refusal(409, `The code is ${state}`)
    response.json({})
  })
  /** Takes a person into a team without their saying yes to an invitation. */
  control.post('/join', (request, response) => {
    const { body } = request
    const userId = platform.database
      .prepare('SELECT id FROM users WHERE email = ?')
      .pluck()
      .get(requiredText(body, 'email')) as string | undefined
    if (!userId) throw new Refusal(409, 'Nobody has this address')
    addMember(platform, requiredText(body, 'teamId'), userId, parse(givenRole, body.role))
    response.json({})
  })
  control.post('/expire-code', (request, response) => {
    const { changes } = platform.database
      .prepare('UPDATE device_codes SET expires_at = 1 WHERE user_code = ?')
      .run(requiredText(request.body, 'userCode'))
    if (!changes) throw new Refusal(409, 'The code is unknown')
    response.json({})
  })
  control.post('/access-token-lifetime', (request, response) => {
    const { seconds } = request.body
    if (typeof seconds !== 'number') throw new Refusal(400, 'seconds has to be a number')
    platform.accessTokenSeconds = seconds
    response.json({})
  })

  const router = Router()
  router.use('/__control', control)
  // Read here and not only in the routes, since a request that is made to fail never gets to one.
  const readJson = express.json({ limit: LARGEST_PROGRAMME })
  router.use((request, response, next) => {
    // There every body is a file, also one of this kind.
    if (request.path.startsWith(STORAGE)) next()
    else readJson(request, response, next)
  })
  router.use(async (request, response, next) => {
    const { method, path, query, headers, body } = request
    requests.push({ method, path, query, headers, body })
    const fault = faults.find(
      ({ method, path, times }) =>
        times > 0 && (!method || method === request.method) && pathMatches(path, request.path),
    )
    if (!fault) return next()
    fault.times -= 1
    if (fault.isHeld) await once(resets, 'reset')
    if (fault.delayMs) await setTimeout(fault.delayMs)
    if (fault.drop) return request.socket.destroy()
    if (fault.isUnheard) response.end = () => response.destroy()
    if (fault.status === undefined) return next()
    response.status(fault.status)
    if (typeof fault.body === 'string') response.type('html').send(fault.body)
    else response.json(fault.body ?? {})
  })
  return router
}

function pathMatches(pattern: string, path: string): boolean {
  const wanted = pattern.split('/')
  const given = path.split('/')
  return (
    wanted.length === given.length && wanted.every((part, index) => part === '*' || part === given[index])
  )
}
