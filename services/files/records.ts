import { randomUUID } from 'node:crypto'
import { extname } from 'node:path'
import type { Response } from 'express'
import type { Role } from '../../bridge/platform/fields'
import { type FileType, LONGEST_LINEAGE } from '../../bridge/platform/files'
import { say } from '../../bridge/say'
import { accessSpace, type SpaceAccess } from '../access'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { type ObjectName, sealObject } from '../storage/objects'
import { inColumn, keepText } from './texts'

export interface FileRow {
  readonly id: string
  readonly spaceId: string
  readonly name: string
  readonly type: FileType
  readonly createdBy: string
  /** 0 until the first one has been confirmed */
  readonly currentVersion: number
}

interface FileAccess {
  readonly space: SpaceAccess
  readonly file: FileRow
}

const FILE_COLUMNS = `files.id, files.space_id AS spaceId, files.name, files.type, files.created_by AS createdBy,
  files.current_version AS currentVersion`

export function findFile({ database }: Platform, spaceId: string, fileId: string): FileRow | undefined {
  return database
    .prepare(`SELECT ${FILE_COLUMNS} FROM files WHERE id = ? AND space_id = ?`)
    .get(fileId, spaceId) as FileRow | undefined
}

/**
 * The file, if the signed-in person ranks at least as `needed` in its space. Where a moved one lies comes first: the space
 * that it has left may be gone, or closed to them.
 */
export function accessFile(
  platform: Platform,
  response: Response,
  { spaceId, fileId }: { readonly spaceId: string; readonly fileId: string },
  needed: Role,
): FileAccess {
  const file = findFile(platform, spaceId, fileId)
  const movedTo = file ? undefined : findNewSpace(platform, response, fileId)
  if (movedTo) throw new Refusal(404, say('file-deleted'), { movedTo })
  const space = accessSpace(platform, response, spaceId, needed)
  if (!file) throw new Refusal(404, say('file-deleted'))
  return { space, file }
}

/** Where a file lies that was moved while somebody had it open, if they belong there, too. */
function findNewSpace(platform: Platform, response: Response, fileId: string): string | undefined {
  const spaceId = platform.database.prepare('SELECT space_id FROM files WHERE id = ?').pluck().get(fileId)
  if (typeof spaceId !== 'string') return undefined
  try {
    return accessSpace(platform, response, spaceId, 'viewer').id
  } catch (error) {
    if (error instanceof Refusal) return undefined
    throw error
  }
}

interface NewFile {
  /** only for one that comes from another space */
  readonly id?: string
  readonly spaceId: string
  readonly name: string
  readonly type: FileType
  /** Media that a programme refers to lie in the space too, but people don't see them among its files. */
  readonly isListed?: boolean
}

/** A file without content yet. Nobody sees it before its first version. */
export function createFile(
  { database }: Platform,
  userId: string,
  { isListed = true, id = randomUUID(), ...file }: NewFile,
): string {
  database
    .prepare(
      `INSERT INTO files (id, space_id, name, type, is_listed, created_by, updated_by, updated_at)
       VALUES (:id, :spaceId, :name, :type, :isListed, :userId, :userId, :now)`,
    )
    .run({ id, ...file, isListed: Number(isListed), userId, now: new Date().toISOString() })
  return id
}

/** Numbers are given out once, so that two people who save at the same time don't write the same version. */
export function reserveVersion({ database }: Platform, fileId: string): number {
  return database
    .prepare(
      'UPDATE files SET reserved_version = reserved_version + 1 WHERE id = ? RETURNING reserved_version',
    )
    .pluck()
    .get(fileId) as number
}

interface NewVersion {
  readonly id?: string
  readonly fileId: string
  readonly version: number
  readonly size: number
  readonly portableSize?: number | null
  readonly comment?: string | null
  /** where the bytes lie; a programme has `content` instead */
  readonly object?: ObjectName
  /** JSON texts, kept as they came */
  readonly content?: string
  readonly meta?: string
  readonly summary?: string | null
}

