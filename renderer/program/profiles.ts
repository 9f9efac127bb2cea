import type { ProjectionProfile, SlideOverride, StyleOverrides } from '../../bridge/records/program'
import type { BackgroundConfig, PartialSlideStyle, StylePart } from '../../bridge/records/style'
import { type CanvasSize, getCanvasSize } from './canvas'
import { fitStyle } from './margins'
import { unlessEmpty, without, withoutMissing } from './plain-data'
import { generateId } from './records'
import { GLASS_PROP_KEYS } from './style'

const PROFILE_COPY_SUFFIX = ' (副本)'

export function changeProfile(
  profiles: readonly ProjectionProfile[],
  id: string,
  change: (profile: ProjectionProfile) => ProjectionProfile,
): readonly ProjectionProfile[] {
  const index = profiles.findIndex((profile) => profile.id === id)
  if (index < 0) return profiles
  const changed = change(profiles[index])
  return changed === profiles[index] ? profiles : profiles.with(index, changed)
}

export function copyProfile(profile: ProjectionProfile): ProjectionProfile {
  return { ...structuredClone(profile), id: generateId(), name: profile.name + PROFILE_COPY_SUFFIX }
}

function withOverrides(profile: ProjectionProfile, styleOverrides?: StyleOverrides): ProjectionProfile {
  return withoutMissing({ ...profile, styleOverrides })
}

/** Replaces what an output lays over the programme, for everything and for single items. */
export function replaceStyleOverrides(
  profile: ProjectionProfile,
  overrides?: StyleOverrides,
): ProjectionProfile {
  const slideOverrides = unlessEmpty(overrides?.slideOverrides)
  return withOverrides(profile, unlessEmpty(withoutMissing({ ...overrides, slideOverrides })))
}

/** An output that has become smaller: what it has of its own was chosen for the size before. */
export function fitOwnStyles(profile: ProjectionProfile, sizeBefore: CanvasSize): ProjectionProfile {
  const { styleOverrides } = profile
  const size = getCanvasSize(profile)
  const isSmaller = size.width < sizeBefore.width || size.height < sizeBefore.height
  if (!styleOverrides || !isSmaller) return profile
  const shrink = <Style extends PartialSlideStyle>(style: Style) => fitStyle(style, size, sizeBefore)
  const slideOverrides = Object.entries(styleOverrides.slideOverrides ?? {})
  return replaceStyleOverrides(profile, {
    ...shrink(styleOverrides),
    slideOverrides: Object.fromEntries(slideOverrides.map(([id, override]) => [id, shrink(override)])),
  })
}

export function getSlideOverride(
  profile: ProjectionProfile | null | undefined,
  slideId: string,
): SlideOverride | undefined {
  return profile?.styleOverrides?.slideOverrides?.[slideId]
}

function changeSlideOverride(
  profile: ProjectionProfile,
  slideId: string,
  change: (override: SlideOverride | undefined) => SlideOverride | undefined,
): ProjectionProfile {
  const before = getSlideOverride(profile, slideId)
  const after = change(before)
  if (after === before) return profile
  const slideOverrides = withoutMissing({
    ...profile.styleOverrides?.slideOverrides,
    [slideId]: after,
  }) as Readonly<Record<string, SlideOverride>>
  return withOverrides(
    profile,
    withoutMissing({ ...profile.styleOverrides, slideOverrides: unlessEmpty(slideOverrides) }),
  )
}

/**
 * Replaces an output's own style for an item. The styles of the item's single sections stay, unless the
 * given record brings its own: they are edited elsewhere and would be lost with every change of the item.
 */
export function setSlideOverride(
  profile: ProjectionProfile,
  slideId: string,
  override?: SlideOverride,
): ProjectionProfile {
  return changeSlideOverride(profile, slideId, (previous) => {
    const sectionOverrides = unlessEmpty(override?.sectionOverrides ?? previous?.sectionOverrides)
    return unlessEmpty(withoutMissing({ ...override, sectionOverrides }))
  })
}

export function clearSlideOverride(profile: ProjectionProfile, slideId: string): ProjectionProfile {
  return changeSlideOverride(profile, slideId, () => undefined)
}

export function copySlideOverride(profile: ProjectionProfile, from: string, to: string): ProjectionProfile {
  const override = getSlideOverride(profile, from)
  return override ? changeSlideOverride(profile, to, () => structuredClone(override)) : profile
}

