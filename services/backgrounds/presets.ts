import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { publishedBackgrounds as rows } from '../../bridge/platform/catalogues'
import type { BodyOf } from '../../bridge/platform/route'
import type { StylePreset } from '../../bridge/records'
import { say } from '../../bridge/say'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { serve } from '../serve'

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

const toPreset = (row: PresetRow): StylePreset => ({
  id: row.id,
  name: row.name,
  ...(row.description && { description: row.description }),
  isDefault: row.is_default === 1,
  canvasWidth: row.canvas_width,
  canvasHeight: row.canvas_height,
  styleConfig: JSON.parse(row.style_config),
})

/** The presets of every background that has any, by its id. */
export function listPresets({ database }: Platform): Map<string, StylePreset[]> {
  const rows = database.prepare('SELECT * FROM style_presets ORDER BY rowid').all() as PresetRow[]
  const presets = new Map<string, StylePreset[]>()
  for (const row of rows) {
    presets.set(row.background_id, [...(presets.get(row.background_id) ?? []), toPreset(row)])
  }
  return presets
}

/** One of the same name is replaced, and each canvas size has one default. */
function savePreset(
  { database }: Platform,
  backgroundId: string,
  body: BodyOf<typeof rows.savePreset>,
): StylePreset {
  const preset = {
    id: randomUUID(),
    backgroundId,
    name: body.name,
    description: body.description ?? null,
    isDefault: Number(body.is_default),
    width: body.canvas_width,
    height: body.canvas_height,
    style: JSON.stringify(body.style_config),
  }
  return database.transaction(() => {
    if (preset.isDefault) {
      database
        .prepare(
          `UPDATE style_presets SET is_default = 0
           WHERE background_id = :backgroundId AND canvas_width = :width AND canvas_height = :height`,
        )
        .run(preset)
    }
    const row = database
      .prepare(
        `INSERT INTO style_presets
         VALUES (:id, :backgroundId, :name, :description, :isDefault, :width, :height, :style)
         ON CONFLICT (background_id, name) DO UPDATE SET
           description = excluded.description, is_default = excluded.is_default,
           canvas_width = excluded.canvas_width, canvas_height = excluded.canvas_height,
           style_config = excluded.style_config
         RETURNING *`,
      )
      .get(preset) as PresetRow
    return toPreset(row)
  })()
}

/** Styles that people found right for a published background, for everybody who uses it. */
export function presetRoutes(platform: Platform): Router {
  const router = Router()
  serve(router, rows.presets, ({ params }) => ({
    presets: listPresets(platform).get(params.backgroundId) ?? [],
  }))
  serve(router, rows.savePreset, ({ params, body }) => savePreset(platform, params.backgroundId, body))
  serve(router, rows.deletePreset, ({ params: { backgroundId, presetId } }) => {
    const { changes } = platform.database
      .prepare('DELETE FROM style_presets WHERE background_id = ? AND id = ?')
      .run(backgroundId, presetId)
    if (!changes) throw new Refusal(404, say('preset-missing'))
    return {}
  })
  return router
}
