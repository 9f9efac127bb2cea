import type { Response } from 'express'
import { say } from '../../bridge/say'
import { type SpaceAccess, signedInPerson } from '../access'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { requireUnlocked } from './locks'
import {
  addVersion,
  createFile,
  type FileRow,
  findFile,
  findVersion,
  reserveVersion,
  reuseMedium,
  type VersionRow,
} from './records'
import { dropAbandoned, requireRightToRemove } from './remove'
import { requireRoom } from './room'

interface Transfer {
  readonly from: SpaceAccess
  readonly to: SpaceAccess
  readonly isMove: boolean
}

interface MediaRef {
  readonly fileId?: unknown
  readonly spaceId?: unknown
}

/**
 * Copies the newest version of a file into another space. A move leaves nothing behind, its history neither; the file
 * keeps its id, and so does its version, so that whoever has it open goes on with it there.
 */
export async function transferFile(
  platform: Platform,
  response: Response,
  fileId: string,
  { from, to, isMove }: Transfer,
): Promise<void> {
  const file = findFile(platform, from.id, fileId)
  const version = file && findVersion(platform, file)
  if (!file || !version) throw new Refusal(404, say('file-deleted'))
  if (isMove) {
    requireRightToRemove(response, from, file)
    requireUnlocked(platform, response, file)
  }
  const { userId } = signedInPerson(response)

  platform.database.transaction(() => {
    requireRoom(platform, to, version.size)
    const content = version.content && rehomeMedia(platform, userId, version.content, from, to)
    const { name, type } = file
    if (isMove) platform.database.prepare('DELETE FROM files WHERE id = ?').run(file.id)
    const id = createFile(platform, userId, { id: isMove ? file.id : undefined, spaceId: to.id, name, type })
    // Whoever has moved it has written nothing in it.
    const author = isMove ? version.createdBy : userId
    copyVersion(platform, author, { ...version, content }, id, isMove ? version : undefined)
  })()
  if (isMove) await dropAbandoned(platform)
}

/** The copy is a version of its own unless it goes on as the one that it was. */
export function copyVersion(
  platform: Platform,
  userId: string,
  version: VersionRow,
  fileId: string,
  same?: Pick<VersionRow, 'id' | 'version'>,
): void {
  const { bucket, path, content, meta } = version
  addVersion(platform, userId, {
    ...version,
    fileId,
    id: same?.id,
    version: same?.version ?? reserveVersion(platform, fileId),
    object: bucket && path ? { bucket, path } : undefined,
    content: content ?? undefined,
    meta: meta ?? undefined,
  })
}

/**
 * The members of the other space can't read the media where they lie. Each gets a place there too, without a second
 * copy of its bytes. References to other spaces stay as they are: a programme's text alone opens no door to them.
 */
function rehomeMedia(
  platform: Platform,
  userId: string,
  content: string,
  from: SpaceAccess,
  to: SpaceAccess,
): string {
  if (!content.includes(from.id)) return content
  const placed = new Map<string, string | null>()
  const place = (fileId: string) => {
    const known = placed.get(fileId)
    if (known !== undefined) return known
    const file = findFile(platform, from.id, fileId)
    const version = file && findVersion(platform, file)
    const newId = version?.path ? placeMedium(platform, userId, file as FileRow, version, to) : null
    placed.set(fileId, newId)
    return newId
  }
  return JSON.stringify(
    JSON.parse(content, (key, value: MediaRef | null) => {
      if (key !== 'cloudRef' && key !== 'fileCloudRef') return value
      if (value?.spaceId !== from.id || typeof value.fileId !== 'string') return value
      const fileId = place(value.fileId)
      return fileId ? { ...value, fileId, spaceId: to.id } : value
    }),
  )
}

function placeMedium(
  platform: Platform,
  userId: string,
  file: FileRow,
  version: VersionRow,
  to: SpaceAccess,
): string {
  const { bucket, path } = version
  const there = bucket && path && reuseMedium(platform, to.id, { bucket, path })
  if (there) return there
  requireRoom(platform, to, version.size)
  const { name, type } = file
  const copyId = createFile(platform, userId, { spaceId: to.id, name, type, isListed: false })
  copyVersion(platform, userId, version, copyId)
  return copyId
}
