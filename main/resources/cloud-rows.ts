/*
 * Stores entries of remote catalogues as rows of one SQLite table, together with their local side:
 * the download status, the path of the file and the user's own metadata. ensureCloudResourcesTable
 * has to run before the rest, since it creates the table, adds the later columns and gives each
 * catalogue its row in sync_state. Catalogue data comes in through upsertCloudResources, which
 * leaves the local side of known rows alone, while updateCloudResourceStatus changes status and
 * path.
 */
import type { CloudDownloadStatus, CloudResource, CloudResourceType } from '../../bridge/records'
import { ensureUserResourceDb, readUserDb, writeUserDb } from './user-db'

/** The catalogue's columns under the names that the rest of the program uses. */
const COLUMNS = `
  id, resource_type AS resourceType, filename, download_url AS downloadUrl, checksum, size,
  local_path AS localPath, download_status AS downloadStatus, metadata_json AS metadataJson,
  user_metadata_json AS userMetadataJson, user_metadata_source AS userMetadataSource,
  user_metadata_updated_at AS userMetadataUpdatedAt, style_presets_json AS stylePresetsJson,
  catalog_version AS catalogVersion, space_id AS spaceId, created_at AS createdAt, updated_at AS updatedAt`

/**
 * The CREATE TABLE below lacks these, so new and old tables get them the same way. Existing rows
 * hold null in an added column, and SQLite refuses to add a NOT NULL column without a default.
 */
const ADDED_COLUMNS = {
  user_metadata_json: 'TEXT',
  user_metadata_source: 'TEXT',
  user_metadata_updated_at: 'INTEGER',
  space_id: 'TEXT',
  style_presets_json: 'TEXT',
}

/** The local copy of the cloud catalogues: backgrounds, Bible versions and what the user's spaces hold. */
export function ensureCloudResourcesTable(): void {
  // Comes first because the insert at the end writes to sync_state, which no statement here
  // creates.
  ensureUserResourceDb()
  const db = writeUserDb()
  db.exec(`
    CREATE TABLE IF NOT EXISTS cloud_resources (
      id TEXT PRIMARY KEY,
      resource_type TEXT NOT NULL,
      filename TEXT NOT NULL,
      download_url TEXT NOT NULL,
      checksum TEXT,
      size INTEGER,
      local_path TEXT,
      download_status TEXT DEFAULT 'available',
      metadata_json TEXT,
      catalog_version INTEGER,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_cloud_res_type ON cloud_resources (resource_type);
    CREATE INDEX IF NOT EXISTS idx_cloud_res_status ON cloud_resources (download_status);
  `)
  // IF NOT EXISTS leaves an older table as it is, so its missing columns are added here, before a
  // query names them.
  ensureCloudResourceColumns()
  // updateSyncState only updates, so without these rows a cursor would be lost silently. OR IGNORE
  // keeps the cursor of a catalogue that has its row already.
  const insert = db.prepare(`INSERT OR IGNORE INTO sync_state (id, status, updated_at) VALUES (?, 'idle', ?)`)
  for (const catalogue of ['backgrounds', 'bible', 'songs']) insert.run(catalogue, Date.now())
}

export function ensureCloudResourceColumns(): void {
  const db = writeUserDb()
  // SQLite knows no ADD COLUMN IF NOT EXISTS, so the present names are read first, which also
  // makes repeated calls harmless. pluck() gives the bare names instead of row objects.
  const columns = db
    .prepare<[], string>(`SELECT name FROM pragma_table_info('cloud_resources')`)
    .pluck()
    .all()
  for (const [name, type] of Object.entries(ADDED_COLUMNS)) {
    // Names and types of columns can't be bound as parameters. Both come from the constant above,
    // not from input.
    if (!columns.includes(name)) db.exec(`ALTER TABLE cloud_resources ADD COLUMN ${name} ${type}`)
  }
}

/** Fails before the first catalogue has been fetched: there is no table yet. */
export function getCloudResources(resourceType?: CloudResourceType): CloudResource[] {
  const query = `SELECT ${COLUMNS} FROM cloud_resources`
  return resourceType === undefined
    ? readUserDb().prepare<[], CloudResource>(query).all()
    : readUserDb().prepare<[string], CloudResource>(`${query} WHERE resource_type = ?`).all(resourceType)
}