/**
 * Sets or, without a style, removes an output's own style for one section or sermon page. The item's record stays,
 * even with nothing in it: an empty one looks like none.
 */
export function setSectionOverride(
  profile: ProjectionProfile,
  slideId: string,
  index: number,
  style?: PartialSlideStyle,
): ProjectionProfile {
  return changeSlideOverride(profile, slideId, (override) => {
    if (!style && !override?.sectionOverrides?.[index]) return override
    const sectionOverrides = withoutMissing({ ...override?.sectionOverrides, [index]: style })
    return withoutMissing({ ...override, sectionOverrides: unlessEmpty(sectionOverrides) })
  })
}

/** Lets an output's own styles of single pages go where these pages are now; -1 for a page that has gone. */
export function moveSectionOverrides(
  profile: ProjectionProfile,
  slideId: string,
  findPage: (index: number) => number,
): ProjectionProfile {
  return changeSlideOverride(profile, slideId, (override) => {
    const entries = Object.entries(override?.sectionOverrides ?? {})
    if (entries.every(([index]) => findPage(Number(index)) === Number(index))) return override
    const moved = entries.map(([index, style]) => [findPage(Number(index)), style] as const)
    const sectionOverrides = Object.fromEntries(moved.filter(([index]) => index >= 0))
    return withoutMissing({ ...override, sectionOverrides: unlessEmpty(sectionOverrides) })
  })
}

/** The copy of a section looks on each output like the one that it stands behind. */
export function copySectionOverride(
  profile: ProjectionProfile,
  slideId: string,
  index: number,
): ProjectionProfile {
  const moved = moveSectionOverrides(profile, slideId, (page) => (page > index ? page + 1 : page))
  const style = getSlideOverride(profile, slideId)?.sectionOverrides?.[index]
  return style ? setSectionOverride(moved, slideId, index + 1, structuredClone(style)) : moved
}

export function resetProfileParts(profile: ProjectionProfile, parts: readonly string[]): ProjectionProfile {
  if (!profile.styleOverrides) return profile
  const { slideOverrides, ...profileWide } = profile.styleOverrides
  return replaceStyleOverrides(profile, { ...resetOverrideByPanel(profileWide, parts), slideOverrides })
}

export function resetSlideOverrideParts(
  profile: ProjectionProfile,
  slideId: string,
  parts: readonly string[],
): ProjectionProfile {
  return changeSlideOverride(profile, slideId, (override) => {
    if (!override) return override
    const { sectionOverrides, ...style } = override
    return unlessEmpty(withoutMissing({ ...resetOverrideByPanel(style, parts), sectionOverrides }))
  })
}

/** Parts a background into its glass panel and what lies behind it; an empty part is missing. */
export function splitBackgroundGlass(background: BackgroundConfig | null | undefined): {
  readonly glass?: BackgroundConfig
  readonly content?: BackgroundConfig
} {
  // A damaged file may hold a text where the record should be.
  const fields = typeof background === 'object' ? Object.entries(background ?? {}) : []
  const isGlass = ([key]: [string, unknown]) => (GLASS_PROP_KEYS as readonly string[]).includes(key)
  return {
    glass: unlessEmpty<BackgroundConfig>(Object.fromEntries(fields.filter(isGlass))),
    content: unlessEmpty<BackgroundConfig>(Object.fromEntries(fields.filter((field) => !isGlass(field)))),
  }
}

/**
 * Takes the settings of some sections of the style panel off a partial style; nothing when none are left.
 * The panel shows the alignments with the text and the glass panel with the layout, so they go with these.
 */
export function resetOverrideByPanel<T extends PartialSlideStyle>(
  override: T,
  parts: readonly (StylePart | string)[],
): T | undefined {
  return unlessEmpty(parts.reduce<T>(resetPart, override))
}

function resetPart<T extends PartialSlideStyle>(style: T, part: string): T {
  const { background, layout } = style
  const { horizontalAlign, verticalAlign, ...spacing } = layout ?? {}
  switch (part) {
    case 'background':
      return withoutMissing({ ...style, background: splitBackgroundGlass(background).glass })
    case 'text':
      return withoutMissing({ ...style, text: undefined, layout: unlessEmpty(spacing) })
    case 'layout':
      return withoutMissing({
        ...style,
        layout: unlessEmpty(withoutMissing({ horizontalAlign, verticalAlign })),
        background: background && splitBackgroundGlass(background).content,
      })
    default:
      return without(style, part as keyof T) as T
  }
}
