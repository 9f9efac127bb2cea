import { say } from '../../bridge/say'
import type { SpaceAccess } from '../access'
import { addVersion, createFile, reserveVersion, reuseMedium } from '../files/records'
import { requireRoom } from '../files/room'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import {
  findObject,
  OBJECT_COLUMNS,
  type ObjectName,
  type StoredObject,
  sealObject,
  sumsOf,
} from '../storage/objects'

/**
 * Where a person's file waits until its content has been looked at. What somebody else claims under the same checksum
 * waits elsewhere.
 */
export const arrivingObject = (userId: string, checksum: string): ObjectName => ({
  bucket: 'arriving',
  path: `${userId}/${checksum}`,
})

/**
 * An object with this content in one of the person's spaces. Knowing a checksum is no key: it stands in every programme
 * that shows the picture.
 */
export const contentInReach = ({ database }: Platform, userId: string, checksum: string) =>
  database
    .prepare<{ userId: string; checksum: string }, StoredObject>(
      `SELECT ${OBJECT_COLUMNS} FROM objects
       JOIN file_versions ON file_versions.bucket = objects.bucket AND object_path = objects.path
       JOIN files ON files.id = file_id
       JOIN spaces ON spaces.id = space_id
       LEFT JOIN team_members ON team_members.team_id = spaces.team_id AND team_members.user_id = :userId
       WHERE md5 = :checksum AND (spaces.owner_id = :userId OR team_members.role IS NOT NULL) LIMIT 1`,
    )
    .get({ userId, checksum })

interface Placing {
  readonly checksum: string
  readonly name: string
  /** may be a file that the space has for other programmes already */
  readonly isShared: boolean
}

/** Gives a space a file that nobody sees in its list: one that has just arrived, or one that the person can see. */
export async function placeContent(
  platform: Platform,
  userId: string,
  space: SpaceAccess,
  { checksum, name, isShared }: Placing,
): Promise<string> {
  const arriving = arrivingObject(userId, checksum)
  const arrived = findObject(platform, arriving)
  const sums = arrived && (await sumsOf(platform, arrived))
  if (sums && sums.md5 !== checksum) {
    removeObject(platform, arriving)
    await platform.store.drop(arrived.id)
    throw new Refusal(400, say('file-incomplete'), { code: 'not-uploaded' })
  }

  let superfluous: string | undefined
  const fileId = platform.database.transaction(() => {
    let object: StoredObject | undefined
    if (arrived && sums) {
      // Each content is kept once, whoever brings it and whatever its name ends in.
      const kept = { bucket: 'contents', path: sums.sha256 }
      object = findObject(platform, kept)
      if (object) {
        removeObject(platform, arriving)
        superfluous = arrived.id
      } else {
        platform.database
          .prepare('UPDATE objects SET bucket = ?, path = ?, md5 = ? WHERE file_name = ?')
          .run(kept.bucket, kept.path, sums.md5, arrived.id)
        object = { ...arrived, ...kept }
      }
    } else object = contentInReach(platform, userId, checksum)
    if (!object) throw new Refusal(400, say('file-not-uploaded'), { code: 'not-uploaded' })

    // Programmes of one space share their media, or each save would fill it a little more.
    const known = isShared && reuseMedium(platform, space.id, object)
    return known || addMedium(platform, userId, space, name, object)
  })()
  if (superfluous) await platform.store.drop(superfluous)
  return fileId
}

function addMedium(
  platform: Platform,
  userId: string,
  space: SpaceAccess,
  name: string,
  object: StoredObject,
): string {
  requireRoom(platform, space, object.size)
  const kind = /^(image|video)\//.exec(object.contentType)?.[1] as 'image' | 'video' | undefined
  const fileId = createFile(platform, userId, {
    spaceId: space.id,
    name,
    type: kind ?? 'other',
    isListed: false,
  })
  addVersion(platform, userId, {
    fileId,
    version: reserveVersion(platform, fileId),
    size: object.size,
    object,
  })
  sealObject(platform, object)
  return fileId
}

const removeObject = ({ database }: Platform, { bucket, path }: ObjectName) =>
  database.prepare('DELETE FROM objects WHERE bucket = ? AND path = ?').run(bucket, path)
