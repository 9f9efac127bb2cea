import type { Preferences } from '../../../bridge/records/settings'
import { pageStorage, SETTINGS_KEY } from '../../system/page-storage'
import { mergeStoredPreferences } from './preferences'

/** What of the settings outlives a window. */
interface LastingSettings {
  readonly preferences: Preferences
  readonly showSafeZone: boolean
}

/** Null when nothing readable is stored. */
export function readSettings(): LastingSettings | null {
  const text = pageStorage()?.getItem(SETTINGS_KEY)
  if (!text) return null
  try {
    const { preferences, showSafeZone } = JSON.parse(text).state
    return { preferences: mergeStoredPreferences(preferences ?? {}), showSafeZone: showSafeZone === true }
  } catch (error) {
    // The next change starts a new record, so what may be mended by hand is put aside.
    console.error('The stored settings are damaged', error)
    pageStorage()?.setItem(`${SETTINGS_KEY}-damaged`, text)
    return null
  }
}

/**
 * Stores what a window changed. Each window holds its own copy of the settings, possibly an old one: only the
 * changed fields go into the record, so that nothing another window has stored meanwhile is put back.
 */
export function saveSettings(before: LastingSettings, after: LastingSettings): void {
  const stored = readSettings()
  writeSettings(stored ? layChanges(stored, withoutKeys(before), withoutKeys(after)) : withoutKeys(after))
}

/** Removes a key that an earlier version stored in plain text. */
export function dropPlainKey(providerId: string): void {
  const stored = readSettings()
  if (!stored?.preferences.aiProviders[providerId]?.apiKey) return
  writeSettings(withKeys(stored, (id, config) => (id === providerId ? '' : config.apiKey)))
}

function writeSettings({ preferences, showSafeZone }: LastingSettings): void {
  try {
    const record = JSON.stringify({ state: { preferences, showSafeZone }, version: 0 })
    pageStorage()?.setItem(SETTINGS_KEY, record)
  } catch (error) {
    // A full disk must not stop the operator: the settings hold until the window closes.
    console.error('The settings could not be stored', error)
  }
}

const withoutKeys = (settings: LastingSettings) => withKeys(settings, () => '')

function withKeys(
  settings: LastingSettings,
  keyOf: (providerId: string, config: { readonly apiKey: string }) => string,
): LastingSettings {
  const providers = Object.entries(settings.preferences.aiProviders)
  const aiProviders = Object.fromEntries(
    providers.map(([id, config]) => [id, { ...config, apiKey: keyOf(id, config) }]),
  )
  return { ...settings, preferences: { ...settings.preferences, aiProviders } }
}

/** Lays the difference between two versions over a third, field by field at any depth. */
function layChanges<T>(onto: T, before: T, after: T): T {
  if (before === after) return onto
  if (!isRecord(onto) || !isRecord(before) || !isRecord(after)) return after
  const result: Record<string, unknown> = { ...onto }
  for (const field of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (field in after) result[field] = layChanges(onto[field], before[field], after[field])
    else delete result[field]
  }
  return result as T
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
