/*
 * Serves the HTTP routes for a space's files, from listing and saving to locks and transfers
 * between spaces. A handler obtains its space or file from accessSpace or accessFile with the role
 * the act needs, and works on what they return. A version's content is either an object in
 * storage, found by bucket and path, or JSON text kept in the database. An upload takes two calls:
 * one reserves a number and a path, and after the bytes are sent, another turns them into a
 * version; texts need only the second call. Saving checks the sender's ground or the lock first,
 * then the room, and then adds the version, and a long text is checked again once it's written.
 */
import { type Response, Router } from 'express'
import {
  type CloudFile,
  type FileVersion,
  files as rows,
  type TransferResult,
} from '../../bridge/platform/files'
import { asAnswer, say } from '../../bridge/say'
import { accessSpace, signedInPerson } from '../access'
import { Refusal, tooMuchKept } from '../http'
import { JsonText } from '../json-text'
import type { Domain, Platform } from '../platform'
import { type Asked, serve } from '../serve'
import { downloadAddress, permitUpload } from '../storage/addresses'
import { findObject } from '../storage/objects'
import { isSumReached } from '../sums'
import { forEachInTurn } from '../turns'
import { avatarAddress } from '../users/avatars'
import { keepLock, lockRecord, releaseLock, requireNewestGround, requireUnlocked, takeLock } from './locks'
import {
  accessFile,
  addVersion,
  bucketOf,
  createFile,
  type FileRow,
  findHead,
  findLineage,
  findNumber,
  mediaIn,
  noteMedia,
  objectPath,
  reserveVersion,
} from './records'
import { removeFile, requireRightToRemove } from './remove'
import { dropNeverSent, requireRoom, requireRoomToSend } from './room'
import { inParts, sendText, textsSchema, writeText } from './texts'
import { takeBack, transferFile } from './transfer'
import { writeAhead } from './write-ahead'

/**
 * A file starts with current_version 0, which means that it has no content yet, and
 * files_without_content indexes just those rows. UNIQUE (file_id, version) keeps two saves from
 * ending up under one number. In file_locks, expires_at counts milliseconds while locked_at is
 * text, so only the former can be compared with the clock's number. IF NOT EXISTS leaves an
 * existing table as it is, so a column added here doesn't reach a database that already has that
 * table.
 */
const schema = `
  CREATE TABLE IF NOT EXISTS files (
    id TEXT PRIMARY KEY,
    space_id TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    type TEXT NOT NULL CHECK (type IN ('qz', 'image', 'video', 'other')),
    is_listed INTEGER NOT NULL,
    current_version INTEGER NOT NULL DEFAULT 0,
    reserved_version INTEGER NOT NULL DEFAULT 0,
    created_by TEXT NOT NULL REFERENCES users (id),
    updated_by TEXT NOT NULL REFERENCES users (id),
    updated_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS files_of_space ON files (space_id, updated_at);
  CREATE INDEX IF NOT EXISTS files_without_content ON files (created_by, updated_at) WHERE current_version = 0;
  CREATE INDEX IF NOT EXISTS media_by_age ON files (updated_at) WHERE is_listed = 0;
  CREATE TABLE IF NOT EXISTS file_versions (
    id TEXT PRIMARY KEY,
    file_id TEXT NOT NULL REFERENCES files (id) ON DELETE CASCADE,
    version INTEGER NOT NULL,
    created_at TEXT NOT NULL,
    created_by TEXT NOT NULL REFERENCES users (id),
    size_bytes INTEGER NOT NULL,
    portable_size_bytes INTEGER,
    comment TEXT,
    summary TEXT,
    bucket TEXT,
    object_path TEXT,
    meta TEXT,
    content TEXT,
    UNIQUE (file_id, version)
  );
  CREATE TABLE IF NOT EXISTS version_media (
    version_id TEXT NOT NULL REFERENCES file_versions (id) ON DELETE CASCADE,
    media_id TEXT NOT NULL REFERENCES files (id) ON DELETE CASCADE,
    PRIMARY KEY (version_id, media_id)
  );
  CREATE INDEX IF NOT EXISTS versions_with_medium ON version_media (media_id);
  CREATE INDEX IF NOT EXISTS versions_of_object ON file_versions (bucket, object_path);
  CREATE TABLE IF NOT EXISTS file_locks (
    file_id TEXT PRIMARY KEY REFERENCES files (id) ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    device_id TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
    device_name TEXT,
    locked_at TEXT NOT NULL,
    expires_at INTEGER NOT NULL,
    base_version INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS locks_of_device ON file_locks (device_id);
`

