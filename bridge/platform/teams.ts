import { boolean, maxLength, object, optional, pipe } from 'valibot'
import { told } from '../say'
import { givenRole, listOf, type Role, text } from './fields'
import { del, get, patch, post, put } from './route'

/** How others see a person. */
export interface PlatformProfile {
  readonly display_name?: string | null
  readonly avatar_url?: string | null
}

export interface TeamMember {
  readonly user_id: string
  readonly role: Role
  /** ISO 8601 */
  readonly joined_at: string
  readonly profiles: PlatformProfile
}

export const teams = {
  create: post('/api/teams', { name: text }).answers<{ readonly teamId: string; readonly spaceId: string }>(),
  rename: patch('/api/teams/:teamId', { name: text }),
  delete: del('/api/teams/:teamId'),

  members: get('/api/teams/:teamId/members').answers<{
    readonly members: readonly TeamMember[]
    /** the signed-in person's own */
    readonly myRole: Role
  }>(),
  /** Takes in whoever has an account with this address. */
  inviteByEmail: post('/api/teams/:teamId/invite-by-email', { email: text, role: givenRole }),
  changeRole: patch('/api/teams/:teamId/members/:userId', { role: givenRole }),
  /** Whoever names themselves leaves the team. */
  removeMember: del('/api/teams/:teamId/members/:userId'),
}

/** A function that somebody serves in: one of the usual ones, or one of the team's own. */
export interface RoleAssignment {
  readonly userId: string
  readonly roleId: string
}

export interface ServingPerson extends RoleAssignment {
  readonly displayName: string
  /** The calendar tells who is in the team no more. An older platform doesn't. */
  readonly hasLeft?: boolean
}

export interface MemberRoleAssignment {
  readonly roleId: string
  readonly isPrimary: boolean
}

/** Everybody who serves, whole: who isn't named serves no longer. */
export const assignments = listOf(object({ userId: text, roleId: text }), 1000)

/** Who serves in which function. */
export const serviceRoles = {
  /** the team's own; the usual ones are known */
  list: get('/api/teams/:teamId/worship-roles').answers<{
    readonly roles: readonly { readonly id: string; readonly name: string; readonly color?: string }[]
  }>(),
  create: post('/api/teams/:teamId/worship-roles', {
    name: pipe(text, maxLength(30, told('role-name-too-long'))),
  }),
  /** Whoever had the role has it no longer. */
  delete: del('/api/teams/:teamId/worship-roles/:roleId'),

  ofMembers: get('/api/teams/:teamId/member-worship-roles').answers<{
    /** by user id */
    readonly assignments: Readonly<Record<string, readonly MemberRoleAssignment[]>>
  }>(),
  setForMember: put('/api/teams/:teamId/members/:userId/worship-roles', {
    roles: listOf(object({ roleId: text, isPrimary: optional(boolean(), false) }), 200),
  }),

  ofFile: get('/api/spaces/:spaceId/files/:fileId/role-assignments').answers<{
    readonly assignments: readonly ServingPerson[]
  }>(),
  setForFile: put('/api/spaces/:spaceId/files/:fileId/role-assignments', { assignments }),
  ofFiles: get('/api/spaces/:spaceId/file-role-summary').answers<{
    /** by file id */
    readonly summary: Readonly<
      Record<string, readonly { readonly roleId: string; readonly displayName: string }[]>
    >
  }>(),
}
