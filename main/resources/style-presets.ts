import { ask, type PlatformFailure, unlessRefused } from '../../bridge/platform/ask'
import { publishedBackgrounds } from '../../bridge/platform/catalogues'
import type { StylePreset, StylePresetDraft, StylePresetKey } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { inNameOf, requireAccessToken } from '../cloud/platform-request'
import { ensureCloudResourcesTable, getCloudResource } from './cloud-rows'
import { readStylePresets } from './records'
import { writeUserDb } from './user-db'

/** Stores a style for everybody who uses a published background. Answers what the platform says of it. */
export async function saveStylePreset(backgroundId: string, preset: StylePresetDraft): Promise<unknown> {
  const token = await requireAccessToken()
  requirePublished(backgroundId, 'presets-need-published')
  const stored = await ask(inNameOf(token), publishedBackgrounds.savePreset, { backgroundId }, preset)
  await refreshPresets(token, backgroundId)
  return stored
}

/** Deletes a preset by its id; one whose id the platform doesn't know is looked for by its name. */
export async function deleteStylePreset(
  backgroundId: string,
  given: StylePresetKey | string,
): Promise<boolean> {
  const token = await requireAccessToken()
  requirePublished(backgroundId, 'presets-stay-published')
  const preset = typeof given === 'string' ? { id: given } : given
  const remove = (presetId: string) =>
    ask(inNameOf(token), publishedBackgrounds.deletePreset, { backgroundId, presetId })

  try {
    await (preset.id ? remove(preset.id) : removeNamesake()).catch((error) => {
      // Only then: after any other refusal, another preset would go in the place of the one that is meant.
      if (!isUnknown(error)) throw error
      return removeNamesake(error)
    })
  } catch (error) {
    // Somebody else has deleted it: it would stay here for good.
    if (isUnknown(error)) await refreshPresets(token, backgroundId)
    throw error
  }
  await refreshPresets(token, backgroundId)
  return true

  async function removeNamesake(reason: Error = new Error('HTTP 500')): Promise<void> {
    const others = preset.name ? await listPresets(token, backgroundId) : undefined
    const same = others?.find((other) => matches(other, preset))
    if (!same) throw reason
    await remove(same.id)
  }
}

const isUnknown = (error: unknown) => (error as Partial<PlatformFailure>).status === 404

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
function requirePublished(
  backgroundId: string,
  refusal: 'presets-need-published' | 'presets-stay-published',
): void {
  ensureCloudResourcesTable()
  if (getCloudResource(backgroundId)?.spaceId) throw new KnownFailure(say(refusal))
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
  const asking = ask(inNameOf(token), publishedBackgrounds.presets, { backgroundId })
  // An older platform answers the bare list.
  const body: { readonly presets?: unknown } | undefined = await unlessRefused(asking)
  if (!body) return undefined
  const presets = readStylePresets(Array.isArray(body) ? body : body?.presets)
  return (presets ?? []).filter(({ id }) => id)
}
