/*
 * Joins the accounts part of the services: its tables, the calls by which a device signs in, and
 * the approval page. A device first asks for a pair of codes, a person approves the user code on
 * the page, and the device claims its token with the device code. With that token it later renews
 * its session or revokes itself.
 */
import { Router } from 'express'
import { accounts as rows } from '../../bridge/platform/accounts'
import { say } from '../../bridge/say'
import { Refusal, refuseForeignPages } from '../http'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { approvalAddress } from './approval-key'
import { devicePageRoutes } from './device-page'
import {
  claimAuthorization,
  installationColumns,
  renewSession,
  revokeDevice,
  startAuthorization,
} from './devices'
import { passwordSchema } from './passwords'

const schema = `
  CREATE TABLE IF NOT EXISTS users (
    id TEXT PRIMARY KEY,
    email TEXT NOT NULL UNIQUE COLLATE NOCASE,
    display_name TEXT NOT NULL,
    avatar_url TEXT,
    created_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS devices (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    token_hash TEXT UNIQUE,
    bound_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS devices_of_person ON devices (user_id);
  CREATE TABLE IF NOT EXISTS device_codes (
    code_hash TEXT PRIMARY KEY,
    user_code TEXT NOT NULL UNIQUE,
    device_name TEXT NOT NULL,
    expires_at INTEGER NOT NULL,
    device_id TEXT REFERENCES devices (id) ON DELETE CASCADE
  );
  ${passwordSchema}
`

function openRoutes(platform: Platform): Router {
  const router = Router()
  // Has to come before the routes, because Express runs handlers in the order they were added.
  router.use(['/api/auth', '/device'], refuseForeignPages(platform.url))

  serve(router, rows.authorizeDevice, ({ body, request }) => {
    const codes = startAuthorization(platform, body)
    return { ...codes, verificationUrl: approvalAddress(platform, codes.userCode, request) }
  })
  serve(router, rows.claimDevice, ({ body }) => claimAuthorization(platform, body.deviceCode))
  serve(router, rows.verifyDevice, ({ body }) => {
    const renewed = renewSession(platform, body.deviceToken)
    if (!renewed) throw new Refusal(401, say('device-unbound'))
    return renewed
  })
  // An unknown token deletes no row and gets the same answer, so a device can repeat the call.
  serve(router, rows.revokeDevice, ({ body }) => {
    revokeDevice(platform, body.deviceToken)
    return {}
  })

  router.use(devicePageRoutes(platform))
  return router
}

/**
 * The installation column that the queries use is not in the schema above; it comes from
 * addedColumns.
 */
export const accounts: Domain = { schema, addedColumns: installationColumns, openRoutes }
