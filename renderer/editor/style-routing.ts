import type { ProjectionProfile, Slide } from '../../bridge/records/program'
import type { PartialSlideStyle, SlideStyle, StylePart } from '../../bridge/records/style'
import { getLinkedSermonVerseSplitIndexes } from '../shared/program/sermon'
import { useProgramStore } from '../shared/program/store'
import {
  computeEffectiveSlideStyle,
  computeStyleDelta,
  mergeStyleOverride,
  withBibleDefaultAlignment,
} from '../shared/program/style'
import { isProjecting, projectSoon } from './projection/use-projector'

/**
 * Where an edit of the style panel goes. The panel always shows and reports a whole style; a level stores
 * only what differs from the level below, so that later changes below still come through.
 */
export type EditingContext =
  | { readonly type: 'profile-slide'; readonly profileName: string; readonly slideName: string }
  | { readonly type: 'profile'; readonly profileName: string }
  | { readonly type: 'slide'; readonly slideName: string }
  | { readonly type: 'default' }

const store = () => useProgramStore.getState()
const currentSlide = (): Slide | undefined => store().program[store().currentIndex]

export function editingContext(profile: ProjectionProfile | null, slide: Slide | undefined): EditingContext {
  if (profile && slide) return { type: 'profile-slide', profileName: profile.name, slideName: slide.title }
  if (profile) return { type: 'profile', profileName: profile.name }
  return slide ? { type: 'slide', slideName: slide.title } : { type: 'default' }
}

const baseStyleFor = (type: Slide['type']) =>
  type === 'bible' ? withBibleDefaultAlignment(store().defaultStyle) : store().defaultStyle

/** Takes a whole edited style to the level that the operator is working on. */
export function routeStyle(style: SlideStyle): void {
  const { creationDraft, defaultStyle, ...programme } = store()
  const profile = programme.getActiveProfile()
  const slide = currentSlide()

  if (creationDraft) {
    const delta = computeStyleDelta(style, baseStyleFor(creationDraft.type))
    programme.setCreationDraft({ ...creationDraft, style: delta })
  } else if (profile && slide) {
    const itemStyle = computeEffectiveSlideStyle(baseStyleFor(slide.type), slide.style, null, slide.id)
    const base = mergeStyleOverride(itemStyle, profile.styleOverrides)
    programme.setProfileSlideOverride(profile.id, slide.id, computeStyleDelta(style, base))
  } else if (profile) {
    programme.updateProfileStyleOverrides(profile.id, {
      ...computeStyleDelta(style, defaultStyle),
      slideOverrides: profile.styleOverrides?.slideOverrides,
    })
  } else if (slide) {
    programme.updateSlideStyle(slide.id, computeStyleDelta(style, baseStyleFor(slide.type)))
  } else {
    programme.setDefaultStyle(style)
  }
}

/**
 * The style the panel shows: that of the level an edit will reach. A new item belongs to no output yet, so
 * while one is made the active profile doesn't count, neither here nor in `routeStyle`.
 */
export function shownStyle(): SlideStyle {
  const { creationDraft, getCurrentStyle, getActiveDefaultStyle } = store()
  if (creationDraft) {
    return computeEffectiveSlideStyle(baseStyleFor(creationDraft.type), creationDraft.style, null, '')
  }
  return currentSlide() ? getCurrentStyle() : getActiveDefaultStyle()
}

/** Takes the style of the lyrics section or sermon page being designed; nothing clears it. */
export function routeSectionStyle(style: PartialSlideStyle | undefined): void {
  const { designingSectionIndex: index, ...programme } = store()
  const slide = currentSlide()
  if (!slide || index === null) return
  const profile = programme.getActiveProfile()

  if (profile) {
    const pages = slide.type === 'sermon' ? getLinkedSermonVerseSplitIndexes(slide, index) : [index]
    for (const page of pages) programme.setProfileSectionOverride(profile.id, slide.id, page, style)
  } else if (slide.type === 'lyrics') {
    programme.updateSectionStyle(slide.id, index, style)
  } else if (slide.type === 'sermon') {
    programme.updateSermonProjectionStyleGroup(slide.id, index, style)
  }
  if (isProjecting()) projectSoon()
}

/** Gives single panels of the level being edited back to the level below. */
export function resetStyleParts(parts: readonly StylePart[]): void {
  const programme = store()
  const profile = programme.getActiveProfile()
  const slide = currentSlide()
  if (profile && slide) programme.resetProfileSlideStyleParts(profile.id, slide.id, parts)
  else if (profile) programme.resetProfileStyleParts(profile.id, parts)
  else if (slide) programme.resetSlideStyleParts(slide.id, parts)
}
