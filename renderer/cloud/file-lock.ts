import { ask, isAccepted, type PlatformFailure } from '../../bridge/platform/ask'
import { files, type NamedFile } from '../../bridge/platform/files'
import type { CloudFileLock } from '../../bridge/records'
import { say } from '../../bridge/say'
import { failureOf } from '../texts/from-main'
import { askWithToken, inNameOf } from './ask-platform'
import type { groundOf } from './cloud-file'

type LooseRecord = Readonly<Record<string, unknown>>

/** Someone else is editing the file. */
export class CloudFileLockedError extends Error {
  constructor(
    readonly lock: CloudFileLock,
    message?: string,
  ) {
    super(message || '文件已被锁定')
    this.name = 'CloudFileLockedError'
  }
}

export interface GrantedLock extends NamedFile {
  readonly lock: CloudFileLock | null
}

/**
 * Takes the edit lock, which is null when the platform's reply doesn't say who holds it or until when. With the ground of
 * words that are open already it fails when somebody has saved newer ones.
 */
export async function acquireCloudFileLock(
  spaceId: string,
  fileId: string,
  token: string,
  deviceName?: string,
  ground?: ReturnType<typeof groundOf>,
): Promise<GrantedLock> {
  try {
    const wish = { ...(deviceName && { deviceName }), ...ground }
    const reply = await askWithToken(token, files.lock, { spaceId, fileId }, wish)
    return { lock: normalizeCloudFileLock(reply), fileName: reply.fileName }
  } catch (error) {
    const { status = 0, message, body } = error as PlatformFailure
    // An older platform grants it without a record.
    if (status >= 200 && status < 300) return { lock: null }
    const lock = status === 403 ? normalizeCloudFileLock(body) : null
    throw lock ? new CloudFileLockedError(lock, message) : error
  }
}

/** Keeps the lock for another while and answers until when. Due every five minutes. */
export async function heartbeatCloudFileLock(
  spaceId: string,
  fileId: string,
  token: string,
): Promise<NamedFile & { readonly expiresAt: string }> {
  const answer = await askWithToken(token, files.keepLock, { spaceId, fileId })
  const reply = asRecord(answer)
  const expiresAt = reply?.expiresAt ?? reply?.expires_at
  if (typeof expiresAt !== 'string' || !expiresAt) throw failureOf(say('lock-answer-damaged'))
  return { expiresAt, fileName: answer.fileName }
}

/**
 * Gives the lock back; false when that failed, which is no harm, since the lock lapses by itself. With
 * `keepalive` the request outlives the page that sends it.
 */
export async function releaseCloudFileLock(
  spaceId: string,
  fileId: string,
  token: string,
  keepalive = false,
): Promise<boolean> {
  try {
    return await isAccepted(ask({ ...inNameOf(token), keepalive }, files.releaseLock, { spaceId, fileId }))
  } catch {
    return false
  }
}

/** Reads a lock in either spelling, bare or under `lock`. */
export function normalizeCloudFileLock(lockLike: unknown): CloudFileLock | null {
  const reply = asRecord(lockLike)
  const source = asRecord(reply?.lock ?? reply)
  if (!source) return null
  const lockedBy = buildLockOwner(source.lockedBy ?? source.locked_by ?? source.profile ?? source.user)
  const expiresAt = source.expiresAt ?? source.expires_at
  if (!lockedBy || !expiresAt) return null
  return {
    lockedBy,
    deviceName: (source.deviceName ?? source.device_name ?? undefined) as string | undefined,
    lockedAt: (source.lockedAt ?? source.locked_at ?? new Date().toISOString()) as string,
    expiresAt: expiresAt as string,
  }
}

/** The holder, named by a record or by the bare id, which only the signed-in user's own locks come with. */
export function buildLockOwner(source: unknown): CloudFileLock['lockedBy'] | null {
  if (!source) return null
  if (typeof source === 'string') return { id: source, displayName: '当前用户' }
  const owner = asRecord(source)
  const id = owner?.id || owner?.userId || owner?.user_id || owner?.locked_by
  if (!id) return null
  return { id: String(id), displayName: String(owner?.displayName || owner?.display_name || '未知用户') }
}

const asRecord = (value: unknown): LooseRecord | null =>
  typeof value === 'object' && value !== null ? (value as LooseRecord) : null