/** Bytes that take long enough to write that others get a turn meanwhile. */
const LONG_SAVE = 4 * 1024 ** 2

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  serve(router, rows.list, ({ params }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'viewer')
    return { files: listFiles(platform, space.id) }
  })

  serve(router, rows.reserve, async ({ params, body: { name, type, size, fileId: known } }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'editor')
    const { userId } = signedInPerson(response)
    // The room is checked before a new file has a row, so there's no id to name yet: a first
    // upload to space s1 is checked as "s1/new/", a later one to file f1 as "s1/f1/".
    const place = { bucket: bucketOf(type), path: `${space.id}/${known ?? 'new'}/` }
    // Comes before createFile, so an upload refused for lack of room leaves no empty file behind.
    await requireRoomToSend(platform, space, size, place)
    const fileId = known
      ? accessFile(platform, response, { ...params, fileId: known }, 'editor').file.id
      : createFile(platform, userId, { spaceId: space.id, name, type })
    dropNeverSent(platform, userId)
    const version = reserveVersion(platform, fileId)
    const storagePath = objectPath(space.id, fileId, version, name)
    const permission = permitUpload(platform, { bucket: bucketOf(type), path: storagePath }, size)
    // The client has to send storagePath and version back when it adds the version, since they
    // lead to the uploaded object.
    return { fileId, version, storagePath, ...permission }
  })

  /** A programme is long. Nobody reads one that can't be kept. */
  const admitVersion = ({ params }: Pick<Asked<typeof rows.addVersion>, 'params'>, response: Response) => {
    const { space } = accessFile(platform, response, params, 'editor')
    // The size isn't known at this point, so one byte is asked for, which refuses only where
    // nothing more fits. The real size is checked in addSentVersion.
    requireRoom(platform, space, 1)
  }
  // Handles three cases: a version that was saved before is just answered again, an uploaded
  // object is recorded, and a text is written, at once or ahead in parts if it's long.
  const addSentVersion = async ({ params, body }: Asked<typeof rows.addVersion>, response: Response) => {
    const { userId } = signedInPerson(response)
    const { id, comment, portableSize, storagePath, size } = body
    /** Refuses what must not become the newest version, unless it is one already. */
    const check = () => {
      const { space, file } = accessFile(platform, response, params, 'editor')
      // An id chosen by the sender makes a save repeatable: if the answer got lost and the same id
      // comes again, the number it already has is found. Without an id, a repeat counts as a new
      // save.
      const sentBefore = id && findNumber(platform, file.id, id)
      // Has to come before the ground is checked. After a first try that succeeded, the newest
      // version is the sender's own, which the repeated request needn't name in its lineage, so
      // the repeat would be refused as outdated.
      if (sentBefore) return { space, file, sentBefore }
      // Without a reserved number the sender must show that the words have grown from the newest
      // version. With one, only a running lock of another person stands in the way.
      if (body.version === undefined) requireNewestGround(platform, response, file, body)
      else requireUnlocked(platform, response, file)
      return { space, file }
    }
    const { space, file, sentBefore } = check()
    const answer = (version: number) => ({
      version,
      ...(id && { lineage: findLineage(platform, file.id, version) }),
    })
    if (sentBefore) return answer(sentBefore)

    const common = { id, fileId: file.id, comment, portableSize }
    if (storagePath) {
      if (body.version === undefined) throw new Refusal(400, say('field-missing', { field: 'version' }))
      // The size recorded below is the one found in storage, because requireObject refuses when
      // the two differ. Nothing is awaited between check and addVersion on this path, so no other
      // request handled by this process comes in between.
      const object = requireObject(platform, file, storagePath, size)
      requireRoom(platform, space, size)
      addVersion(platform, userId, { ...common, version: body.version, size, object })
      return answer(body.version)
    }
    if (!body.content) throw new Refusal(400, say('field-missing', { field: 'content' }))
    const content = JsonText.of(body.content)
    const meta = JsonText.of(body.meta ?? null)
    // What counts is what is kept, not what the sender says of it.
    const storedSize = Buffer.byteLength(content) + Buffer.byteLength(meta)
    requireRoom(platform, space, storedSize)
    const summary = summaryOf(body.meta)
    // Set inside the callbacks below, by add or by a repeat that is discovered late, and read only
    // after they have run.
    let version = 0
    // Takes the texts when they go into the same step as the version, and nothing when write has
    // already stored them.
    const add = (texts?: { readonly content: string; readonly meta: string }) => {
      // The number is reserved only when the version is added, so a long save that is refused at
      // the end uses none up.
      version = body.version ?? reserveVersion(platform, file.id)
      return addVersion(platform, userId, { ...common, ...texts, version, size: storedSize, summary })
    }
    // Up to one byte below 4 MiB (4,194,304 bytes) everything happens in one transaction, and a
    // failure leaves neither a reserved number nor a half-written version. From exactly 4 MiB on,
    // the text is written ahead.
    if (storedSize < LONG_SAVE) {
      // In one step, since each waits for the disk.
      database.transaction(add)({ content, meta })
      return answer(version)
    }
    // Stores the texts under the coming id before the version is added. The awaits let other
    // requests run, which is why whatever was checked earlier may no longer hold afterwards.
    const write = async (coming: string) => {
      database.transaction(noteMedia)(platform, coming, mediaIn(content))
      await writeText(database, coming, 'content', inParts(content))
      await writeText(database, coming, 'meta', inParts(meta))
    }
    await writeAhead(platform, userId, space.id, write, () => {
      // Somebody else may have saved meanwhile, or this very programme, which has lost patience.
      const { sentBefore } = check()
      if (sentBefore) {
        version = sentBefore
        return undefined
      }
      // The room is measured again too, as other saves may have used it up while the parts were
      // being written.
      requireRoom(platform, space, storedSize)
      return add()
    })
    return answer(version)
  }
  serve(router, rows.addVersion, addSentVersion, admitVersion)

  serve(router, rows.versions, ({ params }, response) => {
    const { file } = accessFile(platform, response, params, 'viewer')
    return { versions: listVersions(platform, file) }
  })

  serve(router, rows.download, ({ params, query }, response) => {
    const { file } = accessFile(platform, response, params, 'viewer')
    const wanted = findHead(platform, file, query.version)
    if (!wanted) throw new Refusal(404, say('version-missing'))
    const { id, version, bucket, path } = wanted
    const lineage = findLineage(platform, file.id, version)
    const { deviceId } = signedInPerson(response)
    const reader = { deviceId, spaceId: file.spaceId, fileName: file.name }
    // Uploaded content is answered with an address to fetch it from. Texts are already JSON, so
    // they're put between the pieces unparsed, and the pieces must add up to one valid object,
    // such as {"version":3,"lineage":[],"content":{},"meta":null}.
    return bucket && path
      ? { version, lineage, url: downloadAddress(platform, { bucket, path }, reader) }
      : new JsonText(
          `{"version":${version},"lineage":${JSON.stringify(lineage)},"content":`,
          sendText(database, id, 'content'),
          ',"meta":',
          sendText(database, id, 'meta'),
          '}',
        )
  })

  serve(router, rows.rename, ({ params, body: { name } }, response) => {
    const { file } = accessFile(platform, response, params, 'editor')
    requireUnlocked(platform, response, file)
    // A new name counts as a change: the file moves to the top of the list, with this person shown
    // beside it, but gets no new version.
    database
      .prepare('UPDATE files SET name = ?, updated_at = ?, updated_by = ? WHERE id = ?')
      .run(name, new Date().toISOString(), signedInPerson(response).userId, file.id)
    return { file: { id: file.id, name } }
  })

  serve(router, rows.delete, async ({ params }, response) => {
    const { space, file } = accessFile(platform, response, params, 'editor')
    // Being an editor isn't enough to delete. Both this and the lock are checked before removal
    // begins.
    requireRightToRemove(response, space, file)
    requireUnlocked(platform, response, file)
    await removeFile(platform, file)
    return {}
  })

  serve(router, rows.rollback, async ({ params, body }, response) => {
    const { space, file } = accessFile(platform, response, params, 'editor')
    await takeBack(platform, response, space, file, body.version)
    return {}
  })

  for (const row of [rows.copy, rows.move]) {
    const isMove = row === rows.move
    serve(router, row, async ({ params, body: { fileIds, targetSpaceId }, request }, response) => {
      // Moving takes the file away from its space, so it needs an editor there, while copying only
      // reads.
      const from = accessSpace(platform, response, params.spaceId, isMove ? 'editor' : 'viewer')
      const to = accessSpace(platform, response, targetSpaceId, 'editor')
      if (from.id === to.id) throw new Refusal(400, say('choose-other-space'))
      // An id that was sent twice gets no second result, since the Set below drops repeats.
      const results: TransferResult[] = []
      // A whole library takes its time.
      await forEachInTurn(request, response, new Set(fileIds), async (fileId) => {
        try {
          await transferFile(platform, response, fileId, { from, to, isMove })
          results.push({ fileId, success: true })
        } catch (error) {
          // A limit on the number of rows is turned into a refusal, so that it's reported for this
          // file and the others still get their turn. An unexpected error ends the whole request
          // instead.
          const refusal = isSumReached(error) ? tooMuchKept() : error
          if (!(refusal instanceof Refusal)) throw error
          results.push({ fileId, success: false, ...asAnswer(refusal) })
        }
      })
      return { results }
    })
  }

  serve(router, rows.lock, ({ params, body }, response) => {
    const { file } = accessFile(platform, response, params, 'editor')
    return { lock: takeLock(platform, response, file, body), fileName: file.name }
  })
  serve(router, rows.keepLock, ({ params }, response) => {
    const { file } = accessFile(platform, response, params, 'editor')
    return { expiresAt: keepLock(platform, response, file), fileName: file.name }
  })
  serve(router, rows.releaseLock, ({ params }, response) => {
    // A viewer may do this, so somebody who has lost the editor's role can still give up a lock.
    // It's matched by device, so locks of others stay untouched.
    const { file } = accessFile(platform, response, params, 'viewer')
    releaseLock(platform, response, file)
    return {}
  })
  return router
}

