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

/** Takes as long for any wrong secret, so that nobody can feel their way to the right one. */
export const isSameSecret = (given: string, expected: string) =>
  timingSafeEqual(Buffer.from(hashSecret(given)), Buffer.from(hashSecret(expected)))

const encodePart = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')

/** Made once for each installation, so that what it vouches for stays valid over a restart. */
export function keptSecret(database: PlatformDatabase, name: string): string {
  const stored = readSetting(database, name)
  if (stored) return stored
  const secret = newSecret()
  writeSetting(database, name, secret)
  return secret
}

const sign = (database: PlatformDatabase, content: string) =>
  createHmac('sha256', keptSecret(database, 'signingKey')).update(content).digest()

type Claims = Readonly<Record<string, unknown>>

/** A token that says what it says for so many seconds, and that nobody else can write. */
export function signClaims({ database }: Platform, claims: Claims, seconds: number): string {
  const now = Math.floor(Date.now() / 1000)
  const header = encodePart({ alg: 'HS256', typ: 'JWT' })
  const content = `${header}.${encodePart({ ...claims, iat: now, exp: now + seconds })}`
  return `${content}.${sign(database, content).toString('base64url')}`
}

/** What a token says, also when its time is over; null when it isn't ours. */
export function readClaims(
  { database }: Platform,
  token: string,
): { readonly claims: Claims; readonly hasExpired: boolean } | null {
  const [header, content, signature] = token.split('.')
  if (!header || !content || !signature) return null
  const given = Buffer.from(signature, 'base64url')
  const expected = sign(database, `${header}.${content}`)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
  const claims = JSON.parse(Buffer.from(content, 'base64url').toString())
  return { claims, hasExpired: claims.exp * 1000 <= Date.now() }
}

export function issueAccessToken(platform: Platform, person: SignedInPerson): string {
  const { userId: sub, email, deviceId: device } = person
  return signClaims(platform, { sub, email, device }, platform.accessTokenSeconds)
}

/** Whose token it is, or null when it is forged, expired or belongs to a device that has been unbound. */
export function readAccessToken(platform: Platform, token: string): SignedInPerson | null {
  const read = readClaims(platform, token)
  if (!read || read.hasExpired) return null
  const { sub, email, device } = read.claims as { sub: string; email: string; device: string }
  const isBound = platform.database
    .prepare('SELECT 1 FROM devices WHERE id = ? AND user_id = ?')
    .get(device ?? '', sub ?? '')
  return isBound ? { userId: sub, email, deviceId: device } : null
}
