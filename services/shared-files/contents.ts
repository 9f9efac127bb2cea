import { createLanes } from '../../bridge/lanes'
import { say } from '../../bridge/say'
import type { SpaceAccess } from '../access'
import { addVersion, createFile, reserveVersion, reuseMedium } from '../files/records'
import { requireRoom } from '../files/room'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import {
  findObject,
  firstWhole,
  OBJECT_COLUMNS,
  type ObjectName,
  type StoredObject,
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
export const contentInReach = (platform: Platform, userId: string, checksum: string) =>
  firstWhole(
    platform,
    platform.database
      .prepare<{ userId: string; checksum: string }, StoredObject>(
        `SELECT ${OBJECT_COLUMNS} FROM objects WHERE md5 = :checksum AND EXISTS (
           SELECT 1 FROM file_versions
           JOIN files ON files.id = file_id
           JOIN spaces ON spaces.id = space_id
           LEFT JOIN team_members ON team_members.team_id = spaces.team_id AND team_members.user_id = :userId
           WHERE file_versions.bucket = objects.bucket AND object_path = objects.path
             AND (spaces.owner_id = :userId OR team_members.role IS NOT NULL)
         )`,
      )
      .all({ userId, checksum }),
  )

interface Placing {
  readonly checksum: string
  readonly name: string
  /** may be a file that the space has for other programmes already */
  readonly isShared: boolean
}

/** A film is read from its beginning to its end: those of one person one after another. */
const inLine = createLanes()

/** Gives a space a file that nobody sees in its list: one that has just arrived, or one that the person can see. */
export const placeContent = (
  platform: Platform,
  userId: string,
  space: SpaceAccess,
  placing: Placing,
): Promise<string> => inLine(userId, () => place(platform, userId, space, placing))

async function place(
  platform: Platform,
  userId: string,
  space: SpaceAccess,
  placing: Placing,
): Promise<string> {
  const { checksum, name, isShared } = placing
  const arriving = arrivingObject(userId, checksum)
  const arrived = findObject(platform, arriving)
  const sums = arrived && (await sumsIfThere(platform, arrived))
  // Each content is kept once, whoever brings it and whatever its name ends in.
  const kept = sums && { bucket: 'contents', path: sums.sha256 }
  const known = kept
    ? await firstWhole(
        platform,
        [findObject(platform, kept)].filter((object) => object !== undefined),
      )
    : await contentInReach(platform, userId, checksum)

  // Others may have confirmed the same content while this one was read, sent it anew or deleted it.
  const isUnchanged = (name: ObjectName, object: StoredObject | undefined) =>
    findObject(platform, name)?.id === object?.id
  if (!isUnchanged(arriving, arrived) || (known && !isUnchanged(known, known))) {
    return place(platform, userId, space, placing)
  }
  if (arrived && sums?.md5 !== checksum) {
    removeObject(platform, arriving)
    await platform.store.drop(arrived.id)
    // One whose bytes are gone has never come: the person may have the content elsewhere.
    if (!sums) return place(platform, userId, space, placing)
    throw new Refusal(400, say('file-incomplete'), { code: 'not-uploaded' })
  }

  let superfluous: string | undefined
  const fileId = platform.database.transaction(() => {
    let object = known
    if (arrived && kept) {
      removeObject(platform, arriving)
      if (known) superfluous = arrived.id
      else {
        superfluous = findObject(platform, kept)?.id
        object = keepContent(platform, kept, arrived, checksum)
      }
    }
    if (!object) throw new Refusal(400, say('file-not-uploaded'), { code: 'not-uploaded' })

    // Programmes of one space share their media, or each save would fill it a little more.
    const medium = isShared && reuseMedium(platform, space.id, object)
    return medium || addMedium(platform, userId, space, name, object)
  })()
  if (superfluous) await platform.store.drop(superfluous)
  return fileId
}

/** Takes in what has arrived. If the disk had lost this content, all that refer to it have it again. */
function keepContent(
  { database }: Platform,
  kept: ObjectName,
  arrived: StoredObject,
  md5: string,
): StoredObject {
  const object = { ...arrived, ...kept, isSealed: 1 as const }
  database
    .prepare(
      `INSERT INTO objects (bucket, path, file_name, size, content_type, stored_at, is_sealed, md5)
       VALUES (:bucket, :path, :id, :size, :contentType, :now, :isSealed, :md5)
       ON CONFLICT (bucket, path) DO UPDATE SET file_name = excluded.file_name`,
    )
    .run({ ...object, md5, now: Date.now() })
  return object
}

/** What an object holds; undefined when its bytes are gone. */
async function sumsIfThere(platform: Platform, object: StoredObject) {
  try {
    return await sumsOf(platform, object)
  } catch (error) {
    if (await platform.store.holds(object.id, object.size)) throw error
    return undefined
  }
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
  return fileId
}

const removeObject = ({ database }: Platform, { bucket, path }: ObjectName) =>
  database.prepare('DELETE FROM objects WHERE bucket = ? AND path = ?').run(bucket, path)