/** Letters. The list of a space holds the first ones of each file. */
const LONGEST_SUMMARY = 1000
/** Bytes of all texts in one answer, where the newest come first. */
const MOST_SAID = 5 * 1024 ** 2
/**
 * What one file adds to the running sum, at most 2000: a comment of 300 bytes without a summary
 * counts 300. COALESCE is needed because a NULL would make the whole term NULL, and the other text
 * wouldn't count. If every file had the full 2000, the newest 2621 would stay below the 5 MiB of
 * MOST_SAID (5,242,880) and the rest would be listed without texts.
 */
const LISTED_BYTES = ['comment', 'summary']
  .map((column) => `MIN(COALESCE(octet_length(${column}), 0), ${LONGEST_SUMMARY})`)
  .join(' + ')
/**
 * What the list of a space shows of a text. One that earlier programs have written without end isn't even read, and where
 * there are thousands of files, the older ones have none.
 */
const beginningOf = (column: string) =>
  `CASE WHEN octet_length(${column}) < 100000
     AND SUM(${LISTED_BYTES}) OVER (ORDER BY files.updated_at DESC) < ${MOST_SAID}
   THEN substr(${column}, 1, ${LONGEST_SUMMARY}) END AS ${column}`

/** What the program says a programme is about, as far as it is a text. */
function summaryOf(meta: unknown): string | null {
  // The meta comes from the sender in whatever shape, so a missing meta or summary ends as null
  // rather than as an error.
  const { text } = (meta as { summary?: { text?: unknown } } | null | undefined)?.summary ?? {}
  return typeof text === 'string' ? text.slice(0, LONGEST_SUMMARY) : null
}

