/*
 * Puts together the font lists of the program and marks the favourites in them. Built-in,
 * installed, imported and downloadable families come from the neighbouring modules, and each list
 * passes through withFavorites last. The favourites are read again on each call, so a change made
 * by setFontFavorite shows in the next list that is asked for.
 */
import { existsSync } from 'node:fs'
import type { FontInfo } from '../../bridge/records'
import { type BrowserWindow, dialog } from '../../shell'
import { customFontFaces, customFontPath } from './custom-fonts'
import {
  BUILTIN_FONTS,
  detectCategory,
  GOOGLE_FONTS,
  type ListedFont,
  SYSTEM_FONT_CHINESE_ALIASES,
} from './font-tables'
import { enumerateSystemFonts } from './installed-fonts'
import { loadCustomFontsConfig, loadFontFavorites, saveFontFavorites } from './stored-lists'
import { isDownloaded, webFontStylesheets } from './web-fonts'

const sameFamily = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()
const lowerCased = (families: readonly string[]) => new Set(families.map((family) => family.toLowerCase()))

/** One mark covers a family wherever it comes from. */
function withFavorites(fonts: readonly ListedFont[]): FontInfo[] {
  // Families are compared in lower case, so a mark stored as "ARIAL" also covers "Arial".
  const favorites = lowerCased(loadFontFavorites())
  return fonts.map((font) => ({ ...font, isFavorite: favorites.has(font.family.toLowerCase()) }))
}

/** The well-known families, installed or not, and behind them whatever else is installed. */
export async function getSystemFonts(): Promise<FontInfo[]> {
  const families = await enumerateSystemFonts()
  const installed = lowerCased(families)
  const wellKnown = lowerCased(BUILTIN_FONTS.map((font) => font.family))
  // Well-known families keep the order and spelling of their table. An installed one, such as
  // "arial", only sets the flag there and is left out of the second part.
  return withFavorites([
    ...BUILTIN_FONTS.map((font) => ({ ...font, available: installed.has(font.family.toLowerCase()) })),
    ...families.filter((family) => !wellKnown.has(family.toLowerCase())).map(describeInstalled),
  ])
}

function describeInstalled(family: string): ListedFont {
  // A plain lookup would also find what each object inherits, for a family called "constructor"
  // for instance.
  const alias = Object.hasOwn(SYSTEM_FONT_CHINESE_ALIASES, family) && SYSTEM_FONT_CHINESE_ALIASES[family]
  const label = alias ? `${alias} (${family})` : family
  return { family, label, source: 'system', category: detectCategory(family), available: true }
}

export function getCustomFonts(): FontInfo[] {
  return withFavorites(
    loadCustomFontsConfig().map((entry) => {
      const filePath = customFontPath(entry)
      const { family, label, category } = entry
      // The entry stays listed when its file has gone, so that it can still be deleted.
      return { family, label, source: 'custom', category, available: existsSync(filePath), filePath }
    }),
  )
}

export function getGoogleFonts(): FontInfo[] {
  return withFavorites(
    GOOGLE_FONTS.map((font) => {
      const available = isDownloaded(font.family)
      return { ...font, available, downloadStatus: available ? 'downloaded' : 'available' }
    }),
  )
}

export function setFontFavorite(family: string, isFavorite: boolean): boolean {
  try {
    const favorites = loadFontFavorites()
    // -1 means that the family isn't marked yet. Adding then appends it and removing changes
    // nothing, so repeating a call does no harm.
    const index = favorites.findIndex((favorite) => sameFamily(favorite, family))
    if (isFavorite) saveFontFavorites(index < 0 ? [...favorites, family] : favorites)
    else saveFontFavorites(index < 0 ? favorites : favorites.toSpliced(index, 1))
    return true
  } catch {
    // A list that can't be saved is reported as false instead of an exception.
    return false
  }
}

/** Style-sheet texts that make imported and downloaded fonts known to a page. */
export async function getCustomFontFaces(): Promise<string[]> {
  return [...customFontFaces(), ...(await webFontStylesheets())]
}

export async function selectFontFile(owner?: BrowserWindow): Promise<string | null> {
  const { canceled, filePaths } = await dialog.showOpenDialog(owner, {
    title: '选择字体文件',
    filters: [{ name: '字体文件', extensions: ['ttf', 'otf', 'woff', 'woff2'] }],
    properties: ['openFile'],
  })
  return canceled ? null : (filePaths[0] ?? null)
}
