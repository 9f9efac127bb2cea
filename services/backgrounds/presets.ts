import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { Refusal, requiredText } from '../http'
import type { Platform } from '../platform'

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

const toPreset = (row: PresetRow) => ({
  id: row.id,
  name: row.name,
  ...(row.description && { description: row.description }),
  isDefault: row.is_default === 1,
  canvasWidth: row.canvas_width,
  canvasHeight: row.canvas_height,
  styleConfig: JSON.parse(row.style_config),
})

/** The presets of every background that has any, by its id. */
export function listPresets({ database }: Platform): Map<string, ReturnType<typeof toPreset>[]> {
  const rows = database.prepare('SELECT * FROM style_presets ORDER BY rowid').all() as PresetRow[]
  const presets = new Map<string, ReturnType<typeof toPreset>[]>()
  for (const row of rows) {
    presets.set(row.background_id, [...(presets.get(row.background_id) ?? []), toPreset(row)])
  }
  return presets
}

/** One of the same name is replaced, and each canvas size has one default. */
function savePreset({ database }: Platform, backgroundId: string, body: Record<string, unknown>) {
  const [width, height] = [Number(body.canvas_width), Number(body.canvas_height)]
  if (!(width > 0 && height > 0)) throw new Refusal(400, '画布尺寸不正确')
  if (typeof body.style_config !== 'object' || !body.style_config) {
    throw new Refusal(400, '缺少参数：style_config')
  }
  const preset = {
    id: randomUUID(),
    backgroundId,
    name: requiredText(body, 'name'),
    description: typeof body.description === 'string' ? body.description : null,
    isDefault: body.is_default ? 1 : 0,
    width,
    height,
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
  const PRESETS = '/api/published-backgrounds/:backgroundId/style-presets'
  const router = Router()
  router.get(PRESETS, (request, response) => {
    response.json({ presets: listPresets(platform).get(request.params.backgroundId) ?? [] })
  })
  router.post(PRESETS, (request, response) => {
    response.json(savePreset(platform, request.params.backgroundId, request.body))
  })
  router.delete(`${PRESETS}/:presetId`, (request, response) => {
    const { backgroundId, presetId } = request.params
    const { changes } = platform.database
      .prepare('DELETE FROM style_presets WHERE background_id = ? AND id = ?')
      .run(backgroundId, presetId)
    if (!changes) throw new Refusal(404, '样式预设不存在')
    response.json({})
  })
  return router
}