/** The uploaded bytes that are to become a version: the file's own, and all of them. */
function requireObject(platform: Platform, file: FileRow, path: string, size: number) {
  const object = { bucket: bucketOf(file.type), path }
  // The slash at the end matters: without it, file f1 would also accept the objects of f10. The
  // path comes from the request, and one outside this folder is answered just like an object that
  // doesn't exist.
  const isOwn = object.path.startsWith(`${file.spaceId}/${file.id}/`)
  const stored = isOwn ? findObject(platform, object) : undefined
  const code = 'not-uploaded'
  if (!stored) throw new Refusal(400, say('object-missing'), { code })
  // The sizes must match exactly. With 1000 bytes announced and 999 stored, the upload counts as
  // incomplete and no version is made.
  if (stored.size !== size) {
    throw new Refusal(400, say('object-incomplete', { expected: size, actual: stored.size }), { code })
  }
  return object
}

const profileOf = (platform: Platform, name: string, avatar: string | null) => ({
  display_name: name,
  avatar_url: avatarAddress(platform, avatar),
})

interface Author {
  readonly display_name: string
  readonly avatar_url: string | null
}

/** A file as the query below finds it, with the lock's columns beside its own. */
type ListedFile = CloudFile &
  Author &
  Parameters<typeof lockRecord>[0] & {
    /**
     * Null also when the text is too long to be read or the file lies beyond what MOST_SAID
     * allows, not only when there is none.
     */
    readonly comment: string | null
    readonly summary: string | null
  }

