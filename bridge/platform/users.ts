import { maxValue, pipe, regex, string } from 'valibot'
import { told } from '../say'
import { bytes, givenRole, maybeText, type Role, text } from './fields'
import { del, get, patch, post } from './route'

const MIB = 1024 ** 2
export const LARGEST_AVATAR = 2 * MIB

/** What a person tells the others about themselves. */
export const users = {
  me: get('/api/user/me').answers<{
    readonly id: string
    readonly email: string
    readonly display_name: string
    readonly avatar_url: string | null
  }>(),
  /** Takes a picture that has been sent. */
  chooseAvatar: patch('/api/user/me', { avatarUrl: text }),
  announceAvatar: post('/api/user/avatar/upload-url', {
    /** SHA-256 */
    checksum: pipe(string(), regex(/^[0-9a-f]{64}$/, told('avatar-unsupported'))),
    ext: pipe(string(), regex(/^\.(jpg|png|webp)$/, told('avatar-unsupported'))),
    size: pipe(bytes, maxValue(LARGEST_AVATAR, told('avatar-too-large'))),
    mimeType: maybeText,
  }).answers<
    | { readonly action: 'keep'; readonly avatarUrl: string }
    | { readonly action: 'upload'; readonly avatarUrl: string; readonly signedUrl: string }
  >(),
}

/** One code as the platform lists it. Times are ISO 8601 texts. */
export interface Invitation {
  readonly id: string
  readonly code: string
  readonly created_at: string
  readonly expires_at: string
  /** who has come with it */
  readonly used_by: string | null
  readonly used_at: string | null
  readonly profiles: {
    readonly display_name: string
    readonly email: string
    readonly avatar_url: string | null
  } | null
}

/** A team that one manages, and where the friend stands in it. */
export interface FriendsTeam {
  readonly spaceId: string
  readonly spaceName: string
  readonly teamId: string
  readonly teamName: string
  readonly myRole: Role
  readonly isMember: boolean
  readonly inviteeRole: Role | null
  readonly inviteeJoinedAt: string | null
}

const INVITATION = '/api/user/invitations/:invitationId'

/** Codes with which people invite their friends. */
export const invitations = {
  list: get('/api/user/invitations').answers<{
    readonly codes: readonly Invitation[]
    /** how many can be made in a month */
    readonly quota: number
  }>(),
  create: post('/api/user/invite'),
  deleteExpired: del('/api/user/invitations/expired').answers<{ readonly deleted_count: number }>(),
  delete: del(INVITATION),
  refresh: post(`${INVITATION}/refresh`),
  teams: get(`${INVITATION}/team-spaces`).answers<{
    readonly spaces: readonly FriendsTeam[]
    readonly invitee?: {
      readonly id: string
      readonly displayName: string
      readonly email: string
      readonly avatarUrl: string | null
    }
  }>(),
  /** Takes a friend into a team: somebody who came with one of the own codes. */
  takeIntoTeam: post('/api/teams/:teamId/invite', { userId: text, role: givenRole }),
}
