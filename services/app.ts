import express, { type Express, type RequestHandler } from 'express'
import { requireSignIn } from './access'
import { DEVICE_PAGE, tellOnDevicePage } from './accounts/device-page'
import { controlRoutes } from './control'
import { openDatabase, type PlatformDatabase } from './database'
import { domains } from './domains'
import { allowPages, answerFailure, unknownRoute } from './http'
import type { Platform } from './platform'
import { dropUnusedObjects } from './storage/objects'

export const openData = (folder: string): PlatformDatabase =>
  openDatabase(
    folder,
    domains.flatMap(({ schema }) => schema ?? []),
    domains.flatMap(({ addedColumns }) => addedColumns ?? []),
  )

interface AppOptions {
  /** what decides whether a request is looked at at all */
  readonly gates: readonly RequestHandler[]
  /** Opens the control interface for tests, to requests that carry this secret. */
  readonly controlSecret?: string
}

export function buildApp(platform: Platform, { gates, controlSecret }: AppOptions): Express {
  const app = express()
  // Nobody asks twice for the same answer, so reckoning its fingerprint is lost time.
  app.disable('x-powered-by').disable('etag')
  app.use(allowPages, ...gates)
  if (controlSecret) app.use(controlRoutes(platform, controlSecret))

  for (const { openRoutes } of domains) if (openRoutes) app.use(openRoutes(platform))
  app.use('/api', requireSignIn(platform))
  for (const { routes } of domains) if (routes) app.use(routes(platform))

  app.use(DEVICE_PAGE, tellOnDevicePage)
  app.use(unknownRoute, answerFailure)
  return app
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Drops every day what nobody will come back for. Answers the way to end that. */
export function keepTidy(platform: Platform): () => void {
  const tidy = async () => {
    await platform.store.deleteExpired()
    await dropUnusedObjects(platform)
  }
  const timer = setInterval(
    () => tidy().catch((error) => console.error('[services] tidying up failed:', error)),
    DAY_MS,
  )
  return () => clearInterval(timer)
}
