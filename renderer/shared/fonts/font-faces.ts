import { useEffect } from 'react'
import { fontsAPI } from '../api/fonts'
import { pathToUrl } from '../path-to-url'

const STYLE_ID = 'custom-font-faces'

/** The stylesheets of downloaded fonts name their files by bare paths. */
const BARE_PATH = /url\(\s*(['"]?)((?:[a-z]:)?\/(?!\/).*?)\1\s*\)(?=\s*(?:format|tech|,|;|\}))/gi

/**
 * Makes imported and downloaded fonts known to the page. Every page that draws slides does this, at its start and
 * whenever the fonts may have changed.
 */
export async function installFontFaces(): Promise<void> {
  const rules = await fontsAPI.getCustomFontFaces()
  writeFontFaces(rules.join('\n'))
}

export function writeFontFaces(css: string): void {
  const text = css.replace(BARE_PATH, (_match, _quote, path: string) => `url("${pathToUrl(path)}")`)
  const sheet =
    document.getElementById(STYLE_ID) ?? document.head.appendChild(document.createElement('style'))
  sheet.id = STYLE_ID
  // Rewriting the same rules would load every font again.
  if (sheet.textContent !== text) sheet.textContent = text
}

/** For pages without a font list of their own: asks again when a style names another font. */
export function useFontFaces(fontFamily: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another font may have been imported just now
  useEffect(() => {
    installFontFaces().catch((error) => console.error('Font faces could not be installed:', error))
  }, [fontFamily])
}
