import { useEffect } from 'react'
import { fontsAPI } from '../system/fonts'
import { pageStorage } from '../system/page-storage'
import { pathToUrl } from '../system/path-to-url'

const STYLE_ID = 'custom-font-faces'

/** The stylesheets of downloaded fonts name their files by bare paths, percent-encoded where a link needs it. */
const BARE_PATH = /url\(\s*(['"]?)((?:[a-z]:)?\/(?!\/).*?)\1\s*\)(?=\s*(?:format|tech|,|;|\}))/gi

/**
 * Makes imported and downloaded fonts known to the page. Every page that draws slides does this, at its start and
 * whenever the fonts may have changed.
 */
async function installFontFaces(): Promise<void> {
  const rules = await fontsAPI.getCustomFontFaces()
  writeFontFaces(rules.join('\n'))
}

export function writeFontFaces(css: string): void {
  const text = css.replace(
    BARE_PATH,
    (_match, _quote, path: string) => `url("${pathToUrl(decodeURIComponent(path))}")`,
  )
  const sheet =
    document.getElementById(STYLE_ID) ?? document.head.appendChild(document.createElement('style'))
  sheet.id = STYLE_ID
  // Rewriting the same rules would load every font again.
  if (sheet.textContent !== text) sheet.textContent = text
}

/** The families that somebody has brought to this computer. Those of the system and of the program aren't among them. */
export function listImportedFamilies(): readonly string[] {
  const sheet = document.getElementById(STYLE_ID)
  const rules = sheet instanceof HTMLStyleElement ? [...(sheet.sheet?.cssRules ?? [])] : []
  const families = rules.flatMap((rule) => (rule instanceof CSSFontFaceRule ? rule.style.fontFamily : []))
  return [...new Set(families.map((family) => family.replace(/^(['"])(.*)\1$/, '$2')))]
}

/** Written when fonts have come or gone, since the pages hear of each other's changes through the storage. */
const FONTS_CHANGED_KEY = 'selvane-fonts-changed'

/** Tells the other pages that fonts have come or gone. */
export function announceFontChange(): void {
  pageStorage()?.setItem(FONTS_CHANGED_KEY, String(Date.now()))
}

function installOrReport(): void {
  installFontFaces().catch((error) => console.error('Font faces could not be installed:', error))
}

/** For pages that draw slides: asks again when a style names another font, or when another page changed the fonts. */
export function useFontFaces(fontFamily: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another font may have been imported just now
  useEffect(installOrReport, [fontFamily])

  useEffect(() => {
    const follow = ({ key }: StorageEvent) => {
      if (key === FONTS_CHANGED_KEY) installOrReport()
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])
}
