import { Router } from 'express'
import type { Domain } from '../platform'

/** The maker's web service. The program asks it for a sign of life before it counts on it. */
function openRoutes(): Router {
  const router = Router()
  router.get('/health', (_request, response) => {
    response.json({ status: 'ok' })
  })
  return router
}

export const webService: Domain = { openRoutes }
