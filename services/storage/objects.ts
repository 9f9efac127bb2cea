import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Platform } from '../platform'

/** A client may come back to confirm an upload of yesterday. */
const UNCLAIMED_MS = 3 * 24 * 60 * 60 * 1000

/** Names an object as callers know it. On the disk it has a name of ours. */
export interface ObjectName {
  readonly bucket: string
  readonly path: string
}

export interface StoredObject extends ObjectName {
  /** absolute */
  readonly file: string
  readonly size: number
  readonly contentType: string
  /** Part of a file's history: nobody may put other bytes in its place. */
  readonly isSealed: boolean
}

interface ObjectRow extends Omit<StoredObject, 'file' | 'isSealed'> {
  readonly fileName: string
  readonly isSealed: 0 | 1
}

/** Where objects lie, and beside them the ones that are still being sent. */
export function storageFolder({ folder }: Platform, part: 'objects' | 'unfinished'): string {
  const path = join(folder, 'storage', part)
  mkdirSync(path, { recursive: true })
  return path
}

export function findObject(platform: Platform, { bucket, path }: ObjectName): StoredObject | undefined {
  const row = platform.database
    .prepare(
      `SELECT bucket, path, file_name AS fileName, size, content_type AS contentType, is_sealed AS isSealed
       FROM objects WHERE bucket = ? AND path = ?`,
    )
    .get(bucket, path) as ObjectRow | undefined
  if (!row) return undefined
  const { fileName, ...object } = row
  return { ...object, file: join(storageFolder(platform, 'objects'), fileName), isSealed: row.isSealed === 1 }
}

/** Makes a file that has arrived whole the object of this name, in place of an earlier one that isn't sealed. */
export async function storeObject(
  platform: Platform,
  { bucket, path }: ObjectName,
  arrivedFile: string,
  contentType: string,
): Promise<void> {
  const former = findObject(platform, { bucket, path })
  if (former?.isSealed) return rm(arrivedFile)
  const fileName = randomUUID()
  const { size } = await stat(arrivedFile)
  await rename(arrivedFile, join(storageFolder(platform, 'objects'), fileName))
  platform.database
    .prepare(
      `INSERT INTO objects (bucket, path, file_name, size, content_type, stored_at) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (bucket, path) DO UPDATE SET
         file_name = excluded.file_name, size = excluded.size, content_type = excluded.content_type,
         stored_at = excluded.stored_at`,
    )
    .run(bucket, path, fileName, size, contentType, Date.now())
  if (former) await rm(former.file, { force: true })
}

export function sealObject({ database }: Platform, { bucket, path }: ObjectName): void {
  database.prepare('UPDATE objects SET is_sealed = 1 WHERE bucket = ? AND path = ?').run(bucket, path)
}

/** Frees the disk of what no file's history refers to any more, and of uploads that nobody made a file of. */
export async function dropUnusedObjects(platform: Platform): Promise<void> {
  const fileNames = platform.database
    .prepare(
      `DELETE FROM objects
       WHERE (is_sealed = 1 OR stored_at < ?)
         AND NOT EXISTS (SELECT 1 FROM file_versions WHERE bucket = objects.bucket AND object_path = objects.path)
       RETURNING file_name`,
    )
    .pluck()
    .all(Date.now() - UNCLAIMED_MS) as string[]
  const folder = storageFolder(platform, 'objects')
  await Promise.all(fileNames.map((fileName) => rm(join(folder, fileName), { force: true })))
}
