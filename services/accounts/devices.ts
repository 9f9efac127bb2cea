import { randomInt, randomUUID } from 'node:crypto'
import type { accounts } from '../../bridge/platform/accounts'
import type { ReplyOf } from '../../bridge/platform/route'
import type { AddedColumn, PlatformDatabase } from '../database'
import type { Platform } from '../platform'
import { createPersonalSpace } from '../spaces/create'
import { hashSecret, issueAccessToken, newSecret, type SignedInPerson } from './tokens'

const CODE_LIFETIME_MS = 15 * 60 * 1000
const DAY_MS = 24 * 60 * 60 * 1000

/** Anybody can begin a sign-in. Of more than a whole country needs in a quarter of an hour, the oldest go. */
const MOST_CODES = 10_000

// Nothing that is easily misread on a screen or misheard across a room, and no vowels that could spell words.
const CODE_LETTERS = 'BCDFGHJKMNPQRTVWXZ'
const CODE_DIGITS = '2345679'

/** Of one person, who seldom signs out. */
const MOST_DEVICES = 1000

export type CodeState = 'unknown' | 'expired' | 'pending' | 'approved'

/** Which copy of the program it is, whoever signs in there. Earlier versions don't tell. */
export const installationColumns: readonly AddedColumn[] = ['devices', 'device_codes'].map((table) => ({
  table,
  column: 'installation',
  type: 'TEXT',
  isSearched: true,
}))

interface CodeRow {
  readonly deviceId: string | null
  readonly deviceName: string
  readonly installation: string | null
  readonly expiresAt: number
}

interface DeviceRow extends SignedInPerson {
  readonly deviceName: string
  readonly boundAt: string
}

const pick = (characters: string) =>
  Array.from({ length: 4 }, () => characters[randomInt(characters.length)]).join('')

/** As the program shows it, however it was typed. */
export function normaliseUserCode(typed: string): string {
  const characters = typed.toUpperCase().replace(/[^A-Z0-9]/g, '')
  return characters.length > 4 ? `${characters.slice(0, 4)}-${characters.slice(4)}` : characters
}

interface NewDevice {
  readonly deviceName: string
  readonly installation?: string | null
}

export function startAuthorization(platform: Platform, { deviceName, installation = null }: NewDevice) {
  const { database } = platform
  // Expired codes stay for a day, so that the approval page can tell an old code from a mistyped one.
  database.prepare('DELETE FROM device_codes WHERE expires_at < ?').run(Date.now() - DAY_MS)
  database
    .prepare('DELETE FROM device_codes WHERE rowid <= (SELECT MAX(rowid) FROM device_codes) - ?')
    .run(MOST_CODES)
  const insert = database.prepare(
    `INSERT INTO device_codes (code_hash, user_code, device_name, installation, expires_at)
     VALUES (:codeHash, :userCode, :deviceName, :installation, :expiresAt)
     ON CONFLICT (user_code) DO NOTHING`,
  )
  const deviceCode = newSecret()
  let userCode: string
  do userCode = `${pick(CODE_LETTERS)}-${pick(CODE_DIGITS)}`
  while (
    insert.run({
      codeHash: hashSecret(deviceCode),
      userCode,
      deviceName,
      installation,
      expiresAt: Date.now() + CODE_LIFETIME_MS,
    }).changes === 0
  )
  return { userCode, deviceCode }
}

export function codeState(platform: Platform, userCode: string): CodeState {
  return stateOf(findByUserCode(platform, userCode))
}

/**
 * Binds the device that waits with this code to the account of the address, which is created at its first use. Without
 * a name the person keeps the one they have.
 * Answers the state the code was in; only a pending one can be approved.
 */
export function approveCode(platform: Platform, userCode: string, email: string, name: string): CodeState {
  const { database } = platform
  return database.transaction(() => {
    const code = findByUserCode(platform, userCode)
    const state = stateOf(code)
    if (!code || state !== 'pending') return state
    const userId = signUpOrRename(platform, email, name)
    const deviceId = randomUUID()
    database
      .prepare('INSERT INTO devices (id, user_id, name, installation, bound_at) VALUES (?, ?, ?, ?, ?)')
      .run(deviceId, userId, code.deviceName, code.installation, new Date().toISOString())
    database
      .prepare(
        `DELETE FROM devices WHERE id IN
           (SELECT id FROM devices WHERE user_id = ? ORDER BY bound_at DESC LIMIT -1 OFFSET ?)`,
      )
      .run(userId, MOST_DEVICES)
    // Whoever signed out here has left the files that they had open, and may have had no network to say so.
    database
      .prepare(
        'DELETE FROM file_locks WHERE device_id IN (SELECT id FROM devices WHERE installation = ? AND id <> ?)',
      )
      .run(code.installation, deviceId)
    database.prepare('UPDATE device_codes SET device_id = ? WHERE user_code = ?').run(deviceId, userCode)
    return state
  })()
}

