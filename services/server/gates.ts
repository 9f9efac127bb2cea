import type { Request, RequestHandler } from 'express'
import { accounts } from '../../bridge/platform/accounts'
import { usage } from '../../bridge/platform/usage'
import { say } from '../../bridge/say'
import { Refusal } from '../http'
import { createLimit } from '../limits'
import { isLocalNetwork, networkOf } from './networks'

const TEN_MINUTES = 10 * 60 * 1000

/** Without TLS everybody on the way could read along, so there is no way but the own network. */
export const localNetworkOnly: RequestHandler = (request, _response, next) => {
  if (!isLocalNetwork(request.socket.remoteAddress ?? '')) {
    throw new Refusal(403, say('tls-missing'))
  }
  next()
}

/**
 * How often a network may do what takes no sign-in: begin one, send the form with codes and passwords, report what the
 * program counts. A whole church may sit behind one address; who tries codes needs millions.
 */
export function strangersLimits(): RequestHandler {
  const begin = createLimit(200, TEN_MINUTES)
  const send = createLimit(60, TEN_MINUTES)
  const report = createLimit(1000, TEN_MINUTES)
  const from = ({ ip }: Request) => networkOf(ip ?? '')
  return (request, _response, next) => {
    if (request.path === accounts.authorizeDevice.path) begin(from(request))
    if (request.path === usage.report.path) report(from(request))
    if (request.path === '/device' && request.method === 'POST') send(from(request))
    next()
  }
}
