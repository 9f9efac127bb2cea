import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { accessSpace, accessTeam } from '../access'
import { accessFile } from '../files/records'
import { Refusal, requiredText } from '../http'
import type { Domain, Platform } from '../platform'

/** Who serves in which function: the roles that a team adds to the usual ones, and who has which. */
const schema = `
  CREATE TABLE IF NOT EXISTS service_roles (
    id TEXT PRIMARY KEY,
    team_id TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    color TEXT NOT NULL
  );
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

const LONGEST_NAME = 30
/** Of the tags that the program draws; each new role takes the next one. */
const COLORS = ['gold', 'lime', 'cyan', 'purple', 'volcano', 'blue']

export interface RoleAssignment {
  readonly userId: string
  readonly roleId: string
}

/** The people and roles of a request: members of the team, and whoever is assigned already and has left it since. */
export function readAssignments(
  platform: Platform,
  teamId: string,
  given: unknown,
  assigned: readonly unknown[] = [],
): RoleAssignment[] {
  if (!Array.isArray(given)) throw new Refusal(400, '请求格式不正确')
  const isMember = platform.database.prepare('SELECT 1 FROM team_members WHERE team_id = ? AND user_id = ?')
  return given.map((assignment) => {
    const userId = requiredText(assignment, 'userId')
    if (!assigned.includes(userId) && !isMember.get(teamId, userId)) {
      throw new Refusal(400, '只能分配团队成员')
    }
    return { userId, roleId: requiredText(assignment, 'roleId') }
  })
}

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  router.get('/api/teams/:teamId/worship-roles', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'viewer')
    const roles = database
      .prepare('SELECT id, name, color FROM service_roles WHERE team_id = ? ORDER BY rowid')
      .all(team.id)
    response.json({ roles })
  })

  router.post('/api/teams/:teamId/worship-roles', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'admin')
    const name = requiredText(request.body, 'name')
    if (name.length > LONGEST_NAME) throw new Refusal(400, '角色名称过长')
    const names = database
      .prepare('SELECT name FROM service_roles WHERE team_id = ?')
      .pluck()
      .all(team.id) as string[]
    if (names.includes(name)) throw new Refusal(409, '已有同名的角色')
    database
      .prepare('INSERT INTO service_roles (id, team_id, name, color) VALUES (?, ?, ?, ?)')
      .run(randomUUID(), team.id, name, COLORS[names.length % COLORS.length])
    response.json({})
  })

  /** Whoever had the role has it no longer. */
  router.delete('/api/teams/:teamId/worship-roles/:roleId', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'admin')
    const { roleId } = request.params
    database.transaction(() => {
      const { changes } = database
        .prepare('DELETE FROM service_roles WHERE id = ? AND team_id = ?')
        .run(roleId, team.id)
      if (!changes) throw new Refusal(404, '角色不存在')
      for (const table of ['member_service_roles', 'file_service_roles', 'event_service_roles']) {
        database.prepare(`DELETE FROM ${table} WHERE role_id = ?`).run(roleId)
      }
    })()
    response.json({})
  })

  router.get('/api/teams/:teamId/member-worship-roles', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'viewer')
    const rows = database
      .prepare('SELECT * FROM member_service_roles WHERE team_id = ? ORDER BY user_id, place')
      .all(team.id) as { user_id: string; role_id: string; is_primary: number }[]
    const assignments: Record<string, { roleId: string; isPrimary: boolean }[]> = {}
    for (const { user_id, role_id, is_primary } of rows) {
      assignments[user_id] ??= []
      assignments[user_id].push({ roleId: role_id, isPrimary: is_primary === 1 })
    }
    response.json({ assignments })
  })

  router.put('/api/teams/:teamId/members/:userId/worship-roles', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'admin')
    const { userId } = request.params
    const given = request.body?.roles
    const roles = readAssignments(
      platform,
      team.id,
      Array.isArray(given) ? given.map((role) => ({ ...role, userId })) : given,
    )
    database.transaction(() => {
      database
        .prepare('DELETE FROM member_service_roles WHERE team_id = ? AND user_id = ?')
        .run(team.id, userId)
      const add = database.prepare('INSERT OR IGNORE INTO member_service_roles VALUES (?, ?, ?, ?, ?)')
      for (const [place, { roleId }] of roles.entries()) {
        add.run(team.id, userId, roleId, given[place].isPrimary === true ? 1 : 0, place)
      }
    })()
    response.json({})
  })

  router.get('/api/spaces/:spaceId/files/:fileId/role-assignments', (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'viewer')
    const assignments = database
      .prepare(
        `SELECT user_id AS userId, role_id AS roleId, display_name AS displayName
         FROM file_service_roles JOIN users ON users.id = user_id WHERE file_id = ? ORDER BY place`,
      )
      .all(file.id)
    response.json({ assignments })
  })

  router.put('/api/spaces/:spaceId/files/:fileId/role-assignments', (request, response) => {
    const { file, space } = accessFile(platform, response, request.params, 'editor')
    if (!space.teamId) throw new Refusal(400, '只有团队空间可以分配角色')
    const assigned = database
      .prepare('SELECT user_id FROM file_service_roles WHERE file_id = ?')
      .pluck()
      .all(file.id)
    const assignments = readAssignments(platform, space.teamId, request.body?.assignments, assigned)
    database.transaction(() => {
      database.prepare('DELETE FROM file_service_roles WHERE file_id = ?').run(file.id)
      const add = database.prepare('INSERT OR IGNORE INTO file_service_roles VALUES (?, ?, ?, ?)')
      for (const [place, { userId, roleId }] of assignments.entries()) add.run(file.id, userId, roleId, place)
    })()
    response.json({})
  })

  router.get('/api/spaces/:spaceId/file-role-summary', (request, response) => {
    const space = accessSpace(platform, response, request.params.spaceId, 'viewer')
    const rows = database
      .prepare(
        `SELECT file_id, role_id AS roleId, display_name AS displayName FROM file_service_roles
         JOIN files ON files.id = file_id JOIN users ON users.id = user_id
         WHERE space_id = ? ORDER BY file_id, place`,
      )
      .all(space.id) as { file_id: string }[]
    const summary: Record<string, object[]> = {}
    for (const { file_id, ...entry } of rows) {
      summary[file_id] ??= []
      summary[file_id].push(entry)
    }
    response.json({ summary })
  })

  return router
}

export const serviceRoles: Domain = { schema, routes }
