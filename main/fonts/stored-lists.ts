/*
 * Keeps the imported fonts and the favourite families in two JSON files in the user data folder.
 * Whatever is read is checked first, so callers get a list, perhaps an empty one, and entries of
 * the wrong shape are dropped; the next save then writes the list without them.
 */
import { basename, join } from 'node:path'
import type { FontInfo } from '../../bridge/records'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getUserDataPath } from '../own-folders'

/** An imported font. */
export interface CustomFontEntry {
  /**
   * Several entries may share a family, since it is derived from the file name.
   */
  readonly family: string
  readonly label: string
  /** inside the fonts folder */
  readonly fileName: string
  readonly category: FontInfo['category']
  /** ms since 1970 */
  readonly addedAt: number
}

export const getCustomFontsDir = () => join(getUserDataPath(), 'fonts')
export const getCustomFontsConfigPath = () => join(getUserDataPath(), 'fonts.json')
export const getFontFavoritesConfigPath = () => join(getUserDataPath(), 'font-favorites.json')

// Both lists are read, changed and written without a pause, so that no request comes between.

export function loadCustomFontsConfig(): readonly CustomFontEntry[] {
  const stored = readStoredJson(getCustomFontsConfigPath())
  return Array.isArray(stored) ? stored.filter(isEntry) : []
}

export function saveCustomFontsConfig(entries: readonly CustomFontEntry[]): void {
  writeStoredJson(getCustomFontsConfigPath(), entries)
}

export function loadFontFavorites(): readonly string[] {
  const stored = readStoredJson(getFontFavoritesConfigPath()) as { favorites?: unknown } | null | undefined
  const favorites = stored?.favorites
  return Array.isArray(favorites) ? favorites.filter((family) => typeof family === 'string') : []
}

export function saveFontFavorites(favorites: readonly string[]): void {
  writeStoredJson(getFontFavoritesConfigPath(), { favorites })
}

function isEntry(entry: Partial<CustomFontEntry> | null): boolean {
  // An entry that is null is treated as an empty object and so fails the checks below.
  const { family, fileName } = entry ?? {}
  return typeof family === 'string' && typeof fileName === 'string' && isPlainFileName(fileName)
}

/** Whether a name stays inside the folder it is joined to. */
export function isPlainFileName(name: string): boolean {
  // "a/b.ttf" fails because its base name is "b.ttf". The backslash needs its own check, as
  // basename treats it as a separator on Windows only.
  return name !== '' && name !== '.' && name !== '..' && basename(name) === name && !name.includes('\\')
}
