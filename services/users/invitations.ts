/*
 * Makes, lists, renews and redeems the codes that let new people in, and lets a host take those
 * who came into teams. A link's code goes into a cookie, from which `followedInvitation` reads it
 * at sign-up. `isOpenInvitation` only looks, while `redeemInvitation` uses the code up. A used
 * invitation stays as the record that two people know each other, and the team routes rely on it.
 */
import { randomInt, randomUUID } from 'node:crypto'
import { type Request, Router } from 'express'
import { type FriendsTeam, type Invitation, invitations as rows } from '../../bridge/platform/users'
import { say } from '../../bridge/say'
import { accessTeam, signedInPerson } from '../access'
import type { PlatformDatabase } from '../database'
import { Refusal } from '../http'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { addMember } from '../teams/members'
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
  CREATE INDEX IF NOT EXISTS invitations_of_person ON invitations (owner_id);
  -- Codes of whoever runs the platform: the first account has nobody who could invite it.
  CREATE TABLE IF NOT EXISTS admissions (code TEXT PRIMARY KEY, expires_at TEXT NOT NULL);
`

/**
 * Limits the unused invitations made in the current month, not all that were ever made.
 */
const MONTHLY_QUOTA = 20
const VALID_FOR_MS = 7 * 24 * 60 * 60 * 1000
/** Without letters and digits that are taken for one another. */
const LETTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
/**
 * With 31 characters to choose from, that makes 31^8, about 850 billion codes.
 */
const CODE_LENGTH = 8

/** The link's code waits in the friend's browser until they have an account. */
const COOKIE = 'selvane_invitation'

const newCode = () => Array.from({ length: CODE_LENGTH }, () => LETTERS[randomInt(LETTERS.length)]).join('')
/**
 * ISO times in UTC all have the same length, so SQL can compare them as text.
 */
const expiry = () => new Date(Date.now() + VALID_FOR_MS).toISOString()

/** A code for somebody who is to have an account, whoever they are. */
export function newAdmission(database: PlatformDatabase): string {
  // Lies in a table of its own, since an invitation must have an owner.
  const code = newCode()
  database.prepare('INSERT INTO admissions (code, expires_at) VALUES (?, ?)').run(code, expiry())
  return code
}

/** The code in an invitation's link. */
export const linkedInvitation = ({ query: { code } }: Request): string =>
  typeof code === 'string' && /^\w{1,20}$/.test(code) ? code : ''

/** The code of the invitation that this browser has followed. */
export const followedInvitation = ({ headers }: Request): string =>
  new RegExp(`(?:^|; )${COOKIE}=(\\w+)`).exec(headers.cookie ?? '')?.[1] ?? ''

/** However it was typed. */
const normaliseCode = (typed: string) => typed.toUpperCase().replace(/[^A-Z0-9]/g, '')

export function isOpenInvitation({ database }: Platform, typed: string): boolean {
  // "abcd-2345" becomes "ABCD2345", the form in which codes are stored. A code ends at the very
  // moment of `expires_at`, which `deleteExpired` counts as expired, too.
  const values = { code: normaliseCode(typed), now: new Date().toISOString() }
  return (
    database
      .prepare(
        `SELECT 1 FROM invitations WHERE code = :code AND used_by IS NULL AND expires_at > :now
         UNION ALL SELECT 1 FROM admissions WHERE code = :code AND expires_at > :now`,
      )
      .get(values) !== undefined
  )
}

/** Notes who has come with a code. It serves nobody else then. */
export function redeemInvitation({ database }: Platform, typed: string, userId: string): void {
  const code = normaliseCode(typed)
  if (!code) return
  const now = new Date().toISOString()
  database.prepare('DELETE FROM admissions WHERE code = ?').run(code)
  // The conditions belong to the update itself, so whoever comes second can't replace the first. A
  // code that is used, expired or the person's own changes no row and raises no error.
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
    const code = linkedInvitation(request)
    if (code) {
      // The browser sends it back only under `/device`, where people sign up. It lasts as long as
      // a fresh code.
      response.cookie(COOKIE, code, {
        httpOnly: true,
        sameSite: 'lax',
        maxAge: VALID_FOR_MS,
        path: '/device',
      })
    }
    // The page itself is answered further on, with or without a code.
    next()
  })
  return router
}

/**
 * `used_by` is null until somebody redeems the code, and again once that account is deleted.
 */
interface InvitationRow {
  readonly id: string
  readonly used_by: string | null
}

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  // Somebody else's invitation is refused just like one that doesn't exist, so ids tell nothing.
  const findInvitation = (ownerId: string, id: string): InvitationRow => {
    const invitation = database
      .prepare('SELECT id, used_by FROM invitations WHERE id = ? AND owner_id = ?')
      .get(id, ownerId) as InvitationRow | undefined
    if (!invitation) throw new Refusal(404, say('invitation-missing'))
    return invitation
  }

  serve(router, rows.list, (_asked, response) => {
    // The left join keeps invitations nobody has used. Those made in the same millisecond are
    // ordered by `rowid`.
    const listed = database
      .prepare(
        `SELECT invitations.id, code, invitations.created_at, expires_at, used_by, used_at,
                display_name, email, avatar_url
         FROM invitations LEFT JOIN users ON users.id = used_by
         WHERE owner_id = ? ORDER BY invitations.created_at DESC, invitations.rowid DESC`,
      )
      .all(signedInPerson(response).userId) as (Omit<Invitation, 'profiles'> & {
      display_name: string
      email: string
      avatar_url: string | null
    })[]
    return {
      codes: listed.map(({ display_name, email, avatar_url, ...invitation }) => ({
        ...invitation,
        profiles: invitation.used_by
          ? { display_name, email, avatar_url: avatarAddress(platform, avatar_url) }
          : null,
      })),
      quota: MONTHLY_QUOTA,
    }
  })

  serve(router, rows.create, (_asked, response) => {
    const { userId } = signedInPerson(response)
    const now = new Date()
    // Midnight of the first by the server's clock, written in UTC like `created_at`: in March 2024
    // at UTC+8 that is 2024-02-29T16:00:00.000Z.
    const monthBegan = new Date(now.getFullYear(), now.getMonth()).toISOString()
    const made = database
      .prepare('SELECT count(*) FROM invitations WHERE owner_id = ? AND used_by IS NULL AND created_at >= ?')
      .pluck()
      .get(userId, monthBegan) as number
    // Of 20 made this month, 3 used leave 17 that count, so three more can be made. Deleting an
    // unused one makes room as well.
    if (made >= MONTHLY_QUOTA) throw new Refusal(429, say('invitations-used-up'))
    database
      .prepare('INSERT INTO invitations (id, code, owner_id, created_at, expires_at) VALUES (?, ?, ?, ?, ?)')
      .run(randomUUID(), newCode(), userId, now.toISOString(), expiry())
    return {}
  })

  // Before the one that takes any id.
  serve(router, rows.deleteExpired, (_asked, response) => {
    const { changes } = database
      .prepare('DELETE FROM invitations WHERE owner_id = ? AND used_by IS NULL AND expires_at <= ?')
      .run(signedInPerson(response).userId, new Date().toISOString())
    return { deleted_count: changes }
  })

  serve(router, rows.delete, ({ params }, response) => {
    const invitation = findInvitation(signedInPerson(response).userId, params.invitationId)
    // The row is what `takeIntoTeam` looks for; without it the friend would count as a stranger.
    if (invitation.used_by) throw new Refusal(409, say('invitation-used-stays'))
    database.prepare('DELETE FROM invitations WHERE id = ?').run(invitation.id)
    return {}
  })

  serve(router, rows.refresh, ({ params }, response) => {
    const invitation = findInvitation(signedInPerson(response).userId, params.invitationId)
    if (invitation.used_by) throw new Refusal(409, say('invitation-used'))
    // The seven days run from now and aren't added to what was left, so an expired code opens
    // again. `created_at` stays, and with it the month it counts for.
    database.prepare('UPDATE invitations SET expires_at = ? WHERE id = ?').run(expiry(), invitation.id)
    return {}
  })

  serve(router, rows.teams, ({ params }, response) => {
    const { userId } = signedInPerson(response)
    // Null while nobody has used the code. Then the join below finds no membership, every
    // `isMember` is false, and the reply has no `invitee`.
    const friendId = findInvitation(userId, params.invitationId).used_by
    // One row for each space of the teams this person owns or administers. The friend's columns
    // are null where they aren't a member.
    const managed = database
      .prepare(
        `SELECT spaces.id AS spaceId, teams.name AS spaceName, teams.id AS teamId, teams.name AS teamName,
                mine.role AS myRole, friend.role AS inviteeRole, friend.joined_at AS inviteeJoinedAt
         FROM team_members AS mine
         JOIN teams ON teams.id = mine.team_id
         JOIN spaces ON spaces.team_id = teams.id
         LEFT JOIN team_members AS friend ON friend.team_id = teams.id AND friend.user_id = ?
         WHERE mine.user_id = ? AND mine.role IN ('owner', 'admin') ORDER BY mine.joined_at`,
      )
      .all(friendId, userId) as Omit<FriendsTeam, 'isMember'>[]
    const friend = database
      .prepare(
        'SELECT id, display_name AS displayName, email, avatar_url AS avatarUrl FROM users WHERE id = ?',
      )
      .get(friendId) as
      | { id: string; displayName: string; email: string; avatarUrl: string | null }
      | undefined
    return {
      spaces: managed.map((space) => ({ ...space, isMember: space.inviteeRole !== null })),
      invitee: friend && { ...friend, avatarUrl: avatarAddress(platform, friend.avatarUrl) },
    }
  })

  serve(router, rows.takeIntoTeam, ({ params, body }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'admin')
    // `expires_at` plays no part: once a code was used, the friend can be taken in at any later
    // time.
    const isFriend = database
      .prepare('SELECT 1 FROM invitations WHERE owner_id = ? AND used_by = ?')
      .get(signedInPerson(response).userId, body.userId)
    if (!isFriend) throw new Refusal(404, say('friends-only'))
    addMember(platform, team.id, body.userId, body.role)
    return {}
  })

  return router
}

export const invitations: Domain = {
  schema,
  sums: [{ table: 'invitations', of: ['owner_id'], most: 10_000 }],
  openRoutes,
  routes,
}
