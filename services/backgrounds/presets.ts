/*
 * Stores the styles that people save for published backgrounds, and reads them back for one
 * background or for many at once. Saving replaces a preset of the same name or adds a new one, and
 * keeps at most one default for each canvas size of a background. A list has a limit in bytes,
 * beyond which presets come without their styles. Whoever mounts the routes passes a callback,
 * which tells them that what they keep of the presets is out of date.
 */
import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { publishedBackgrounds as rows } from '../../bridge/platform/catalogues'
import type { BodyOf } from '../../bridge/platform/route'
import type { StylePreset } from '../../bridge/records'
import { say } from '../../bridge/say'
import { signedInPerson } from '../access'
import type { AddedColumn } from '../database'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { serve } from '../serve'
import type { Sum } from '../sums'

/**
 * The background has no foreign key, because published backgrounds are files in a folder and not
 * rows. Names are unique within a background, and savePreset finds the one to replace by them.
 */
export const presetSchema = `
  CREATE TABLE IF NOT EXISTS style_presets (
    id TEXT PRIMARY KEY,
    background_id TEXT NOT NULL,
    name TEXT NOT NULL,
    description TEXT,
    is_default INTEGER NOT NULL,
    canvas_width INTEGER NOT NULL,
    canvas_height INTEGER NOT NULL,
    style_config TEXT NOT NULL,
    UNIQUE (background_id, name)
  );
`

/**
 * Not part of the table above but added to it, so the INSERT in savePreset names its columns
 * instead of relying on their order.
 */
export const presetAuthors: AddedColumn = {
  table: 'style_presets',
  column: 'created_by',
  type: 'TEXT',
  isSearched: true,
}

/** Everybody's program fetches all of them when it starts. */
export const presetSums: readonly Sum[] = [
  { table: 'style_presets', of: ['background_id'], most: 1000 },
  { table: 'style_presets', of: ['created_by'], most: 2000 },
]
/** Bytes of one answer: more than a thousand presets. */
const MOST_STYLES = 4 * 1024 ** 2

/**
 * A row as it is stored: the default is 0 or 1, and the styles are JSON text.
 */
interface PresetRow {
  readonly id: string
  readonly background_id: string
  readonly name: string
  readonly description: string | null
  readonly is_default: 0 | 1
  readonly canvas_width: number
  readonly canvas_height: number
  readonly style_config: string
}

/**
 * A description that is null or empty is left out altogether. The styles are always parsed, so a
 * query has to give valid JSON even where it holds them back.
 */
const toPreset = (row: PresetRow): StylePreset => ({
  id: row.id,
  name: row.name,
  ...(row.description && { description: row.description }),
  isDefault: row.is_default === 1,
  canvasWidth: row.canvas_width,
  canvasHeight: row.canvas_height,
  styleConfig: JSON.parse(row.style_config),
})

/**
 * The presets of these backgrounds, by background. The longest lose their styles when all together are too much for those
 * who fetch them: they are still named, and can be deleted.
 */
export function listPresets(
  { database }: Platform,
  backgroundIds: readonly string[],
): Map<string, StylePreset[]> {
  // First only ids and sizes, in bytes and smallest first, so that as many presets as possible
  // keep their styles. The ids travel as one JSON array, which takes a single parameter however
  // many there are.
  const sizes = database
    .prepare<[string], { id: string; size: number }>(
      `SELECT id, octet_length(style_config) + octet_length(name) + octet_length(COALESCE(description, '')) AS size
       FROM style_presets WHERE background_id IN (SELECT value FROM json_each(?)) ORDER BY size`,
    )
    .all(JSON.stringify(backgroundIds))
  let sum = 0
  // The sum grows even for those left out, so after the first that doesn't fit none follows. With
  // 1, 2 and 3 MiB the sums are 1, 3 and 6: the first two fit into 4 MiB, the third doesn't.
  const fitting = sizes.flatMap(({ id, size }) => {
    sum += size
    return sum > MOST_STYLES ? [] : [id]
  })
  // Those that don't fit get '{}' as their styles and no description, and all names are cut after
  // 1000 letters, which bounds what is sent even for them. The rowid gives the order in which
  // presets were first saved; replacing one doesn't move it.
  const rows = database
    .prepare(
      `SELECT id, background_id, substr(name, 1, 1000) AS name, is_default, canvas_width, canvas_height,
         CASE WHEN id IN (SELECT value FROM json_each(:fitting)) THEN style_config ELSE '{}' END AS style_config,
         CASE WHEN id IN (SELECT value FROM json_each(:fitting)) THEN description END AS description
       FROM style_presets WHERE background_id IN (SELECT value FROM json_each(:backgroundIds)) ORDER BY rowid`,
    )
    .all({
      fitting: JSON.stringify(fitting),
      backgroundIds: JSON.stringify(backgroundIds),
    }) as PresetRow[]
  // Each background asked for has an entry from the start, so one without presets gives an empty
  // list.
  const presets = new Map<string, StylePreset[]>(backgroundIds.map((id) => [id, []]))
  for (const row of rows) presets.get(row.background_id)?.push(toPreset(row))
  return presets
}

