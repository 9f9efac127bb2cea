import type { FontInfo } from '../../bridge/records'

export type FontCategory = 'favorites' | 'chinese' | 'english' | 'all'

const SOURCES: readonly FontInfo['source'][] = ['builtin', 'system', 'custom', 'google']

interface FontGroup {
  readonly source: FontInfo['source']
  readonly fonts: readonly FontInfo[]
}

/** Whoever works in one of these languages looks for a font with their characters first. */
export function startCategory(language: string): FontCategory {
  return /^(zh|ja|ko|vi)/.test(language) ? 'chinese' : 'all'
}

/**
 * The fonts to choose from. Well-known and web fonts are offered on every computer, since the programme may be shown
 * on another one; an imported font without its file isn't.
 */
export function groupFonts(fonts: readonly FontInfo[], category: FontCategory): readonly FontGroup[] {
  const families = new Set<string>()
  const listed = fonts.filter((font) => {
    const family = font.family.toLowerCase()
    const isOffered = font.available || font.source === 'builtin' || font.source === 'google'
    if (!isOffered || !isOfCategory(font, category) || families.has(family)) return false
    families.add(family)
    return true
  })
  return SOURCES.map((source) => ({ source, fonts: listed.filter((font) => font.source === source) })).filter(
    (group) => group.fonts.length > 0,
  )
}

function isOfCategory(font: FontInfo, category: FontCategory): boolean {
  if (category === 'favorites') return font.isFavorite
  // A font for both languages is in neither's way.
  return category === 'all' || font.category !== (category === 'chinese' ? 'english' : 'chinese')
}
