import type { Request, RequestHandler, Response } from 'express'
import type { Role } from '../bridge/platform/fields'
import { say } from '../bridge/say'
import { isSameSecret, readAccessToken, type SignedInPerson } from './accounts/tokens'
import { Refusal } from './http'
import type { Platform } from './platform'

const RANK: Record<Role, number> = { viewer: 0, editor: 1, admin: 2, owner: 3 }

export interface SpaceAccess {
  readonly id: string
  /** absent for a person's own space */
  readonly teamId: string | null
  readonly quotaBytes: number
  readonly role: Role
}

interface TeamAccess {
  readonly id: string
  readonly name: string
  readonly role: Role
}

function readPerson(platform: Platform, { headers }: Request): SignedInPerson | null {
  const [scheme, token] = (headers.authorization ?? '').split(' ')
  return scheme?.toLowerCase() === 'bearer' && token ? readAccessToken(platform, token) : null
}

/** Lets only requests with a valid access token pass, and remembers whose it is. */
export function requireSignIn(platform: Platform): RequestHandler {
  return (request, response, next) => {
    const person = readPerson(platform, request)
    if (!person) throw new Refusal(401, say('signed-out'))
    response.locals.person = person
    next()
  }
}

/** Lets the program pass that started the services, by their key, and others in the name of a signed-in person. */
export function requireServiceKey(platform: Platform): RequestHandler {
  return (request, response, next) => {
    const hasKey = isSameSecret(request.get('x-api-key') ?? '', platform.webServiceKey)
    const person = hasKey ? null : readPerson(platform, request)
    if (!hasKey && !person) throw new Refusal(401, say('service-key-wrong'))
    response.locals.person = person
    next()
  }
}

/** Lets only requests pass that carry the secret in this header. */
export function requireSecret(header: string, secret: string, refusal: Refusal): RequestHandler {
  return (request, _response, next) => {
    if (!isSameSecret(request.get(header) ?? '', secret)) throw refusal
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
  if (!team) throw new Refusal(404, say('team-missing'))
  requireRole(team.role, needed)
  return team
}

/** The space, if it is the signed-in person's own or their team's, and they rank at least as `needed` there. */
export function accessSpace(
  platform: Platform,
  response: Response,
  spaceId: string,
  needed: Role,
): SpaceAccess {
  const { userId } = signedInPerson(response)
  const space = platform.database
    .prepare(
      `SELECT spaces.id, spaces.team_id AS teamId, spaces.quota_bytes AS quotaBytes,
              CASE WHEN spaces.owner_id = :userId THEN 'owner' ELSE team_members.role END AS role
       FROM spaces
       LEFT JOIN team_members ON team_members.team_id = spaces.team_id AND team_members.user_id = :userId
       WHERE spaces.id = :spaceId`,
    )
    .get({ userId, spaceId }) as SpaceAccess | undefined
  if (!space?.role) throw new Refusal(404, say('space-missing'))
  requireRole(space.role, needed)
  return space
}

/** Whether a device still gets at a space: its person belongs there, and nobody has signed it out. */
export const reachesSpace = ({ database }: Platform, deviceId: string | undefined, spaceId: string) =>
  database
    .prepare(
      `SELECT 1 FROM devices
       JOIN spaces ON spaces.id = ?
       LEFT JOIN team_members ON team_members.team_id = spaces.team_id AND team_members.user_id = devices.user_id
       WHERE devices.id = ? AND (spaces.owner_id = devices.user_id OR team_members.role IS NOT NULL)`,
    )
    .get(spaceId, deviceId) !== undefined

export function requireRole(role: Role, needed: Role): void {
  if (RANK[role] < RANK[needed]) throw new Refusal(403, say('no-right'))
}
