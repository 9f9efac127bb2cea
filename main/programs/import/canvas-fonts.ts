import { readdirSync } from 'node:fs'
import path from 'node:path'
import { createCanvas, GlobalFonts } from '@napi-rs/canvas'

/**
 * Where a PDF names a font without carrying it, its text is drawn with a font of this computer. The canvas
 * doesn't know the general families ("sans-serif") and would draw boxes, so real fonts stand for them:
 * a Latin one first, then the Chinese ones of Windows, macOS and Linux.
 */
const SANS = [
  'Arial',
  'Helvetica Neue',
  'Liberation Sans',
  'Microsoft YaHei',
  'PingFang SC',
  'Heiti SC',
  'Noto Sans CJK SC',
  'Noto Sans SC',
  'Source Han Sans SC',
  'WenQuanYi Micro Hei',
]
const SERIF = [
  'Times New Roman',
  'Times',
  'PDF Serif',
  'SimSun',
  'Songti SC',
  'Noto Serif CJK SC',
  'Noto Serif SC',
  'Source Han Serif SC',
]
const MONOSPACE = ['Courier New', 'PDF Fixed']

/** What the PDF library brings along for files without fonts; the names are ours. */
const BUNDLED: Readonly<Record<string, string>> = {
  LiberationSans: 'Liberation Sans',
  FoxitSerif: 'PDF Serif',
  FoxitFixed: 'PDF Fixed',
  FoxitSymbol: 'Symbol',
  FoxitDingbats: 'ZapfDingbats',
}

const list = (families: readonly string[]) => families.map((family) => `"${family}"`).join(', ')
const STAND_INS: Readonly<Record<string, string>> = {
  'sans-serif': list(SANS),
  serif: list([...SERIF, ...SANS]),
  monospace: list([...MONOSPACE, ...SANS]),
}

/** Replaces the general family at the end of a canvas font text by real ones. */
function nameRealFonts(font: string): string {
  // The canvas reads "italic normal" as upright.
  const styled = font.replace(/^italic normal /, 'italic ')
  return styled.replace(/(?:sans-serif|serif|monospace)\s*$/, (family) => STAND_INS[family.trim()])
}

/** Makes every canvas of this thread draw general families with real fonts. */
export function nameFontsOfThisComputer(bundledFonts: string): void {
  for (const file of readdirSync(bundledFonts)) {
    const family = BUNDLED[file.replace(/(?:-?(?:Regular|Bold|Italic|BoldItalic))?\.\w+$/, '')]
    if (family) GlobalFonts.registerFromPath(path.join(bundledFonts, file), family)
  }
  const context = Object.getPrototypeOf(createCanvas(1, 1).getContext('2d'))
  const { get, set } = Object.getOwnPropertyDescriptor(context, 'font') ?? {}
  if (!set) return
  Object.defineProperty(context, 'font', {
    configurable: true,
    get,
    set(font: string) {
      set.call(this, nameRealFonts(font))
    },
  })
}