/** One of the same name is replaced, and each canvas size has one default. */
function savePreset(
  { database }: Platform,
  userId: string,
  backgroundId: string,
  body: BodyOf<typeof rows.savePreset>,
): StylePreset {
  // One set of values for all three statements below, bound by name. The default becomes 0 or 1 as
  // the column holds it, and a missing description becomes null.
  const preset = {
    id: randomUUID(),
    userId,
    backgroundId,
    name: body.name,
    description: body.description ?? null,
    isDefault: Number(body.is_default),
    width: body.canvas_width,
    height: body.canvas_height,
    style: JSON.stringify(body.style_config),
  }
  // All or nothing: if saving fails, the former default must not have lost its mark.
  return database.transaction(() => {
    // Has to come before the preset is written, or it would take the mark from that one too. With
    // a default for 1920 by 1080, only presets of this size and background give way; those of
    // other sizes keep theirs.
    if (preset.isDefault) {
      database
        .prepare(
          `UPDATE style_presets SET is_default = 0
           WHERE background_id = :backgroundId AND canvas_width = :width AND canvas_height = :height`,
        )
        .run(preset)
    }
    // Tried first. A preset that is replaced keeps its id and its first author, so created_by is
    // written only by the INSERT. No match gives undefined, and then the row is added.
    const replaced = database
      .prepare(
        `UPDATE style_presets SET description = :description, is_default = :isDefault, canvas_width = :width,
           canvas_height = :height, style_config = :style
         WHERE background_id = :backgroundId AND name = :name RETURNING *`,
      )
      .get(preset)
    const row =
      replaced ??
      database
        .prepare(
          `INSERT INTO style_presets (id, background_id, name, description, is_default, canvas_width, canvas_height,
             style_config, created_by)
           VALUES (:id, :backgroundId, :name, :description, :isDefault, :width, :height, :style, :userId)
           RETURNING *`,
        )
        .get(preset)
    return toPreset(row as PresetRow)
  })()
}

/** Styles that people found right for a published background, for everybody who uses it. */
export function presetRoutes(platform: Platform, onChange: () => void): Router {
  const router = Router()
  serve(router, rows.presets, ({ params: { backgroundId } }) => ({
    presets: listPresets(platform, [backgroundId]).get(backgroundId) ?? [],
  }))
  serve(router, rows.savePreset, ({ params, body }, response) => {
    // Told before the saving, but nothing is awaited between the two, so no list can be read in
    // the meantime and kept with the old presets.
    onChange()
    return savePreset(platform, signedInPerson(response).userId, params.backgroundId, body)
  })
  serve(router, rows.deletePreset, ({ params: { backgroundId, presetId } }) => {
    // Both ids have to match: a preset can't be deleted by way of another background.
    const { changes } = platform.database
      .prepare('DELETE FROM style_presets WHERE background_id = ? AND id = ?')
      .run(backgroundId, presetId)
    if (!changes) throw new Refusal(404, say('preset-missing'))
    // Only after a row is really gone; a refused deletion leaves the kept catalogue as it is.
    onChange()
    return {}
  })
  return router
}
