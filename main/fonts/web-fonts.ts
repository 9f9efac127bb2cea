import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { replaceSafely } from '../files/replace-safely'
import { GOOGLE_FONTS } from './font-tables'
import { getCustomFontsDir, isPlainFileName } from './stored-lists'

/** The service answers each browser with the formats that it reads. */
const BROWSER = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36'
const STYLESHEET_TIMEOUT_MS = 30_000
const FONT_LINK = /url\((https:\/\/[^)]*)\)/g

export const webFontsFolder = () => join(getCustomFontsDir(), 'google')
const stylesheetPath = (family: string) => join(webFontsFolder(), `${family.replace(/\s+/g, '_')}.css`)

/** The stylesheet is written last, so a font that has one is complete. */
export const isDownloaded = (family: string) => existsSync(stylesheetPath(family))

/** Fetches a web font with all its files for use without a network; false when any of them can't be had. */
export async function downloadGoogleFont(family: string): Promise<boolean> {
  const address = GOOGLE_FONTS.find((font) => font.family === family)?.googleUrl
  if (!address) return false
  try {
    await mkdir(webFontsFolder(), { recursive: true })
    const answer = await fetch(address, {
      headers: { 'User-Agent': BROWSER },
      signal: AbortSignal.timeout(STYLESHEET_TIMEOUT_MS),
    })
    if (!answer.ok) return false
    const stylesheet = await answer.text()
    const files = new Map<string, string>()
    for (const [, link] of stylesheet.matchAll(FONT_LINK)) {
      const name = link.slice(link.lastIndexOf('/') + 1)
      if (!isPlainFileName(name)) continue
      const path = join(webFontsFolder(), name)
      if (!(await fetchFile(link, path))) return false
      files.set(link, path)
    }
    const localised = stylesheet.replace(FONT_LINK, (rule, link: string) => {
      const path = files.get(link)
      return path ? `url(${toStylesheetPath(path)})` : rule
    })
    await replaceSafely(stylesheetPath(family), (file) => file.writeFile(localised))
    return true
  } catch (error) {
    console.error('Failed to download Google Font:', error)
    return false
  }
}

/** Files that came with another family, or before an interruption, are not fetched again. */
async function fetchFile(address: string, path: string): Promise<boolean> {
  if (existsSync(path)) return true
  const answer = await fetch(address)
  if (!answer.ok) return false
  const bytes = new Uint8Array(await answer.arrayBuffer())
  await replaceSafely(path, (file) => writeFile(file, bytes))
  return true
}

/** Blanks, brackets and quotes would end the link early. */
const toStylesheetPath = (path: string) =>
  path
    .replaceAll('\\', '/')
    .replace(/[%\s()'"]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)

/** Empty for a font that hasn't been downloaded. Programmes of others may name anything as a font. */
export async function webFontStylesheet(family: string): Promise<string> {
  return isPlainFileName(family) ? readFile(stylesheetPath(family), 'utf8').catch(() => '') : ''
}

/** The stylesheets of all downloaded fonts. */
export async function webFontStylesheets(): Promise<string[]> {
  const names = await readdir(webFontsFolder()).catch(() => [])
  const sheets = names
    .filter((name) => name.endsWith('.css'))
    .map((name) => readFile(join(webFontsFolder(), name), 'utf8').catch(() => ''))
  return (await Promise.all(sheets)).filter((sheet) => sheet !== '')
}
