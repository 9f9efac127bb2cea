import type { Response } from 'express'
import { say } from '../../bridge/say'
import { signedInPerson } from '../access'
import type { PlatformDatabase } from '../database'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import type { FileRow } from './records'

const LIFETIME_MS = 15 * 60 * 1000

interface LockRow {
  readonly userId: string
  readonly deviceId: string
  readonly displayName: string
  readonly deviceName: string | null
  readonly lockedAt: string
  /** ms since 1970 */
  readonly expiresAt: number
  /** the newest version when the lock was taken */
  readonly baseVersion: number
}

const findLock = ({ database }: Platform, fileId: string) =>
  database
    .prepare(
      `SELECT user_id AS userId, device_id AS deviceId, users.display_name AS displayName,
         device_name AS deviceName, locked_at AS lockedAt, expires_at AS expiresAt, base_version AS baseVersion
       FROM file_locks JOIN users ON users.id = file_locks.user_id WHERE file_id = ?`,
    )
    .get(fileId) as LockRow | undefined

export const lockRecord = ({
  userId,
  displayName,
  deviceName,
  lockedAt,
  expiresAt,
}: Omit<LockRow, 'deviceId' | 'baseVersion'>) => ({
  lockedBy: { id: userId, displayName },
  ...(deviceName && { deviceName }),
  lockedAt,
  expiresAt: new Date(expiresAt).toISOString(),
})

/** What words have grown from. Earlier programs know no ids, and the earliest no number either. */
interface Ground {
  readonly lineage?: readonly string[]
  readonly baseVersion?: number
}

/**
 * Gives the file to this person on this device, or tells who has it. Whoever opens it has no words yet, and so no
 * ground.
 */
export function takeLock(
  platform: Platform,
  response: Response,
  file: FileRow,
  { deviceName, ...ground }: Ground & { readonly deviceName?: string | null },
) {
  const { userId, deviceId } = signedInPerson(response)
  const held = findLock(platform, file.id)
  if (held && held.deviceId !== deviceId && held.expiresAt > Date.now()) {
    throw new Refusal(403, say('file-locked'), { code: 'locked', lock: lockRecord(held) })
  }
  if (ground.lineage || ground.baseVersion) requireNewestGround(platform, response, file, ground)
  platform.database
    .prepare(
      `INSERT INTO file_locks (file_id, user_id, device_id, device_name, locked_at, expires_at, base_version)
       VALUES (:fileId, :userId, :deviceId, :deviceName, :lockedAt, :expiresAt, :baseVersion)
       ON CONFLICT (file_id) DO UPDATE SET user_id = :userId, device_id = :deviceId, device_name = :deviceName,
         locked_at = :lockedAt, expires_at = :expiresAt, base_version = :baseVersion`,
    )
    .run({
      fileId: file.id,
      userId,
      deviceId,
      deviceName: deviceName || null,
      lockedAt: new Date().toISOString(),
      expiresAt: Date.now() + LIFETIME_MS,
      baseVersion: file.currentVersion,
    })
  return lockRecord(findLock(platform, file.id)!)
}

/**
 * Keeps the lock for another while. One that has lapsed, say while the computer slept, comes back as long as nobody
 * else has taken the file, or saved without taking it.
 */
export function keepLock({ database }: Platform, response: Response, file: FileRow): string {
  const expiresAt = Date.now() + LIFETIME_MS
  const { changes } = database
    .prepare(
      `UPDATE file_locks SET expires_at = ? WHERE file_id = ? AND device_id = ? AND NOT EXISTS (
         SELECT 1 FROM file_versions
         WHERE file_versions.file_id = file_locks.file_id AND version > base_version AND created_by <> user_id)`,
    )
    .run(expiresAt, file.id, signedInPerson(response).deviceId)
  if (!changes) throw new Refusal(404, say('lock-ended'), { code: 'lock-lost' })
  return new Date(expiresAt).toISOString()
}

/** The entry stays, so that later saves of this device are told from those of somebody who opened the file before. */
export function releaseLock({ database }: Platform, response: Response, file: FileRow): void {
  database
    .prepare('UPDATE file_locks SET expires_at = 0 WHERE file_id = ? AND device_id = ?')
    .run(file.id, signedInPerson(response).deviceId)
}

/** Refuses while somebody else is editing the file. One's own second device doesn't count as somebody else. */
export function requireUnlocked(platform: Platform, response: Response, file: FileRow): void {
  const held = findLock(platform, file.id)
  if (!held || held.userId === signedInPerson(response).userId || held.expiresAt <= Date.now()) return
  throw new Refusal(423, say('editing-file', { name: held.displayName }), { lock: lockRecord(held) })
}

/** What people were editing when a backup was made says nothing about who edits now. */
export function freeAllFiles(database: PlatformDatabase): void {
  database.exec('UPDATE file_locks SET expires_at = 0')
}

/**
 * Refuses to put a version over changes that its author hasn't seen, whoever holds or held the lock. What has grown from
 * a version that a restored platform has lost becomes the newest one, unless somebody has saved since.
 */
export function requireNewestGround(
  platform: Platform,
  response: Response,
  file: FileRow,
  { lineage, baseVersion }: Ground,
): void {
  const last = findLock(platform, file.id)
  const isOthers = last !== undefined && last.deviceId !== signedInPerson(response).deviceId
  if (isOthers && last.expiresAt > Date.now()) {
    throw new Refusal(423, say('editing-file', { name: last.displayName }), { lock: lockRecord(last) })
  }
  const newest = findNewest(platform, file)
  if (!newest || lineage?.includes(newest.id)) return
  // The earliest programs have begun with the version that was there when they took the lock.
  const earliest = isOthers ? last.baseVersion : file.currentVersion
  if (file.currentVersion === (baseVersion ?? (lineage ? undefined : earliest))) return
  const whatHappened =
    newest.authorId === signedInPerson(response).userId
      ? say('newer-own-version')
      : say('newer-version', { name: newest.author })
  throw new Refusal(409, whatHappened, { code: 'outdated' })
}

interface Newest {
  readonly id: string
  readonly authorId: string
  readonly author: string
}

const findNewest = ({ database }: Platform, { id }: FileRow) =>
  database
    .prepare(
      `SELECT file_versions.id, users.id AS authorId, display_name AS author
       FROM file_versions JOIN users ON users.id = created_by WHERE file_id = ? ORDER BY version DESC`,
    )
    .get(id) as Newest | undefined
