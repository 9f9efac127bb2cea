import type { RequestHandler, Response } from 'express'
import { readAccessToken, type SignedInPerson } from './accounts/tokens'
import { Refusal } from './http'
import type { Platform } from './platform'

export type Role = 'owner' | 'admin' | 'editor' | 'viewer'

const RANK: Record<Role, number> = { viewer: 0, editor: 1, admin: 2, owner: 3 }

export interface SpaceAccess {
  readonly id: string
  readonly type: 'personal' | 'team'
  readonly teamId: string | null
  readonly role: Role
}

export interface TeamAccess {
  readonly id: string
  readonly name: string
  readonly role: Role
}

/** Lets only requests with a valid access token pass, and remembers whose it is. */
export function requireSignIn(platform: Platform): RequestHandler {
  return (request, response, next) => {
    const [scheme, token] = (request.headers.authorization ?? '').split(' ')
    const person = scheme?.toLowerCase() === 'bearer' && token ? readAccessToken(platform, token) : null
    if (!person) throw new Refusal(401, '登录状态已失效，请重新登录')
    response.locals.person = person
    next()
  }
}

export function signedInPerson(response: Response): SignedInPerson {
  return response.locals.person as SignedInPerson
}

/** The space, if the signed-in person may act in it as `needed`. Spaces of other people count as missing. */
export function accessSpace(
  platform: Platform,
  response: Response,
  spaceId: string,
  needed: Role,
): SpaceAccess {
  const { userId } = signedInPerson(response)
  const space = platform.database
    .prepare(
      `SELECT spaces.id, spaces.type, spaces.team_id AS teamId,
              CASE WHEN spaces.owner_id = :userId THEN 'owner' ELSE team_members.role END AS role
       FROM spaces
       LEFT JOIN team_members ON team_members.team_id = spaces.team_id AND team_members.user_id = :userId
       WHERE spaces.id = :spaceId`,
    )
    .get({ userId, spaceId }) as (Omit<SpaceAccess, 'role'> & { role: Role | null }) | undefined
  return permit(space, needed, '空间不存在')
}

/** The team, if the signed-in person belongs to it and ranks at least as `needed`. */
export function accessTeam(platform: Platform, response: Response, teamId: string, needed: Role): TeamAccess {
  const team = platform.database
    .prepare(
      `SELECT teams.id, teams.name, team_members.role FROM teams
       JOIN team_members ON team_members.team_id = teams.id AND team_members.user_id = ?
       WHERE teams.id = ?`,
    )
    .get(signedInPerson(response).userId, teamId) as TeamAccess | undefined
  return permit(team, needed, '团队不存在')
}

function permit<T extends { role: Role | null }>(
  found: T | undefined,
  needed: Role,
  missing: string,
): T & { role: Role } {
  if (!found?.role) throw new Refusal(404, missing)
  if (RANK[found.role] < RANK[needed]) throw new Refusal(403, '没有权限')
  return found as T & { role: Role }
}
