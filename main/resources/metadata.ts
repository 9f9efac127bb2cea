/*
 * Looks up and changes the metadata of one background, choosing the store by its id. Ids that
 * start with `builtin:` are answered from the shipped summaries and refuse changes; any other id
 * is sought first in the `resources` table and then among the cloud resources. An edit of a user
 * row goes into its own columns, while an edit of a cloud entry is kept beside it as an override.
 * The exported functions call `ensureUserResourceDb` before they open the database, and the
 * private helpers rely on that.
 */
import type { ResourceMetadata } from '../../bridge/records'
import { getCloudResource } from './cloud-rows'
import { loadSummaryJson } from './listing'
import {
  cloudResourceToBackgroundResource,
  type IncompleteMetadata,
  mergeResourceMetadata,
  rowToResource,
  summaryItemToResource,
} from './records'
import { ensureUserResourceDb, hasTable, type ResourceRow, readUserDb, writeUserDb } from './user-db'

const isBuiltin = (resourceId: string) => resourceId.startsWith('builtin:')

export function getResourceMetadata(resourceId: string): ResourceMetadata | null {
  if (isBuiltin(resourceId)) {
    // `builtin:video:Mist.MOV` gives the type `video` and the file `Mist.MOV`. Any type other than
    // these two ends in null before a summary is loaded.
    const [, type, file] = resourceId.split(':')
    if (type !== 'image' && type !== 'video') return null
    const item = loadSummaryJson(type).find((entry) => entry.file === file)
    return (item && summaryItemToResource(item, type).metadata) ?? null
  }
  ensureUserResourceDb()
  const row = getRow(resourceId)
  const resource = row ? rowToResource(row) : findCloudBackground(resourceId)
  return resource?.metadata ?? null
}

/** Changes what is given and leaves the rest; false for a background whose metadata can't be changed. */
export function updateResourceMetadata(resourceId: string, metadata: IncompleteMetadata): boolean {
  if (isBuiltin(resourceId)) return false
  ensureUserResourceDb()
  return getRow(resourceId) ? updateUserBackground(resourceId, metadata) : storeOverride(resourceId, metadata)
}

/**
 * The keys are metadata fields, the values column names that go into the SQL text as they stand.
 * Fields outside these three maps are ignored, so a caller's field names don't reach the
 * statement.
 */
const JSON_COLUMNS = {
  keywordsZh: 'keywords_zh',
  keywordsEn: 'keywords_en',
  textColors: 'text_colors',
  overlayConfig: 'overlay_config',
  contentArea: 'content_area',
  recommendedGlass: 'recommended_glass',
  recommendedTextStyle: 'recommended_text_style',
}
const PLAIN_COLUMNS = {
  nameZh: 'name_zh',
  nameEn: 'name_en',
  overallScore: 'overall_score',
  usageNotes: 'usage_notes',
  metadataSource: 'metadata_source',
}
/**
 * An empty text clears these columns to NULL.
 */
const OPTIONAL_COLUMNS = { season: 'season', purpose: 'purpose' }

function updateUserBackground(resourceId: string, metadata: IncompleteMetadata): boolean {
  const values: Record<string, unknown> = { updated_at: Date.now() }
  // An undefined field leaves its column alone. A null isn't skipped: in a JSON column it becomes
  // the text `null`, which is read back as missing.
  const take = (columns: Record<string, string>, store: (value: unknown) => unknown) => {
    for (const [field, column] of Object.entries(columns)) {
      const value = metadata[field as keyof IncompleteMetadata]
      if (value !== undefined) values[column] = store(value)
    }
  }
  take(JSON_COLUMNS, (value) => JSON.stringify(value))
  take(PLAIN_COLUMNS, (value) => value)
  take(OPTIONAL_COLUMNS, (value) => value || null)

  const changes = Object.keys(values).map((column) => `${column} = @${column}`)
  const { changes: changed } = writeUserDb()
    .prepare(`UPDATE resources SET ${changes.join(', ')} WHERE id = @id`)
    .run({ ...values, id: resourceId })
  return changed > 0
}

/** The catalogue's own metadata stays as it is; the user's version lies over it. */
function storeOverride(resourceId: string, metadata: IncompleteMetadata): boolean {
  const background = findCloudBackground(resourceId)
  // This also stops an id that was found nowhere, whose status is undefined. The UPDATE repeats
  // the condition for the moment of writing.
  if (background?.downloadStatus !== 'downloaded') return false
  const metadataSource = metadata.metadataSource ?? 'manual'
  // The whole merged record is stored, not just the change, so a second edit keeps what the first
  // one set.
  const override = mergeResourceMetadata(background.metadata, { ...metadata, metadataSource })
  const now = Date.now()
  const { changes } = writeUserDb()
    .prepare(
      `UPDATE cloud_resources
       SET user_metadata_json = ?, user_metadata_source = ?, user_metadata_updated_at = ?, updated_at = ?
       WHERE id = ? AND download_status = 'downloaded'`,
    )
    .run(JSON.stringify(override), metadataSource, now, now, resourceId)
  return changes > 0
}

/** Back to the catalogue's metadata. The user's own backgrounds have none to go back to. */
export function resetResourceMetadata(resourceId: string): boolean {
  if (isBuiltin(resourceId)) return false
  ensureUserResourceDb()
  const db = writeUserDb()
  // Preparing an UPDATE on a table that doesn't exist would throw.
  if (!hasTable(db, 'cloud_resources')) return false
  const { changes } = db
    .prepare(
      `UPDATE cloud_resources
       SET user_metadata_json = NULL, user_metadata_source = NULL, user_metadata_updated_at = NULL, updated_at = ?
       WHERE id = ?`,
    )
    .run(Date.now(), resourceId)
  // The row counts as changed even if it held no override.
  return changes > 0
}

/**
 * Unlike the metadata functions, this one catches database errors and answers false. Taking away a
 * mark that isn't there still answers true.
 */
export function setResourceFavorite(resourceId: string, isFavorite: boolean): boolean {
  try {
    ensureUserResourceDb()
    const db = writeUserDb()
    if (isFavorite) {
      db.prepare('INSERT OR REPLACE INTO favorites (resource_id, created_at) VALUES (?, ?)').run(
        resourceId,
        Date.now(),
      )
    } else db.prepare('DELETE FROM favorites WHERE resource_id = ?').run(resourceId)
    return true
  } catch (error) {
    console.error('Failed to update resource favorite:', error)
    return false
  }
}

function getRow(resourceId: string): ResourceRow | undefined {
  return readUserDb().prepare<[string], ResourceRow>('SELECT * FROM resources WHERE id = ?').get(resourceId)
}

function findCloudBackground(resourceId: string) {
  if (!hasTable(readUserDb(), 'cloud_resources')) return undefined
  const entry = getCloudResource(resourceId)
  return entry && cloudResourceToBackgroundResource(entry)
}
