import { publishedBackgrounds } from '../../bridge/platform/catalogues'
import type { StylePreset, StylePresetDraft, StylePresetKey } from '../../bridge/records'
import { askPlatform, requireAccessToken } from '../cloud/platform-request'
import { ensureCloudResourcesTable, getCloudResource } from './cloud-rows'
import { readStylePresets } from './records'
import { writeUserDb } from './user-db'

/** Stores a style for everybody who uses a published background. Answers what the platform says of it. */
export async function saveStylePreset(backgroundId: string, preset: StylePresetDraft): Promise<unknown> {
  const token = await requireAccessToken()
  requirePublished(backgroundId, '仅平台已发布背景支持保存样式预设')
  const answer = await askPlatform({ token }, publishedBackgrounds.savePreset, { backgroundId }, preset)
  if (!answer.ok) throw new Error(await readRefusal(answer))
  const stored = await answer.json()
  await refreshPresets(token, backgroundId)
  return stored
}

/** Deletes a preset by its id; one whose id the platform doesn't know is looked for by its name. */
export async function deleteStylePreset(
  backgroundId: string,
  given: StylePresetKey | string,
): Promise<boolean> {
  const token = await requireAccessToken()
  requirePublished(backgroundId, '仅平台已发布背景支持删除样式预设')
  const preset = typeof given === 'string' ? { id: given } : given
  const remove = (presetId: string) =>
    askPlatform({ token }, publishedBackgrounds.deletePreset, { backgroundId, presetId })

  let answer = preset.id ? await remove(preset.id) : undefined
  // Only then: after any other refusal, another preset would go in the place of the one that is meant.
  const isUnknown = answer === undefined || answer.status === 404
  if (isUnknown && preset.name) {
    const same = (await listPresets(token, backgroundId))?.find((other) => matches(other, preset))
    if (same) answer = await remove(same.id)
  }
  if (!answer?.ok) {
    // Somebody else has deleted it: it would stay here for good.
    if (answer?.status === 404) await refreshPresets(token, backgroundId)
    throw new Error(answer ? await readRefusal(answer) : 'HTTP 500')
  }
  await refreshPresets(token, backgroundId)
  return true
}

function matches(
  other: StylePreset,
  { name, canvasWidth, canvasHeight, isDefault }: StylePresetKey,
): boolean {
  const hasCanvas = !!canvasWidth && !!canvasHeight
  return (
    other.name === name &&
    (!hasCanvas || (other.canvasWidth === canvasWidth && other.canvasHeight === canvasHeight)) &&
    (isDefault === undefined || other.isDefault === isDefault)
  )
}

/** One that the catalogue here doesn't know counts as published. */
function requirePublished(backgroundId: string, refusal: string): void {
  ensureCloudResourcesTable()
  if (getCloudResource(backgroundId)?.spaceId) throw new Error(refusal)
}

/** The catalogue's version doesn't change with its presets, so the next sync would leave the old ones here. */
async function refreshPresets(token: string, backgroundId: string): Promise<void> {
  const presets = await listPresets(token, backgroundId).catch(() => undefined)
  if (!presets) return
  writeUserDb()
    .prepare('UPDATE cloud_resources SET style_presets_json = ?, updated_at = ? WHERE id = ?')
    .run(presets.length > 0 ? JSON.stringify(presets) : null, Date.now(), backgroundId)
}

/** Undefined when the platform refuses. */
async function listPresets(token: string, backgroundId: string): Promise<StylePreset[] | undefined> {
  const answer = await askPlatform({ token }, publishedBackgrounds.presets, { backgroundId })
  if (!answer.ok) return undefined
  // An older platform answers the bare list.
  const body: { readonly presets?: unknown } | null = await answer.json()
  const presets = readStylePresets(Array.isArray(body) ? body : body?.presets)
  return (presets ?? []).filter(({ id }) => id)
}

async function readRefusal(answer: Pick<Response, 'json' | 'status' | 'statusText'>): Promise<string> {
  const error = await answer.json().then(
    (body) => (body as { error?: string } | null)?.error,
    () => answer.statusText,
  )
  return error || `HTTP ${answer.status}`
}
