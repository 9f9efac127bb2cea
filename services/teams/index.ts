/*
 * Founds, renames and deletes teams, and hangs the routes for their members into the same router.
 * Renaming and deleting first pass accessTeam with the role they need, and go on with the id it
 * returns. The tables and the sums declared here are also what the membership code relies on.
 */
import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { teams as rows } from '../../bridge/platform/teams'
import { accessTeam, signedInPerson } from '../access'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { createTeamSpace } from '../spaces/create'
import { dropUnusedObjects } from '../storage/objects'
import { memberRoutes } from './members'

/**
 * The primary key gives a person one role in each team. It begins with the team, so looking up the
 * teams of a person needs the index of its own; counting what somebody owns starts from the person
 * too.
 */
const schema = `
  CREATE TABLE IF NOT EXISTS teams (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS team_members (
    team_id TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    role TEXT NOT NULL CHECK (role IN ('owner', 'admin', 'editor', 'viewer')),
    joined_at TEXT NOT NULL,
    PRIMARY KEY (team_id, user_id)
  );
  CREATE INDEX IF NOT EXISTS teams_of_person ON team_members (user_id);
`

/** Founds a team with its space; the founder owns it. */
function createTeam(platform: Platform, founderId: string, name: string) {
  // All or nothing: when the insert of the owner hits the sum of owned teams, the team's row is
  // taken back too, so no team is left without an owner.
  return platform.database.transaction(() => {
    const teamId = randomUUID()
    platform.database.prepare('INSERT INTO teams (id, name) VALUES (?, ?)').run(teamId, name)
    platform.database
      .prepare(`INSERT INTO team_members (team_id, user_id, role, joined_at) VALUES (?, ?, 'owner', ?)`)
      .run(teamId, founderId, new Date().toISOString())
    return { teamId, spaceId: createTeamSpace(platform, teamId) }
  })()
}

function routes(platform: Platform): Router {
  const router = Router()
  serve(router, rows.create, ({ body }, response) =>
    createTeam(platform, signedInPerson(response).userId, body.name),
  )
  serve(router, rows.rename, ({ params, body }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'admin')
    platform.database.prepare('UPDATE teams SET name = ? WHERE id = ?').run(body.name, team.id)
    return {}
  })
  serve(router, rows.delete, async ({ params }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'owner')
    platform.database.prepare('DELETE FROM teams WHERE id = ?').run(team.id)
    // Comes after the delete because it is told nothing about the team: what is unused has to show
    // from the rows that remain.
    await dropUnusedObjects(platform)
    return {}
  })
  router.use(memberRoutes(platform))
  return router
}

export const teams: Domain = {
  schema,
  sums: [
    { table: 'team_members', of: ['team_id'], most: 10_000 },
    // Each team has a space, with room of its own.
    { table: 'team_members', of: ['user_id'], most: 100, only: ['role', 'owner'] },
  ],
  routes,
}
