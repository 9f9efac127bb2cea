/*
 * Lists, invites, changes and removes the members of a team. Each route first lets accessTeam
 * settle what the caller may do, and only then looks at the person concerned. The row of an owner
 * is neither changed nor removed here, so a team can't lose its owner this way. Whoever is removed
 * or becomes a viewer also loses their file locks in the same request.
 */
import { Router } from 'express'
import type { Role } from '../../bridge/platform/fields'
import { type TeamMember, teams } from '../../bridge/platform/teams'
import { say } from '../../bridge/say'
import { accessTeam, requireRole, signedInPerson } from '../access'
import { findUserId } from '../accounts/devices'
import { Refusal } from '../http'
import { createLimit } from '../limits'
import type { Platform } from '../platform'
import { serve } from '../serve'
import { avatarAddress } from '../users/avatars'

const HOUR_MS = 60 * 60 * 1000

/** Takes somebody into the team; who is in it already keeps their role. */
export function addMember({ database }: Platform, teamId: string, userId: string, role: Role): void {
  // The primary key of team and person turns a second insert into no change: an editor who is
  // added again as a viewer stays an editor. Callers get no sign of it.
  database
    .prepare(
      'INSERT INTO team_members (team_id, user_id, role, joined_at) VALUES (?, ?, ?, ?) ON CONFLICT DO NOTHING',
    )
    .run(teamId, userId, role, new Date().toISOString())
}

/**
 * Throws for somebody who isn't in the team, so callers can use the role without a check.
 */
function findMember({ database }: Platform, teamId: string, userId: string): { role: Role } {
  const member = database
    .prepare('SELECT role FROM team_members WHERE team_id = ? AND user_id = ?')
    .get(teamId, userId) as { role: Role } | undefined
  if (!member) throw new Refusal(404, say('not-a-member'))
  return member
}

/** What they were editing is free for the others at once. */
function endEditing({ database }: Platform, teamId: string, userId: string): void {
  // The inner query keeps to files in spaces of this team; locks that the person holds elsewhere
  // stay.
  database
    .prepare(
      `DELETE FROM file_locks WHERE user_id = ? AND file_id IN
         (SELECT files.id FROM files JOIN spaces ON spaces.id = space_id WHERE team_id = ?)`,
    )
    .run(userId, teamId)
}

export function memberRoutes(platform: Platform): Router {
  const { database } = platform
  // Its answers tell who has an account here: enough for a choir, too few for a list of addresses.
  const limitLookUps = createLimit(60, HOUR_MS)
  const router = Router()

  serve(router, teams.members, ({ params }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'viewer')
    const members = database
      .prepare(
        `SELECT user_id, role, joined_at, display_name, avatar_url
         FROM team_members JOIN users ON users.id = user_id WHERE team_id = ? ORDER BY joined_at`,
      )
      .all(team.id) as (TeamMember & { display_name: string; avatar_url: string | null })[]
    // The name and picture move into a nested object, and the other columns pass through as they
    // are.
    return {
      members: members.map(({ display_name, avatar_url, ...member }) => ({
        ...member,
        profiles: { display_name, avatar_url: avatarAddress(platform, avatar_url) },
      })),
      myRole: team.role,
    }
  })

  serve(router, teams.inviteByEmail, ({ params, body }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'admin')
    // Counts before the look-up, so an address that belongs to nobody uses up a try as well.
    limitLookUps(signedInPerson(response).userId)
    const userId = findUserId(platform, body.email)
    if (!userId) throw new Refusal(404, say('address-unknown'))
    // Has to be asked here, since addMember would pass over an existing member without a word and
    // the caller would believe the new role was given.
    if (
      database.prepare('SELECT 1 FROM team_members WHERE team_id = ? AND user_id = ?').get(team.id, userId)
    ) {
      throw new Refusal(409, say('member-already'))
    }
    addMember(platform, team.id, userId, body.role)
    return {}
  })

  serve(router, teams.changeRole, ({ params: { teamId, userId }, body }, response) => {
    const team = accessTeam(platform, response, teamId, 'admin')
    // Also answers 404 for somebody outside the team, so the update below always has a row to
    // change.
    if (findMember(platform, team.id, userId).role === 'owner')
      throw new Refusal(403, say('owner-keeps-role'))
    database
      .prepare('UPDATE team_members SET role = ? WHERE team_id = ? AND user_id = ?')
      .run(body.role, team.id, userId)
    // Admins and editors may still edit, so a change between these two leaves their locks alone.
    if (body.role === 'viewer') endEditing(platform, team.id, userId)
    return {}
  })

  serve(router, teams.removeMember, ({ params: { teamId, userId } }, response) => {
    // Asks only for a viewer, because everybody may leave by themselves. Removing somebody else
    // takes an admin, which the next line checks.
    const team = accessTeam(platform, response, teamId, 'viewer')
    if (userId !== signedInPerson(response).userId) requireRole(team.role, 'admin')
    // Holds for owners who want to leave as well as for admins who want to remove them.
    if (findMember(platform, team.id, userId).role === 'owner') {
      throw new Refusal(403, say('owner-cannot-leave'))
    }
    database.prepare('DELETE FROM team_members WHERE team_id = ? AND user_id = ?').run(team.id, userId)
    endEditing(platform, team.id, userId)
    return {}
  })
  return router
}
