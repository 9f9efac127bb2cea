import { Router } from 'express'
import { accessTeam, type Role, requireRole, signedInPerson } from '../access'
import { findUserId } from '../accounts/devices'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { avatarAddress } from '../users/avatars'

/** Roles that are given; the owner's comes with founding the team. */
const ROLES: readonly unknown[] = ['admin', 'editor', 'viewer'] satisfies Role[]

export function requiredRole(body: { role?: unknown }): Role {
  if (!ROLES.includes(body.role)) throw new Refusal(400, '没有这个角色')
  return body.role as Role
}

/** Takes somebody into the team; who is in it already keeps their role. */
export function addMember({ database }: Platform, teamId: string, userId: string, role: Role): void {
  database
    .prepare(
      'INSERT INTO team_members (team_id, user_id, role, joined_at) VALUES (?, ?, ?, ?) ON CONFLICT DO NOTHING',
    )
    .run(teamId, userId, role, new Date().toISOString())
}

function findMember({ database }: Platform, teamId: string, userId: string): { role: Role } {
  const member = database
    .prepare('SELECT role FROM team_members WHERE team_id = ? AND user_id = ?')
    .get(teamId, userId) as { role: Role } | undefined
  if (!member) throw new Refusal(404, '此人不是团队成员')
  return member
}

export function memberRoutes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  router.get('/api/teams/:teamId/members', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'viewer')
    const members = database
      .prepare(
        `SELECT user_id, role, joined_at, display_name, avatar_url
         FROM team_members JOIN users ON users.id = user_id WHERE team_id = ? ORDER BY joined_at`,
      )
      .all(team.id) as { avatar_url: string | null; display_name: string }[]
    response.json({
      members: members.map(({ display_name, avatar_url, ...member }) => ({
        ...member,
        profiles: { display_name, avatar_url: avatarAddress(platform, avatar_url) },
      })),
      myRole: team.role,
    })
  })

  router.post('/api/teams/:teamId/invite-by-email', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'admin')
    const role = requiredRole(request.body)
    const email = String(request.body.email ?? '').trim()
    if (!email) throw new Refusal(400, '请输入邮箱地址')
    const userId = findUserId(platform, email)
    if (!userId) throw new Refusal(404, '没有使用此邮箱注册的用户')
    if (
      database.prepare('SELECT 1 FROM team_members WHERE team_id = ? AND user_id = ?').get(team.id, userId)
    ) {
      throw new Refusal(409, '此人已是团队成员')
    }
    addMember(platform, team.id, userId, role)
    response.json({})
  })

  router.patch('/api/teams/:teamId/members/:userId', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'admin')
    const { userId } = request.params
    const role = requiredRole(request.body)
    if (findMember(platform, team.id, userId).role === 'owner') throw new Refusal(403, '不能更改所有者的角色')
    database
      .prepare('UPDATE team_members SET role = ? WHERE team_id = ? AND user_id = ?')
      .run(role, team.id, userId)
    response.json({})
  })

  /** Whoever names themselves leaves the team. */
  router.delete('/api/teams/:teamId/members/:userId', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'viewer')
    const { userId } = request.params
    if (userId !== signedInPerson(response).userId) requireRole(team.role, 'admin')
    if (findMember(platform, team.id, userId).role === 'owner') {
      throw new Refusal(403, '所有者不能退出团队，只能删除团队')
    }
    database.prepare('DELETE FROM team_members WHERE team_id = ? AND user_id = ?').run(team.id, userId)
    // What they were editing is free for the others at once.
    database
      .prepare(
        `DELETE FROM file_locks WHERE user_id = ? AND file_id IN
           (SELECT files.id FROM files JOIN spaces ON spaces.id = space_id WHERE team_id = ?)`,
      )
      .run(userId, team.id)
    response.json({})
  })
  return router
}
