import type { BackgroundConfig, PartialSlideStyle } from '../../../bridge/records/style'
import { unlessEmpty, withoutMissing } from '../../program/plain-data'

export interface Adjustments {
  readonly overlay: number
  readonly blur: number
  readonly brightness: number
}

type Own = PartialSlideStyle | undefined

/** The section's style with the background of its item again; nothing when nothing else is left of it. */
export function withInheritedBackground(style: Own): Own {
  return unlessEmpty(withoutMissing({ ...style, background: undefined }))
}

export function shownBackground(style: Own, inherited: BackgroundConfig | null): BackgroundConfig | null {
  return style?.background === undefined ? inherited : style.background
}

/** How the background on show is toned. */
export function adjustmentsOf(background: BackgroundConfig | null): Adjustments {
  const { overlay = 0, blur = 0, brightness = 100 } = background ?? {}
  return { overlay, blur, brightness }
}

/**
 * Tones the background of a section. An inherited one becomes its own for that, and since a section's background
 * replaces the item's whole, the glass panel stays behind with the item.
 */
export function adjustBackground(
  style: Own,
  inherited: BackgroundConfig | null,
  changes: Partial<Adjustments>,
): PartialSlideStyle {
  if (style?.background) return { ...style, background: { ...style.background, ...changes } }
  const { type, path, color, cloudRef } = inherited ?? {}
  return {
    ...style,
    background: withoutMissing({ type, path, color, cloudRef, ...adjustmentsOf(inherited), ...changes }),
  }
}
