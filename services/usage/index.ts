import { Router } from 'express'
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

/** Anybody can send them. The program's own are far shorter, and of more than these the oldest go. */
const LONGEST_EVENT = 500
const MOST_EVENTS = 200_000

function openRoutes({ database }: Platform): Router {
  const store = database.prepare(
    `INSERT INTO usage_events (device_id, app_version, platform, language, event, received_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const forgetOldest = database.prepare(
    'DELETE FROM usage_events WHERE id <= (SELECT MAX(id) FROM usage_events) - ?',
  )
  const router = Router()
  serve(router, rows.report, ({ body: { deviceId, appVersion, platform, language, events } }) => {
    database.transaction(() => {
      for (const event of events.map((event) => JSON.stringify(event))) {
        if (event.length > LONGEST_EVENT) continue
        store.run(deviceId, appVersion, platform, language, event, Date.now())
      }
      forgetOldest.run(MOST_EVENTS)
    })()
    return {}
  })
  return router
}

export const usage: Domain = { schema, openRoutes }
