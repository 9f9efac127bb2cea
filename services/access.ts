import type { RequestHandler, Response } from 'express'
import { readAccessToken, type SignedInPerson } from './accounts/tokens'
import { Refusal } from './http'
import type { Platform } from './platform'

export type Role = 'owner' | 'admin' | 'editor' | 'viewer'

const RANK: Record<Role, number> = { viewer: 0, editor: 1, admin: 2, owner: 3 }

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

/**
 * The team, if the signed-in person belongs to it and ranks at least as `needed`. Other people's teams count as
 * missing.
 */
export function accessTeam(platform: Platform, response: Response, teamId: string, needed: Role): TeamAccess {
  const team = platform.database
    .prepare(
      `SELECT teams.id, teams.name, team_members.role FROM teams
       JOIN team_members ON team_members.team_id = teams.id AND team_members.user_id = ?
       WHERE teams.id = ?`,
    )
    .get(signedInPerson(response).userId, teamId) as TeamAccess | undefined
  if (!team) throw new Refusal(404, '团队不存在')
  if (RANK[team.role] < RANK[needed]) throw new Refusal(403, '没有权限')
  return team
}
