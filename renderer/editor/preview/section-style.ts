import type {
  LyricsSection,
  LyricsSlide,
  ProjectionProfile,
  SermonProjectionSlide,
  SermonSlide,
} from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { withoutMissing } from '../../program/plain-data'
import { getSlideOverride } from '../../program/profiles'
import { getSectionStyle } from '../../program/sections'
import { fontFamilyList } from '../../slides'

type Own = PartialSlideStyle | undefined

/** The layer that a section or page has for itself, without its item's style; absent when it has none. */
export function layerSectionStyles(own: Own, override: Own): Own {
  if (!own || !override) return own ?? override
  return withoutMissing({
    ...own,
    ...override,
    text: mergeFields(own.text, override.text),
    layout: mergeFields(own.layout, override.layout),
    transition: mergeFields(own.transition, override.transition),
  })
}

function mergeFields<T extends object>(base: T | undefined, fields: T | undefined): T | undefined {
  return base || fields ? ({ ...base, ...fields } as T) : undefined
}

/** What an output has of its own for a lyrics section or sermon page. */
export function getSectionOverride(profile: ProjectionProfile | null, slideId: string, index: number): Own {
  return getSlideOverride(profile, slideId)?.sectionOverrides?.[index]
}

export function getEffectiveSectionStyle(
  slide: Pick<LyricsSlide, 'id'>,
  index: number,
  section: LyricsSection,
  profile: ProjectionProfile | null,
): Own {
  return layerSectionStyles(getSectionStyle(section), getSectionOverride(profile, slide.id, index))
}

export function getEffectiveSermonProjStyle(
  slide: Pick<SermonSlide, 'id'>,
  index: number,
  page: SermonProjectionSlide,
  profile: ProjectionProfile | null,
): Own {
  return layerSectionStyles(page.style, getSectionOverride(profile, slide.id, index))
}

interface CardText {
  readonly fontSize?: number
  readonly color?: string
  readonly fontFamily?: string
}

const CARD_TEXT_SCALE = 0.22
const SMALLEST_CARD_TEXT = 9

/** A hint of the projected text on a small card: its colour and font, and its size as far as it stays legible. */
export function getCardText(text: PartialSlideStyle['text']): CardText {
  return {
    fontSize: text?.fontSize
      ? Math.max(SMALLEST_CARD_TEXT, Math.round(text.fontSize * CARD_TEXT_SCALE))
      : undefined,
    color: text?.color,
    fontFamily: text?.fontFamily && fontFamilyList(text.fontFamily),
  }
}
