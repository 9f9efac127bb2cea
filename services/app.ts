import express, { type Express, type RequestHandler } from 'express'
import { requireSignIn } from './access'
import { DEVICE_PAGE, tellOnDevicePage } from './accounts/device-page'
import { controlRoutes } from './control'
import { openDatabase, type PlatformDatabase } from './database'
import { domains } from './domains'
import { allowPages, answerFailure, unknownRoute } from './http'
import type { Platform } from './platform'
import { forgetLostUploads } from './storage/incoming'
import { dropUnusedObjects } from './storage/objects'
import { noteCaller } from './turns'

export const openData = (folder: string): PlatformDatabase =>
  openDatabase(
    folder,
    domains.flatMap(({ schema }) => schema ?? []),
    domains.flatMap(({ addedColumns }) => addedColumns ?? []),
    domains.flatMap(({ sums }) => sums ?? []),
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
  app.use(noteCaller, allowPages, ...gates)
  if (controlSecret) app.use(controlRoutes(platform, controlSecret))

  for (const { openRoutes } of domains) if (openRoutes) app.use(openRoutes(platform))
  app.use('/api', requireSignIn(platform))
  for (const { routes } of domains) if (routes) app.use(routes(platform))

  app.use(DEVICE_PAGE, tellOnDevicePage)
  app.use(unknownRoute, answerFailure)
  return app
}

const MINUTE_MS = 60 * 1000
const DAY_MS = 24 * 60 * MINUTE_MS

/**
 * Drops what nobody will come back for, soon after the start and then every day: some servers are switched off at night.
 * Answers the way to end that.
 */
export function keepTidy(platform: Platform): () => void {
  const tidy = async () => {
    try {
      await platform.store.deleteExpired()
      await dropUnusedObjects(platform)
      forgetLostUploads(platform)
    } catch (error) {
      console.error('[services] tidying up failed:', error)
    }
  }
  // When everybody has signed in.
  const first = setTimeout(tidy, 10 * MINUTE_MS)
  const daily = setInterval(tidy, DAY_MS)
  return () => {
    clearTimeout(first)
    clearInterval(daily)
  }
}
