/*
 * Keeps the roles a team adds for its services, which members have them, and who serves in them at
 * a file or a calendar event. A list of assignments is replaced as a whole: inside one transaction
 * the old rows go and the new ones come, each with its position as place, by which the reading
 * routes sort. People are checked against the team before anything is written. The assignment
 * tables hold role ids without a foreign key, so deleting a role has to clear them itself.
 */
import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import {
  type MemberRoleAssignment,
  type RoleAssignment,
  serviceRoles as rows,
  type ServingPerson,
} from '../../bridge/platform/teams'
import { say } from '../../bridge/say'
import { accessSpace, accessTeam } from '../access'
import { accessFile } from '../files/records'
import { Refusal, tooMuchKept } from '../http'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'

/** Who serves in which function: the roles that a team adds to the usual ones, and who has which. */
const schema = `
  CREATE TABLE IF NOT EXISTS service_roles (
    id TEXT PRIMARY KEY,
    team_id TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    color TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS service_roles_of_team ON service_roles (team_id);
  CREATE TABLE IF NOT EXISTS member_service_roles (
    team_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    role_id TEXT NOT NULL,
    is_primary INTEGER NOT NULL,
    place INTEGER NOT NULL,
    PRIMARY KEY (team_id, user_id, role_id),
    FOREIGN KEY (team_id, user_id) REFERENCES team_members (team_id, user_id) ON DELETE CASCADE
  );
  CREATE TABLE IF NOT EXISTS file_service_roles (
    file_id TEXT NOT NULL REFERENCES files (id) ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    role_id TEXT NOT NULL,
    place INTEGER NOT NULL,
    PRIMARY KEY (file_id, user_id, role_id)
  );
`

/** Of the tags that the program draws; each new role takes the next one. */
const COLORS = ['gold', 'lime', 'cyan', 'purple', 'volcano', 'blue']

/** A large choir, three times a week, for many years. */
const MOST_ASSIGNMENTS = 300_000

/** Only members of the team can be asked to serve, and whoever is assigned already and has left it since. */
function requireMembers(
  platform: Platform,
  teamId: string,
  assignments: readonly RoleAssignment[],
  assigned: readonly unknown[] = [],
): void {
  const isMember = platform.database.prepare('SELECT 1 FROM team_members WHERE team_id = ? AND user_id = ?')
  // Ids of people who are assigned already pass without asking the database, even if they have
  // left the team.
  const known = new Set(assigned)
  const isKnown = (userId: string) => known.has(userId) || isMember.get(teamId, userId)
  // Somebody with several roles is looked up only once.
  const people = new Set(assignments.map(({ userId }) => userId))
  // An empty list passes, which is how all assignments of an occasion are cleared.
  if (![...people].every(isKnown)) throw new Refusal(400, say('members-only'))
}

/** What people serve at: a programme, or a service in the calendar. */
const OCCASIONS = {
  file: { table: 'files', roles: 'file_service_roles', id: 'file_id' },
  event: { table: 'service_events', roles: 'event_service_roles', id: 'event_id' },
} as const

