import { type RequestHandler, Router } from 'express'
import { accounts } from '../../bridge/platform/accounts'
import type { Route } from '../../bridge/platform/route'
import { usage } from '../../bridge/platform/usage'
import { say } from '../../bridge/say'
import { DEVICE_PAGE } from '../accounts/device-page'
import { Refusal } from '../http'
import { createLimit } from '../limits'
import { METHODS } from '../serve'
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
  // A router of the same kind as those behind it: whatever spelling of a path gets to a route is counted as that route.
  const router = Router()
  const limit = ({ method, path }: Route, most: number) => {
    const count = createLimit(most, TEN_MINUTES)
    router[METHODS[method]](path, ({ ip }, _response, next) => {
      count(networkOf(ip ?? ''))
      next()
    })
  }
  limit(accounts.authorizeDevice, 200)
  // Half of them mistype something.
  limit({ method: 'POST', path: DEVICE_PAGE }, 400)
  limit(usage.report, 1000)
  return router
}
