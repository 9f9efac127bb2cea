/*
 * Declares the table of spaces and lists those of the signed-in person: personal ones by owner,
 * team ones by membership. Both queries share their columns for use and quota, so the two lists
 * have the same basic shape.
 */
import { Router } from 'express'
import { type PlatformSpace, spaces as rows } from '../../bridge/platform/files'
import { signedInPerson } from '../access'
import { USED_BYTES } from '../files/room'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'

/**
 * A team has at most one space. Personal spaces leave `team_id` null, and SQLite lets a unique
 * column hold many nulls.
 */
const schema = `
  CREATE TABLE IF NOT EXISTS spaces (
    id TEXT PRIMARY KEY,
    type TEXT NOT NULL CHECK (type IN ('personal', 'team')),
    name TEXT NOT NULL,
    owner_id TEXT REFERENCES users (id) ON DELETE CASCADE,
    team_id TEXT UNIQUE REFERENCES teams (id) ON DELETE CASCADE,
    quota_bytes INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS spaces_of_person ON spaces (owner_id);
`

/**
 * The table prefixes are needed because the team query joins `teams`, which has an `id` and a
 * `name` too.
 */
const COLUMNS = `spaces.id, spaces.type, ${USED_BYTES} AS storageUsedBytes, spaces.quota_bytes AS storageQuotaBytes`

function routes(platform: Platform): Router {
  const { database } = platform
  const personalSpaces = database.prepare<[string], PlatformSpace>(
    `SELECT ${COLUMNS}, spaces.name FROM spaces WHERE owner_id = ?`,
  )
  // The name comes from `teams`, since a team's space stores an empty one.
  const teamSpaces = database.prepare<[string], PlatformSpace>(
    `SELECT ${COLUMNS}, teams.name, teams.id AS teamId, teams.name AS teamName
     FROM spaces
     JOIN teams ON teams.id = spaces.team_id
     JOIN team_members ON team_members.team_id = teams.id
     WHERE team_members.user_id = ? ORDER BY team_members.joined_at`,
  )

  const router = Router()
  serve(router, rows.list, (_asked, response) => {
    const { userId } = signedInPerson(response)
    return { personal: personalSpaces.all(userId), team: teamSpaces.all(userId) }
  })
  return router
}

export const spaces: Domain = { schema, routes }
