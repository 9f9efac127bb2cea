import { createReadStream, existsSync, rmSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { toFileUrl } from '../../bridge/file-url'
import type { FontImportResult } from '../../bridge/records'
import { asAnswer, describe, say } from '../../bridge/say'
import { checkIsFont } from '../files/check-file'
import { explainFileError } from '../files/file-errors'
import { replaceSafely } from '../files/replace-safely'
import { detectCategory } from './font-tables'
import {
  type CustomFontEntry,
  getCustomFontsDir,
  loadCustomFontsConfig,
  saveCustomFontsConfig,
} from './stored-lists'

const IMPORTED_FORMATS = ['.ttf', '.otf', '.woff', '.woff2']

export const customFontPath = ({ fileName }: CustomFontEntry) => join(getCustomFontsDir(), fileName)

/** Copies a font file into the program's own folder; its family is named after the file. */
export async function importCustomFont(filePath: string): Promise<FontImportResult> {
  const fileName = basename(filePath)
  const { name, ext } = parse(fileName)
  if (!IMPORTED_FORMATS.includes(ext.toLowerCase())) {
    return { success: false, ...asAnswer(say('font-unsupported')) }
  }
  const copy = join(getCustomFontsDir(), fileName)
  // A file that isn't in the list was left behind when the program ended in the middle of an import.
  const isThisFile = (entry: CustomFontEntry) => entry.fileName.toLowerCase() === fileName.toLowerCase()
  if (existsSync(copy) && loadCustomFontsConfig().some(isThisFile))
    return { success: false, ...asAnswer(say('font-known')) }
  try {
    await checkIsFont(filePath)
    await mkdir(getCustomFontsDir(), { recursive: true })
    await replaceSafely(copy, (file) => writeFile(file, createReadStream(filePath)))
  } catch (error) {
    return { success: false, ...asAnswer(describe(explainFileError(error), 'import-failed')) }
  }

  const family = name.replace(/[-_]/g, ' ')
  const category = detectCategory(family)
  const entry = { family, label: family, fileName, category, addedAt: Date.now() }
  try {
    saveCustomFontsConfig([...loadCustomFontsConfig().filter((other) => !isThisFile(other)), entry])
  } catch (error) {
    // Left behind, the copy would refuse every later import of the same file.
    rmSync(copy, { force: true })
    return { success: false, ...asAnswer(describe(explainFileError(error), 'import-failed')) }
  }
  const font = { family, label: family, source: 'custom', category, available: true, filePath: copy } as const
  return { success: true, font: { ...font, isFavorite: false } }
}

/** Removes an imported font with its file; false when there is none of that name. */
export function deleteCustomFont(family: string): boolean {
  try {
    const entries = loadCustomFontsConfig()
    const deleted = entries.filter((entry) => entry.family === family)
    if (deleted.length === 0) return false
    for (const entry of deleted) rmSync(customFontPath(entry), { force: true })
    saveCustomFontsConfig(entries.filter((entry) => !deleted.includes(entry)))
    return true
  } catch {
    return false
  }
}

/** Style-sheet rules through which a page can draw the imported fonts, from wherever it gets their files. */
export function customFontFaces(
  entries = loadCustomFontsConfig(),
  toUrl = (entry: CustomFontEntry) => toFileUrl(customFontPath(entry)),
): string[] {
  return entries
    .filter((entry) => existsSync(customFontPath(entry)))
    .map((entry) => {
      // A font that was deleted may have come back in another version, and pages keep what they have read.
      const address = `${toUrl(entry).replaceAll("'", '%27')}?v=${entry.addedAt}`
      return `@font-face { font-family: '${escapeText(entry.family)}'; src: url('${address}'); }`
    })
}

/** Both family and path come from file names, in which a quote or a bracket would break the whole style sheet. */
const escapeText = (text: string) =>
  text.replace(/[\\'\p{Cc}]/gu, (sign) => `\\${sign.codePointAt(0)?.toString(16)} `)
