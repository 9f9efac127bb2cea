/*
 * Serves profile pictures and a signed-in person's own profile. A picture takes three steps: it is
 * announced under an account, its bytes are sent by PUT to an address with a secret, and it is
 * then chosen by its full address. The table `avatar_uploads` links the first two steps, so the
 * PUT needs no signed-in person.
 */
import { join } from 'node:path'
import express, { Router } from 'express'
import { LARGEST_AVATAR, users as rows } from '../../bridge/platform/users'
import { signedInPerson } from '../access'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import {
  AVATARS,
  announceAvatar,
  avatarAddress,
  chooseAvatar,
  receiveAvatar,
  requireAnnounced,
} from './avatars'

const schema = `
  CREATE TABLE IF NOT EXISTS avatar_uploads (
    secret_hash TEXT PRIMARY KEY,
    path TEXT NOT NULL,
    checksum TEXT NOT NULL,
    expires_at INTEGER NOT NULL
  );
`

interface Profile {
  readonly email: string
  readonly display_name: string
  readonly avatar_url: string | null
}

/** Pictures are shown and sent without a token; their addresses can't be guessed. */
function openRoutes(platform: Platform): Router {
  const router = Router()
  // A picture's name is the hash of its content, so an address never gets other bytes and browsers
  // may keep it for a year.
  router.use(
    AVATARS,
    express.static(join(platform.folder, AVATARS), {
      index: false,
      redirect: false,
      immutable: true,
      maxAge: '1y',
      // They came from outside: nobody may take them for anything but pictures.
      setHeaders: (response) => response.set('X-Content-Type-Options', 'nosniff'),
    }),
  )
  // Every content type is read into a Buffer, since `receiveAvatar` refuses anything else.
  const body = express.raw({ type: () => true, limit: LARGEST_AVATAR })
  const upload = '/avatar-uploads/:secret'
  router.put(upload, ({ params }, _response, next) => {
    // Before anything is read: strangers could fill the memory with it.
    requireAnnounced(platform, params.secret)
    next()
  })
  router.put(upload, body, async (request, response) => {
    // Looks the secret up again, as it may have expired or been used while the body was arriving.
    await receiveAvatar(platform, request.params.secret, request.body)
    response.json({})
  })
  return router
}

function routes(platform: Platform): Router {
  const profile = platform.database.prepare('SELECT email, display_name, avatar_url FROM users WHERE id = ?')
  const router = Router()
  serve(router, rows.me, (_asked, response) => {
    const { userId } = signedInPerson(response)
    const person = profile.get(userId) as Profile
    // `avatar_url` comes after the spread so that the full address replaces the stored path; null
    // stays null.
    return { id: userId, ...person, avatar_url: avatarAddress(platform, person.avatar_url) }
  })
  serve(router, rows.chooseAvatar, async ({ body }, response) => {
    await chooseAvatar(platform, signedInPerson(response).userId, body.avatarUrl)
    return {}
  })
  serve(router, rows.announceAvatar, ({ body }, response) =>
    announceAvatar(platform, signedInPerson(response).userId, body),
  )
  return router
}

/** What a person tells the others about themselves. */
export const users: Domain = { schema, openRoutes, routes }
