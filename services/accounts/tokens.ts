import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { type PlatformDatabase, readSetting, writeSetting } from '../database'
import type { Platform } from '../platform'

export interface SignedInPerson {
  readonly userId: string
  readonly email: string
  readonly deviceId: string
}

/** A credential that can't be guessed. Only its hash is stored. */
export const newSecret = () => randomBytes(32).toString('base64url')

export const hashSecret = (secret: string) => createHash('sha256').update(secret).digest('hex')

const encodePart = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')

/** Made once for each installation, so that tokens stay valid over a restart. */
function signingKey(database: PlatformDatabase): string {
  const stored = readSetting(database, 'signingKey')
  if (stored) return stored
  const key = newSecret()
  writeSetting(database, 'signingKey', key)
  return key
}

const sign = (database: PlatformDatabase, content: string) =>
  createHmac('sha256', signingKey(database)).update(content).digest()

export function issueAccessToken(platform: Platform, person: SignedInPerson): string {
  const now = Math.floor(Date.now() / 1000)
  const header = encodePart({ alg: 'HS256', typ: 'JWT' })
  const claims = encodePart({
    sub: person.userId,
    email: person.email,
    device: person.deviceId,
    iat: now,
    exp: now + platform.accessTokenSeconds,
  })
  const content = `${header}.${claims}`
  return `${content}.${sign(platform.database, content).toString('base64url')}`
}

/** Whose token it is, or null when it is forged, expired or belongs to a device that has been unbound. */
export function readAccessToken(platform: Platform, token: string): SignedInPerson | null {
  const [header, claims, signature] = token.split('.')
  if (!header || !claims || !signature) return null
  const given = Buffer.from(signature, 'base64url')
  const expected = sign(platform.database, `${header}.${claims}`)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
  const { sub, email, device, exp } = JSON.parse(Buffer.from(claims, 'base64url').toString())
  if (exp * 1000 <= Date.now()) return null
  const isBound = platform.database
    .prepare('SELECT 1 FROM devices WHERE id = ? AND user_id = ?')
    .get(device, sub)
  return isBound ? { userId: sub, email, deviceId: device } : null
}
