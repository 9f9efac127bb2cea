/*
 * Describes fonts from four kinds of source in one shape, and what importing one gives back.
 */
import type { Refused } from '../say'

export interface FontInfo {
  readonly family: string
  readonly label: string
  readonly source: 'builtin' | 'system' | 'custom' | 'google'
  readonly category: 'chinese' | 'english'
  readonly available: boolean
  readonly isFavorite: boolean
  /** imported fonts */
  readonly filePath?: string
  /** web fonts */
  readonly googleUrl?: string
  readonly downloadStatus?: 'downloaded' | 'available'
}

/**
 * Check `success` first: `font` can be read only where it is true.
 */
export type FontImportResult =
  { readonly success: true; readonly font: FontInfo } | ({ readonly success: false } & Refused)