/** Newest change first. */
function listFiles(platform: Platform, spaceId: string): CloudFile[] {
  // The inner join leaves out files whose current_version has no row, such as those still waiting
  // for their first upload. Lapsed and released locks are filtered in the join rather than in
  // WHERE, which would drop the files themselves. The time is bound first, as its placeholder
  // comes before that of the space.
  const rows = platform.database
    .prepare(
      `SELECT files.id, files.name, files.type, current_version, file_versions.id AS current_version_id,
         size_bytes, portable_size_bytes,
         files.created_by, files.updated_at, ${beginningOf('comment')}, ${beginningOf('summary')}, people.display_name, people.avatar_url,
         holders.id AS userId, holders.display_name AS displayName, device_name AS deviceName,
         locked_at AS lockedAt, expires_at AS expiresAt
       FROM files
       JOIN file_versions ON file_versions.file_id = files.id AND version = current_version
       JOIN users AS people ON people.id = files.updated_by
       LEFT JOIN file_locks ON file_locks.file_id = files.id AND expires_at > ?
       LEFT JOIN users AS holders ON holders.id = file_locks.user_id
       WHERE space_id = ? AND is_listed = 1
       ORDER BY files.updated_at DESC`,
    )
    .all(Date.now(), spaceId) as ListedFile[]
  // Fields are picked one by one, so the joined columns of the lock and the author don't go out as
  // they are. Empty texts and a missing portable size are left out of the answer.
  return rows.map((row) => ({
    id: row.id,
    name: row.name,
    type: row.type,
    current_version: row.current_version,
    current_version_id: row.current_version_id,
    size_bytes: row.size_bytes,
    ...(row.portable_size_bytes && { portable_size_bytes: row.portable_size_bytes }),
    created_by: row.created_by,
    updated_at: row.updated_at,
    profiles: profileOf(platform, row.display_name, row.avatar_url),
    lock: row.userId === null ? null : lockRecord(row),
    ...(row.comment && { latestComment: row.comment }),
    ...(row.summary && { latestSummaryText: row.summary }),
  }))
}

function listVersions(platform: Platform, file: FileRow): FileVersion[] {
  // Unlike in the list of a space, old comments are shortened, not dropped. With comments of 3, 1
  // and 2 MiB, newest first, the sums are 3, 4 and 6 MiB: the first two stay whole, and the third
  // is cut to 1000 letters.
  const rows = platform.database
    .prepare(
      `SELECT file_versions.id, version, file_versions.created_at, created_by, size_bytes,
         CASE WHEN SUM(octet_length(comment)) OVER (ORDER BY version DESC) < ${MOST_SAID} THEN comment
           ELSE substr(comment, 1, ${LONGEST_SUMMARY}) END AS comment,
         display_name, avatar_url
       FROM file_versions JOIN users ON users.id = created_by WHERE file_id = ? ORDER BY version DESC`,
    )
    .all(file.id) as (FileVersion & Author)[]
  return rows.map(({ display_name, avatar_url, comment, ...row }) => ({
    ...row,
    ...(comment && { comment }),
    profiles: profileOf(platform, display_name, avatar_url),
  }))
}

/** The files of the spaces with their history and the locks of those who are editing them. */
export const files: Domain = {
  schema: schema + textsSchema,
  sums: [
    { table: 'files', of: ['space_id'], most: 50_000 },
    { table: 'file_versions', of: ['file_id'], most: 100_000 },
  ],
  routes,
}
