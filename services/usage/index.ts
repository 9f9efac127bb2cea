import express, { Router } from 'express'
import { usage as rows } from '../../bridge/platform/usage'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'

/** What the program counts of itself, by devices without names. */
const schema = `
  CREATE TABLE IF NOT EXISTS usage_events (
    id INTEGER PRIMARY KEY,
    device_id TEXT NOT NULL,
    app_version TEXT NOT NULL,
    platform TEXT NOT NULL,
    language TEXT NOT NULL,
    event TEXT NOT NULL,
    received_at INTEGER NOT NULL
  );
`

function openRoutes({ database }: Platform): Router {
  const store = database.prepare(
    `INSERT INTO usage_events (device_id, app_version, platform, language, event, received_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const router = Router()
  router.use(rows.report.path, express.json())
  serve(router, rows.report, ({ body: { deviceId, appVersion, platform, language, events } }) => {
    database.transaction(() => {
      for (const event of events)
        store.run(deviceId, appVersion, platform, language, JSON.stringify(event), Date.now())
    })()
    return {}
  })
  return router
}

export const usage: Domain = { schema, openRoutes }