/** Answers its id. */
export function addVersion({ database }: Platform, userId: string, version: NewVersion): string {
  const now = new Date().toISOString()
  const row = {
    ...version,
    portableSize: version.portableSize ?? null,
    comment: version.comment ?? null,
    summary: version.summary ?? null,
    bucket: version.object?.bucket ?? null,
    path: version.object?.path ?? null,
    content: inColumn(version.content),
    meta: inColumn(version.meta),
    userId,
    now,
    id: version.id ?? randomUUID(),
  }
  const { object: _object, ...values } = row
  database.transaction(() => {
    const isNew = database
      .prepare(
        `INSERT INTO file_versions (id, file_id, version, created_at, created_by, size_bytes, portable_size_bytes,
           comment, summary, bucket, object_path, content, meta)
         VALUES (:id, :fileId, :version, :now, :userId, :size, :portableSize, :comment, :summary, :bucket, :path,
           :content, :meta)
         ON CONFLICT DO NOTHING`,
      )
      .run(values).changes
    // Clients know this one by its English words.
    if (!isNew) {
      throw new Refusal(
        400,
        'duplicate key value violates unique constraint "file_versions_file_id_version_key"',
        { code: 'recorded-twice' },
      )
    }
    keepText(database, row.id, 'content', version.content)
    keepText(database, row.id, 'meta', version.meta)
    noteMedia({ database }, row.id, mediaIn(version.content))
    if (version.object) sealObject({ database }, version.object)
    database
      .prepare(
        `UPDATE files SET current_version = MAX(current_version, :version),
           reserved_version = MAX(reserved_version, :version), updated_at = :now, updated_by = :userId
         WHERE id = :fileId`,
      )
      .run({ version: version.version, fileId: version.fileId, now, userId })
  })()
  return row.id
}

/** More pictures than a programme can show in a week. */
const MOST_MEDIA = 20_000

/** They stay as long as the version does. */
export function noteMedia(
  { database }: Pick<Platform, 'database'>,
  versionId: string,
  mediaIds: Iterable<string>,
): void {
  const note = database.prepare(
    'INSERT OR IGNORE INTO version_media SELECT ?, id FROM files WHERE id = ? AND is_listed = 0',
  )
  for (const mediaId of mediaIds) note.run(versionId, mediaId)
}

/** The ids of the media that a programme names, each once. */
export function mediaIn(content = ''): ReadonlySet<string> {
  const ids = new Set<string>()
  for (const [, id] of content.matchAll(/"fileId":"([^"]+)"/g)) {
    ids.add(id)
    if (ids.size > MOST_MEDIA) throw new Refusal(413, say('content-too-long'))
  }
  return ids
}

export interface VersionHead extends Omit<NewVersion, 'object' | 'content' | 'meta'> {
  readonly id: string
  readonly bucket: string | null
  readonly path: string | null
  readonly createdBy: string
}

/**
 * The medium of a space that holds this object already, for one more programme. Backgrounds come and go by themselves,
 * so they don't count.
 */
export const reuseMedium = ({ database }: Platform, spaceId: string, { bucket, path }: ObjectName) =>
  database
    .prepare(
      `UPDATE files SET updated_at = ? WHERE id = (
         SELECT files.id FROM files JOIN file_versions ON file_id = files.id AND version = current_version
         WHERE space_id = ? AND is_listed = 0 AND bucket = ? AND object_path = ?
           AND NOT EXISTS (SELECT 1 FROM space_backgrounds WHERE space_backgrounds.file_id = files.id)
       ) RETURNING id`,
    )
    .pluck()
    .get(new Date().toISOString(), spaceId, bucket, path) as string | undefined

/** A version without its texts, which may be long; with `version` absent the newest one. */
export function findHead({ database }: Platform, file: FileRow, version?: number): VersionHead | undefined {
  return database
    .prepare(
      `SELECT id, file_id AS fileId, version, size_bytes AS size, portable_size_bytes AS portableSize, comment, summary,
         bucket, object_path AS path, created_by AS createdBy
       FROM file_versions WHERE file_id = ? AND version = ?`,
    )
    .get(file.id, version ?? file.currentVersion) as VersionHead | undefined
}

/** The number of a version that somebody sends a second time, since they never heard that it had arrived. */
export const findNumber = ({ database }: Platform, fileId: string, id: string) =>
  database
    .prepare('SELECT version FROM file_versions WHERE file_id = ? AND id = ?')
    .pluck()
    .get(fileId, id) as number | undefined

/** The ids of a version and of all before it, the newest first. */
export const findLineage = ({ database }: Platform, fileId: string, version: number) =>
  database
    .prepare('SELECT id FROM file_versions WHERE file_id = ? AND version <= ? ORDER BY version DESC LIMIT ?')
    .pluck()
    .all(fileId, version, LONGEST_LINEAGE) as string[]

/** A name comes from outside: only a plain ending of it gets into a path. */
export function objectPath(spaceId: string, fileId: string, version: number, fileName: string): string {
  const ending = /^\.[a-z0-9]{1,10}$/i.exec(extname(fileName))?.[0] ?? ''
  return `${spaceId}/${fileId}/v${version}${ending.toLowerCase()}`
}

export const bucketOf = (type: FileType) => (type === 'qz' ? 'qz-files' : 'space-resources')
