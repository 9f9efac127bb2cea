import express, { Router } from 'express'
import { Refusal } from '../http'
import type { Domain, Platform } from '../platform'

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

const LARGEST_BATCH = 50
const isShortText = (value: unknown): value is string => typeof value === 'string' && value.length <= 100

function openRoutes({ database }: Platform): Router {
  const store = database.prepare(
    `INSERT INTO usage_events (device_id, app_version, platform, language, event, received_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const router = Router()
  router.post('/api/events', express.json(), (request, response) => {
    const { deviceId, appVersion, platform, language, events } = request.body ?? {}
    const origin = [deviceId, appVersion, platform, language]
    const isSound = /^[0-9a-f]{32}$/.test(deviceId) && origin.every(isShortText) && Array.isArray(events)
    if (!isSound || events.length > LARGEST_BATCH) throw new Refusal(400, '请求格式不正确')
    database.transaction(() => {
      for (const event of events) store.run(...origin, JSON.stringify(event), Date.now())
    })()
    response.json({})
  })
  return router
}

export const usage: Domain = { schema, openRoutes }