/** What the waiting device gets for its code. */
export function claimAuthorization(
  platform: Platform,
  deviceCode: string,
): ReplyOf<typeof accounts.claimDevice> {
  const code = findByDeviceCode(platform, deviceCode)
  const state = stateOf(code)
  if (state === 'pending') return { status: 'pending' }
  if (state !== 'approved') return { status: 'expired' }

  // A reply can get lost on the way. Until the code expires the device may therefore ask again and gets a new
  // token in place of the lost one.
  const deviceToken = newSecret()
  platform.database
    .prepare('UPDATE devices SET token_hash = ? WHERE id = ?')
    .run(hashSecret(deviceToken), code?.deviceId)
  const device = findDevice(platform, deviceToken)
  if (!device) return { status: 'expired' }
  const { access_token, refresh_token } = newSession(platform, device)
  return {
    status: 'authorized',
    deviceToken,
    deviceName: device.deviceName,
    session: { access_token, refresh_token, user: { id: device.userId, email: device.email } },
  }
}

/** New tokens for a bound device, or null when it has been unbound. */
export function renewSession(platform: Platform, deviceToken: string) {
  const device = findDevice(platform, deviceToken)
  if (!device) return null
  return {
    valid: true,
    session: newSession(platform, device),
    deviceName: device.deviceName,
    boundAt: device.boundAt,
  }
}

export function revokeDevice(platform: Platform, deviceToken: string): void {
  platform.database.prepare('DELETE FROM devices WHERE token_hash = ?').run(hashSecret(deviceToken))
}

/** Ends all sign-ins of a person at once, also on a computer that somebody has stolen. Answers how many there were. */
export const signOutEverywhere = (database: PlatformDatabase, userId: string) =>
  database.prepare('DELETE FROM devices WHERE user_id = ?').run(userId).changes

/** Callers renew with the device token; the refresh token is only part of the session's form. */
const newSession = (platform: Platform, person: SignedInPerson) => ({
  access_token: issueAccessToken(platform, person),
  refresh_token: newSecret(),
})

const CODE_COLUMNS = 'device_id AS deviceId, device_name AS deviceName, installation, expires_at AS expiresAt'

const findByUserCode = ({ database }: Platform, userCode: string) =>
  database.prepare(`SELECT ${CODE_COLUMNS} FROM device_codes WHERE user_code = ?`).get(userCode) as
    | CodeRow
    | undefined

const findByDeviceCode = ({ database }: Platform, deviceCode: string) =>
  database
    .prepare(`SELECT ${CODE_COLUMNS} FROM device_codes WHERE code_hash = ?`)
    .get(hashSecret(deviceCode)) as CodeRow | undefined

function stateOf(code: CodeRow | undefined): CodeState {
  if (!code) return 'unknown'
  if (code.expiresAt <= Date.now()) return 'expired'
  return code.deviceId ? 'approved' : 'pending'
}

function findDevice(platform: Platform, deviceToken: string): DeviceRow | undefined {
  return platform.database
    .prepare(
      `SELECT devices.id AS deviceId, devices.name AS deviceName, devices.bound_at AS boundAt,
              users.id AS userId, users.email
       FROM devices JOIN users ON users.id = devices.user_id WHERE devices.token_hash = ?`,
    )
    .get(hashSecret(deviceToken)) as DeviceRow | undefined
}

export const findUserId = ({ database }: Platform, email: string) =>
  database.prepare('SELECT id FROM users WHERE email = ?').pluck().get(email) as string | undefined

function signUpOrRename(platform: Platform, email: string, name: string): string {
  const { database } = platform
  const known = findUserId(platform, email)
  if (known) {
    if (name) database.prepare('UPDATE users SET display_name = ? WHERE id = ?').run(name, known)
    return known
  }
  return signUp(platform, email, name)
}

export function signUp(platform: Platform, email: string, name: string): string {
  const userId = randomUUID()
  platform.database
    .prepare('INSERT INTO users (id, email, display_name, created_at) VALUES (?, ?, ?, ?)')
    .run(userId, email, name, new Date().toISOString())
  createPersonalSpace(platform, userId)
  return userId
}
