import { createHash } from 'node:crypto'
import { pipeline } from 'node:stream/promises'
import type { AddedColumn } from '../database'
import type { Platform } from '../platform'

export const objectsSchema = `
  CREATE TABLE IF NOT EXISTS objects (
    bucket TEXT NOT NULL,
    path TEXT NOT NULL,
    file_name TEXT NOT NULL UNIQUE,
    size INTEGER NOT NULL,
    content_type TEXT NOT NULL,
    stored_at INTEGER NOT NULL,
    is_sealed INTEGER NOT NULL DEFAULT 0,
    md5 TEXT,
    PRIMARY KEY (bucket, path)
  );
`

/** Objects of spaces' media had their checksum in their name. */
export const sumsOfObjects: AddedColumn = {
  table: 'objects',
  column: 'md5',
  type: 'TEXT',
  fill: `UPDATE objects SET md5 = substr(path, 4, 32) WHERE is_sealed = 1 AND path GLOB '??/*'`,
  isSearched: true,
}

/** A client may come back to confirm an upload of yesterday. */
const UNCLAIMED_MS = 3 * 24 * 60 * 60 * 1000

/** Names an object as callers know it. In the store it has a name of ours. */
export interface ObjectName {
  readonly bucket: string
  readonly path: string
}

/** Bytes that have arrived whole. */
interface ArrivedBytes {
  /** their name in the store */
  readonly id: string
  readonly size: number
  readonly contentType: string
}

export interface StoredObject extends ObjectName, ArrivedBytes {
  /** Part of a file's history: nobody may put other bytes in its place. */
  readonly isSealed: 0 | 1
}

export const OBJECT_COLUMNS = `objects.bucket, objects.path, objects.file_name AS id, objects.size,
  objects.content_type AS contentType, objects.is_sealed = 1 AS isSealed`

export const findObject = ({ database }: Platform, { bucket, path }: ObjectName) =>
  database
    .prepare<[string, string], StoredObject>(
      `SELECT ${OBJECT_COLUMNS} FROM objects WHERE bucket = ? AND path = ?`,
    )
    .get(bucket, path)

/** Makes what has arrived the object of this name, in place of an earlier one that isn't sealed. */
export async function storeObject(
  platform: Platform,
  name: ObjectName,
  { id, size, contentType }: ArrivedBytes,
): Promise<void> {
  const { database, store } = platform
  const isObject = database.prepare('SELECT 1 FROM objects WHERE file_name = ?')
  if (isObject.get(id)) return
  await store.keep(id)
  // A client that came back may have finished the same one meanwhile, and its content may have found its place.
  if (isObject.get(id)) return
  const former = findObject(platform, name)
  if (former?.isSealed) return store.drop(id)
  database
    .prepare(
      `INSERT INTO objects (bucket, path, file_name, size, content_type, stored_at) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (bucket, path) DO UPDATE SET
         file_name = excluded.file_name, size = excluded.size, content_type = excluded.content_type,
         stored_at = excluded.stored_at`,
    )
    .run(name.bucket, name.path, id, size, contentType, Date.now())
  if (former) await store.drop(former.id)
}

export function sealObject({ database }: Pick<Platform, 'database'>, { bucket, path }: ObjectName): void {
  database.prepare('UPDATE objects SET is_sealed = 1 WHERE bucket = ? AND path = ?').run(bucket, path)
}

/** The first of several objects whose bytes are there: what a disk has lost has to be sent again. */
export async function firstWhole<T extends ArrivedBytes>(
  { store }: Platform,
  objects: readonly T[],
): Promise<T | undefined> {
  for (const object of objects) if (await store.holds(object.id, object.size)) return object
  return undefined
}

/** Reads an object through and says what it holds. */
export async function sumsOf({ store }: Platform, { id }: ArrivedBytes) {
  const [md5, sha256] = [createHash('md5'), createHash('sha256')]
  await pipeline(await store.read(id), async (bytes) => {
    for await (const chunk of bytes as AsyncIterable<Buffer>) {
      md5.update(chunk)
      sha256.update(chunk)
    }
  })
  return { md5: md5.digest('hex'), sha256: sha256.digest('hex') }
}

/** Makes room of what no file's history refers to any more, and of uploads that nobody made a file of. */
export async function dropUnusedObjects({ database, store }: Platform): Promise<void> {
  const ids = database
    .prepare<[number], string>(
      `DELETE FROM objects
       WHERE (is_sealed = 1 OR stored_at < ?)
         AND NOT EXISTS (SELECT 1 FROM file_versions WHERE bucket = objects.bucket AND object_path = objects.path)
       RETURNING file_name`,
    )
    .pluck()
    .all(Date.now() - UNCLAIMED_MS)
  await Promise.all(ids.map((id) => store.drop(id)))
}
