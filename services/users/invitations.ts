import { randomInt, randomUUID } from 'node:crypto'
import { type Request, Router } from 'express'
import { accessTeam, signedInPerson } from '../access'
import { Refusal, requiredText } from '../http'
import type { Domain, Platform } from '../platform'
import { addMember, requiredRole } from '../teams/members'
import { avatarAddress } from './avatars'

/** Codes with which people invite their friends. */
const schema = `
  CREATE TABLE IF NOT EXISTS invitations (
    id TEXT PRIMARY KEY,
    code TEXT NOT NULL UNIQUE,
    owner_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    created_at TEXT NOT NULL,
    expires_at TEXT NOT NULL,
    used_by TEXT REFERENCES users (id) ON DELETE SET NULL,
    used_at TEXT
  );
`

const MONTHLY_QUOTA = 20
const VALID_FOR_MS = 7 * 24 * 60 * 60 * 1000
/** Without letters and digits that are taken for one another. */
const LETTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
const CODE_LENGTH = 8

/** The link's code waits in the friend's browser until they have an account. */
const COOKIE = 'selvane_invitation'

const newCode = () => Array.from({ length: CODE_LENGTH }, () => LETTERS[randomInt(LETTERS.length)]).join('')
const expiry = () => new Date(Date.now() + VALID_FOR_MS).toISOString()

/** Whoever has followed an invitation and now has an account has taken it up. */
export function redeemInvitation({ database }: Platform, request: Request, userId: string): void {
  const code = new RegExp(`(?:^|; )${COOKIE}=(\\w+)`).exec(request.headers.cookie ?? '')?.[1]
  if (!code) return
  const now = new Date().toISOString()
  database
    .prepare(
      `UPDATE invitations SET used_by = :userId, used_at = :now
       WHERE code = :code AND used_by IS NULL AND expires_at > :now AND owner_id <> :userId`,
    )
    .run({ code, userId, now })
}

function openRoutes(): Router {
  const router = Router()
  router.get('/', (request, response, next) => {
    const { code } = request.query
    if (typeof code === 'string' && /^\w{1,20}$/.test(code)) {
      response.cookie(COOKIE, code, {
        httpOnly: true,
        sameSite: 'lax',
        maxAge: VALID_FOR_MS,
        path: '/device',
      })
    }
    next()
  })
  return router
}

interface InvitationRow {
  readonly id: string
  readonly used_by: string | null
}

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  const findInvitation = (ownerId: string, id: string): InvitationRow => {
    const invitation = database
      .prepare('SELECT id, used_by FROM invitations WHERE id = ? AND owner_id = ?')
      .get(id, ownerId) as InvitationRow | undefined
    if (!invitation) throw new Refusal(404, '邀请码不存在')
    return invitation
  }

  router.get('/api/user/invitations', (_request, response) => {
    const rows = database
      .prepare(
        `SELECT invitations.id, code, invitations.created_at, expires_at, used_by, used_at,
                display_name, email, avatar_url
         FROM invitations LEFT JOIN users ON users.id = used_by
         WHERE owner_id = ? ORDER BY invitations.created_at DESC, invitations.rowid DESC`,
      )
      .all(signedInPerson(response).userId) as {
      used_by: string | null
      display_name: string
      email: string
      avatar_url: string | null
    }[]
    response.json({
      codes: rows.map(({ display_name, email, avatar_url, ...invitation }) => ({
        ...invitation,
        profiles: invitation.used_by && {
          display_name,
          email,
          avatar_url: avatarAddress(platform, avatar_url),
        },
      })),
      quota: MONTHLY_QUOTA,
    })
  })

  router.post('/api/user/invite', (_request, response) => {
    const { userId } = signedInPerson(response)
    const now = new Date()
    const monthBegan = new Date(now.getFullYear(), now.getMonth()).toISOString()
    const made = database
      .prepare('SELECT count(*) FROM invitations WHERE owner_id = ? AND used_by IS NULL AND created_at >= ?')
      .pluck()
      .get(userId, monthBegan) as number
    if (made >= MONTHLY_QUOTA) throw new Refusal(429, '本月的邀请码已用完')
    database
      .prepare('INSERT INTO invitations (id, code, owner_id, created_at, expires_at) VALUES (?, ?, ?, ?, ?)')
      .run(randomUUID(), newCode(), userId, now.toISOString(), expiry())
    response.json({})
  })

  router.delete('/api/user/invitations/expired', (_request, response) => {
    const { changes } = database
      .prepare('DELETE FROM invitations WHERE owner_id = ? AND used_by IS NULL AND expires_at <= ?')
      .run(signedInPerson(response).userId, new Date().toISOString())
    response.json({ deleted_count: changes })
  })

  router.delete('/api/user/invitations/:id', (request, response) => {
    const invitation = findInvitation(signedInPerson(response).userId, request.params.id)
    if (invitation.used_by) throw new Refusal(409, '已兑换的邀请码不能删除')
    database.prepare('DELETE FROM invitations WHERE id = ?').run(invitation.id)
    response.json({})
  })

  router.post('/api/user/invitations/:id/refresh', (request, response) => {
    const invitation = findInvitation(signedInPerson(response).userId, request.params.id)
    if (invitation.used_by) throw new Refusal(409, '此邀请码已兑换')
    database.prepare('UPDATE invitations SET expires_at = ? WHERE id = ?').run(expiry(), invitation.id)
    response.json({})
  })

  /** The teams that one manages, and where the friend stands in each. */
  router.get('/api/user/invitations/:id/team-spaces', (request, response) => {
    const { userId } = signedInPerson(response)
    const friendId = findInvitation(userId, request.params.id).used_by
    const spaces = database
      .prepare(
        `SELECT spaces.id AS spaceId, teams.name AS spaceName, teams.id AS teamId, teams.name AS teamName,
                mine.role AS myRole, friend.role AS inviteeRole, friend.joined_at AS inviteeJoinedAt
         FROM team_members AS mine
         JOIN teams ON teams.id = mine.team_id
         JOIN spaces ON spaces.team_id = teams.id
         LEFT JOIN team_members AS friend ON friend.team_id = teams.id AND friend.user_id = ?
         WHERE mine.user_id = ? AND mine.role IN ('owner', 'admin') ORDER BY mine.joined_at`,
      )
      .all(friendId, userId) as { inviteeRole: string | null }[]
    const friend = database
      .prepare(
        'SELECT id, display_name AS displayName, email, avatar_url AS avatarUrl FROM users WHERE id = ?',
      )
      .get(friendId) as { avatarUrl: string | null } | undefined
    response.json({
      spaces: spaces.map((space) => ({ ...space, isMember: space.inviteeRole !== null })),
      invitee: friend && { ...friend, avatarUrl: avatarAddress(platform, friend.avatarUrl) },
    })
  })

  /** Takes a friend into a team: somebody who came with one of the own codes. */
  router.post('/api/teams/:teamId/invite', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'admin')
    const friendId = requiredText(request.body, 'userId')
    const isFriend = database
      .prepare('SELECT 1 FROM invitations WHERE owner_id = ? AND used_by = ?')
      .get(signedInPerson(response).userId, friendId)
    if (!isFriend) throw new Refusal(404, '只能添加由您邀请的好友')
    addMember(platform, team.id, friendId, requiredRole(request.body))
    response.json({})
  })

  return router
}

export const invitations: Domain = { schema, openRoutes, routes }