export function getCloudResource(id: string): CloudResource | undefined {
  return readUserDb()
    .prepare<[string], CloudResource>(`SELECT ${COLUMNS} FROM cloud_resources WHERE id = ?`)
    .get(id)
}

/** Another entry than `exceptId` whose file lies at this path. */
export function findOwnerOfLocalFile(localPath: string, exceptId: string): string | undefined {
  // Gives undefined when no other entry uses the file, and one of the ids when several do.
  return readUserDb()
    .prepare<[string, string], string>('SELECT id FROM cloud_resources WHERE local_path = ? AND id <> ?')
    .pluck()
    .get(localPath, exceptId)
}

/** An entry of a remote catalogue as it is stored here. */
export type CatalogueRow = Pick<
  CloudResource,
  | 'id'
  | 'resourceType'
  | 'filename'
  | 'downloadUrl'
  | 'checksum'
  | 'size'
  | 'metadataJson'
  | 'stylePresetsJson'
  | 'catalogVersion'
  | 'spaceId'
>

/** New entries are there to be fetched. Of known ones, what the user has here stays: the file and the own metadata. */
export function upsertCloudResources(entries: readonly CatalogueRow[]): void {
  const db = writeUserDb()
  // A new row gets its status from the column's default, 'available'. For a known id only the
  // columns listed after DO UPDATE change, so its filename, type, status, path and creation time
  // stay. coalesce keeps a stored space when the entry comes with null.
  const upsert = db.prepare(`
    INSERT INTO cloud_resources
      (id, resource_type, filename, download_url, checksum, size, metadata_json, style_presets_json,
       catalog_version, space_id, created_at, updated_at)
    VALUES
      (@id, @resourceType, @filename, @downloadUrl, @checksum, @size, @metadataJson, @stylePresetsJson,
       @catalogVersion, @spaceId, @now, @now)
    ON CONFLICT (id) DO UPDATE SET
      download_url = excluded.download_url, checksum = excluded.checksum, size = excluded.size,
      metadata_json = excluded.metadata_json, style_presets_json = excluded.style_presets_json,
      catalog_version = excluded.catalog_version, space_id = coalesce(excluded.space_id, space_id),
      updated_at = excluded.updated_at`)
  // One time for the whole batch, so a new row has equal created_at and updated_at.
  const now = Date.now()
  // transaction() returns a function, which is called at once. If one entry fails, none of the
  // batch is kept.
  db.transaction(() => {
    for (const entry of entries) upsert.run({ ...entry, now })
  })()
}

export function deleteCloudResources(ids: readonly string[]): void {
  const db = writeUserDb()
  const remove = db.prepare('DELETE FROM cloud_resources WHERE id = ?')
  // Removes rows only; a file at local_path stays on the disk. An id without a row changes
  // nothing.
  db.transaction(() => {
    for (const id of ids) remove.run(id)
  })()
}

/** Leaves the local path as it is unless one is given; null takes it away. */
export function updateCloudResourceStatus(
  id: string,
  status: CloudDownloadStatus,
  localPath?: string | null,
): void {
  const db = writeUserDb()
  db.prepare('UPDATE cloud_resources SET download_status = ?, updated_at = ? WHERE id = ?').run(
    status,
    Date.now(),
    id,
  )
  if (localPath !== undefined) {
    db.prepare('UPDATE cloud_resources SET local_path = ? WHERE id = ?').run(localPath, id)
  }
}

interface SyncState {
  readonly etag: string | null
  readonly cursor: string | null
}

/** How far the copy of a catalogue has come. */
export function getSyncState(syncId: string): SyncState {
  const state = readUserDb()
    .prepare<[string], SyncState>('SELECT etag, cursor FROM sync_state WHERE id = ?')
    .get(syncId)
  // An unknown id and an empty string both come out as null, so callers have one case to handle.
  return { etag: state?.etag || null, cursor: state?.cursor || null }
}

export function updateSyncState(syncId: string, etag: string | null, cursor: string | null): void {
  const now = Date.now()
  // Replaces both values: a null etag clears the one stored before. An id without a row in
  // sync_state stays without one.
  writeUserDb()
    .prepare(
      `UPDATE sync_state SET etag = ?, cursor = ?, last_sync_at = ?, updated_at = ?, status = 'idle' WHERE id = ?`,
    )
    .run(etag, cursor, now, now, syncId)
}