/** Writes anew who serves there, and in which role. */
export function assignRoles(
  platform: Platform,
  space: { readonly id: string; readonly teamId: string },
  occasion: { readonly type: keyof typeof OCCASIONS; readonly id: string },
  assignments: readonly RoleAssignment[],
): void {
  const { database } = platform
  // Names of tables and columns can't be bound as parameters. They come from the constant above,
  // picked by its key, and never from a request.
  const { table, roles, id } = OCCASIONS[occasion.type]
  // Read before the transaction deletes these rows; afterwards nobody could tell who was assigned
  // before.
  const assigned = database.prepare(`SELECT user_id FROM ${roles} WHERE ${id} = ?`).pluck().all(occasion.id)
  requireMembers(platform, space.teamId, assignments, assigned)
  // Counts the assignments at all other occasions of this kind in the space. This one is left out
  // because its rows are about to be replaced.
  const others = database
    .prepare(
      `SELECT count(*) FROM ${table} JOIN ${roles} ON ${id} = ${table}.id
       WHERE space_id = ? AND ${table}.id <> ?`,
    )
    .pluck()
    .get(space.id, occasion.id)
  // With 299,990 elsewhere, a list of 10 just fits and one of 11 is refused. Nothing has been
  // written by then, so the old list stays.
  if (Number(others) + assignments.length > MOST_ASSIGNMENTS) throw tooMuchKept()
  database.transaction(() => {
    database.prepare(`DELETE FROM ${roles} WHERE ${id} = ?`).run(occasion.id)
    // No columns are named, so the order of the values must match that of the table: occasion,
    // person, role, place. The same person in the same role twice keeps the first place; if
    // entries 0 and 1 are equal, places 0 and 2 remain.
    const add = database.prepare(`INSERT OR IGNORE INTO ${roles} VALUES (?, ?, ?, ?)`)
    for (const [place, { userId, roleId }] of assignments.entries())
      add.run(occasion.id, userId, roleId, place)
  })()
}

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  serve(router, rows.list, ({ params }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'viewer')
    // The ids are random, so the hidden row number gives the order in which the roles were added.
    const roles = database
      .prepare('SELECT id, name, color FROM service_roles WHERE team_id = ? ORDER BY rowid')
      .all(team.id) as { id: string; name: string; color: string }[]
    return { roles }
  })

  serve(router, rows.create, ({ params, body: { name } }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'admin')
    // Compares names letter by letter, so a different case makes another role. The table has no
    // rule against equal names; this check is the only one.
    const names = database
      .prepare('SELECT name FROM service_roles WHERE team_id = ?')
      .pluck()
      .all(team.id) as string[]
    if (names.includes(name)) throw new Refusal(409, say('role-known'))
    // The number of existing roles picks the colour: with 6 of them, 6 % 6 is 0 and the seventh
    // role is gold again. After a deletion the count falls, so a colour can come twice in a row.
    database
      .prepare('INSERT INTO service_roles (id, team_id, name, color) VALUES (?, ?, ?, ?)')
      .run(randomUUID(), team.id, name, COLORS[names.length % COLORS.length])
    return {}
  })

  serve(router, rows.delete, ({ params: { teamId, roleId } }, response) => {
    const team = accessTeam(platform, response, teamId, 'admin')
    database.transaction(() => {
      const { changes } = database
        .prepare('DELETE FROM service_roles WHERE id = ? AND team_id = ?')
        .run(roleId, team.id)
      // Stops before the loop below, which looks at the role id alone. Otherwise an admin could
      // clear the assignments of a role from another team.
      if (!changes) throw new Refusal(404, say('role-missing'))
      for (const table of ['member_service_roles', 'file_service_roles', 'event_service_roles']) {
        database.prepare(`DELETE FROM ${table} WHERE role_id = ?`).run(roleId)
      }
    })()
    return {}
  })

  serve(router, rows.ofMembers, ({ params }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'viewer')
    const held = database
      .prepare('SELECT * FROM member_service_roles WHERE team_id = ? ORDER BY user_id, place')
      .all(team.id) as { user_id: string; role_id: string; is_primary: number }[]
    const assignments: Record<string, MemberRoleAssignment[]> = {}
    // Rows come sorted by place within each person, so pushing keeps the order. Members without a
    // role have no entry at all.
    for (const { user_id, role_id, is_primary } of held) {
      assignments[user_id] ??= []
      assignments[user_id].push({ roleId: role_id, isPrimary: is_primary === 1 })
    }
    return { assignments }
  })

  serve(router, rows.setForMember, ({ params: { teamId, userId }, body: { roles } }, response) => {
    const team = accessTeam(platform, response, teamId, 'admin')
    // Only the person is looked at here, so the role id merely satisfies the type. As no earlier
    // assignments are passed, somebody who has left the team is refused.
    requireMembers(platform, team.id, [{ userId, roleId: '' }])
    database.transaction(() => {
      database
        .prepare('DELETE FROM member_service_roles WHERE team_id = ? AND user_id = ?')
        .run(team.id, userId)
      const add = database.prepare('INSERT OR IGNORE INTO member_service_roles VALUES (?, ?, ?, ?, ?)')
      for (const [place, { roleId, isPrimary }] of roles.entries()) {
        // The driver doesn't bind booleans, so the flag is stored as 1 or 0, and the list above
        // compares it with 1.
        add.run(team.id, userId, roleId, Number(isPrimary), place)
      }
    })()
    return {}
  })

  serve(router, rows.ofFile, ({ params }, response) => {
    const { file } = accessFile(platform, response, params, 'viewer')
    const assignments = database
      .prepare(
        `SELECT user_id AS userId, role_id AS roleId, display_name AS displayName
         FROM file_service_roles JOIN users ON users.id = user_id WHERE file_id = ? ORDER BY place`,
      )
      .all(file.id) as ServingPerson[]
    return { assignments }
  })

  serve(router, rows.setForFile, ({ params, body: { assignments } }, response) => {
    const { file, space } = accessFile(platform, response, params, 'editor')
    // A space without a team has no members who could be asked.
    if (!space.teamId) throw new Refusal(400, say('roles-need-team'))
    // The check above narrows only the property, not the whole object, so the team id is set once
    // more for the type.
    assignRoles(platform, { ...space, teamId: space.teamId }, { type: 'file', id: file.id }, assignments)
    return {}
  })

  serve(router, rows.ofFiles, ({ params }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'viewer')
    // One query for the whole space instead of one for each file. The file id only groups the rows
    // and is taken out of each entry below.
    const held = database
      .prepare(
        `SELECT file_id, role_id AS roleId, display_name AS displayName FROM file_service_roles
         JOIN files ON files.id = file_id JOIN users ON users.id = user_id
         WHERE space_id = ? ORDER BY file_id, place`,
      )
      .all(space.id) as (Omit<ServingPerson, 'userId'> & { file_id: string })[]
    const summary: Record<string, Omit<ServingPerson, 'userId'>[]> = {}
    for (const { file_id, ...entry } of held) {
      summary[file_id] ??= []
      summary[file_id].push(entry)
    }
    return { summary }
  })

  return router
}

/**
 * The insert is stopped once 500 roles are there, so the 501st of a team fails.
 */
export const serviceRoles: Domain = {
  schema,
  sums: [{ table: 'service_roles', of: ['team_id'], most: 500 }],
  routes,
}
