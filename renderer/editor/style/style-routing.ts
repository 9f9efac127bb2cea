import type { Slide } from '../../../bridge/records/program'
import type { PartialSlideStyle, SlideStyle, StylePart } from '../../../bridge/records/style'
import { getCanvasSize } from '../../program/canvas'
import { fitStyle } from '../../program/margins'
import { getSlideStyle } from '../../program/payload'
import { rememberLast, unlessEmpty, withoutMissing } from '../../program/plain-data'
import { resetOverrideByPanel } from '../../program/profiles'
import { getLinkedSermonVerseSplitIndexes } from '../../program/sermon'
import { useProgramStore } from '../../program/store'
import {
  computeEffectiveSlideStyle,
  computeStyleDelta,
  getProfileEffectiveStyle,
  withBibleDefaultAlignment,
  withQuotedVerseAlignment,
} from '../../program/style'

/**
 * Where an edit of the style panel goes. The panel always shows and reports a whole style; a level stores
 * only what differs from the level below, so that later changes below still come through.
 */
export interface EditingContext {
  readonly type: 'profile-slide' | 'profile' | 'slide' | 'default'
  readonly profileName?: string
  readonly slideName?: string
}

const store = () => useProgramStore.getState()
const currentSlide = (): Slide | undefined => store().program[store().currentIndex]

/**
 * What the operator styles. A new item belongs to no output yet, so while one is made it is shown and changed
 * without the active profile.
 */
function editedLevel() {
  const { creationDraft: draft, getActiveProfile } = store()
  return draft ? { draft } : { profile: getActiveProfile() ?? undefined, slide: currentSlide() }
}

export function editingContext(): EditingContext {
  const { draft, profile, slide } = editedLevel()
  if (draft) return { type: 'slide', slideName: draft.title }
  if (profile && slide) return { type: 'profile-slide', profileName: profile.name, slideName: slide.title }
  if (profile) return { type: 'profile', profileName: profile.name }
  return slide ? { type: 'slide', slideName: slide.title } : { type: 'default' }
}

/** Which levels hold something that can be reset. */
export function storedStyles() {
  const { draft, profile, slide } = editedLevel()
  const { background, text, layout, transition } = profile?.styleOverrides ?? {}
  const own = (draft ?? slide)?.style
  return {
    hasProfileOverride: background !== undefined || Boolean(text || layout || transition),
    hasProfileSlideOverride: Boolean(
      profile && slide && store().hasProfileSlideOverride(profile.id, slide.id),
    ),
    // An item can't take the background away: null is nothing of its own.
    hasSlideStyle: unlessEmpty({ ...own, background: own?.background ?? undefined }) !== undefined,
  }
}

// The page takes it as a snapshot, which has to stay the same object while nothing changes.
const draftStyle = rememberLast(getSlideStyle)
const quotedVerseStyle = rememberLast(withQuotedVerseAlignment)

/** The style the panel shows: that of the level an edit will reach. */
export function shownStyle(): SlideStyle {
  const { creationDraft, defaultStyle, getCurrentStyle, getActiveDefaultStyle } = store()
  if (creationDraft) return draftStyle(defaultStyle, creationDraft, null)
  if (isDesigningVerse()) return quotedVerseStyle(getCurrentStyle())
  return currentSlide() ? getCurrentStyle() : getActiveDefaultStyle()
}

function isDesigningVerse(): boolean {
  const slide = currentSlide()
  const index = store().designingSectionIndex
  return slide?.type === 'sermon' && slide.projectionSlides[index ?? -1]?.projectionType === 'verse'
}

const baseStyleFor = (type: Slide['type']) =>
  type === 'bible' ? withBibleDefaultAlignment(store().defaultStyle) : store().defaultStyle

/** Takes a whole edited style to the level that the operator is working on. */
export function routeStyle(style: SlideStyle): void {
  const { defaultStyle, ...programme } = store()
  const { draft, profile, slide } = editedLevel()

  if (draft) {
    changeDraftStyle(draft, computeStyleDelta(style, baseStyleFor(draft.type)))
  } else if (profile && slide) {
    const itemStyle = computeEffectiveSlideStyle(baseStyleFor(slide.type), slide.style, null, slide.id)
    const base = getProfileEffectiveStyle(profile, itemStyle)
    programme.setProfileSlideOverride(profile.id, slide.id, computeStyleDelta(style, base))
  } else if (profile) {
    programme.updateProfileStyleOverrides(profile.id, {
      ...computeStyleDelta(style, fitStyle(defaultStyle, getCanvasSize(profile))),
      slideOverrides: profile.styleOverrides?.slideOverrides,
    })
  } else if (slide) {
    programme.updateSlideStyle(slide.id, computeStyleDelta(style, baseStyleFor(slide.type)))
  } else {
    programme.setDefaultStyle(style)
  }
}

function changeDraftStyle(draft: Slide, style: PartialSlideStyle | undefined): void {
  store().setCreationDraft(withoutMissing({ ...draft, style: unlessEmpty(style) }))
}

/** Takes the style of the lyrics section or sermon page being designed; nothing clears it. */
export function routeSectionStyle(style: PartialSlideStyle | undefined): void {
  const { designingSectionIndex: index, ...programme } = store()
  const slide = currentSlide()
  if (!slide || index === null) return
  const profile = programme.getActiveProfile()

  if (profile) {
    for (const page of pagesStyledWith(slide, index)) {
      programme.setProfileSectionOverride(profile.id, slide.id, page, style)
    }
  } else if (slide.type === 'lyrics') {
    programme.updateSectionStyle(slide.id, index, style)
  } else if (slide.type === 'sermon') {
    programme.updateSermonProjectionStyleGroup(slide.id, index, style)
  }
}

/** None when the design was begun on another, longer item. */
function pagesStyledWith(slide: Slide, index: number): readonly number[] {
  if (slide.type === 'sermon') return getLinkedSermonVerseSplitIndexes(slide, index)
  return slide.type === 'lyrics' && !(index in slide.sections) ? [] : [index]
}

/** Gives single panels of the level being edited back to the level below. */
export function resetStyleParts(parts: readonly StylePart[]): void {
  const programme = store()
  const { draft, profile, slide } = editedLevel()
  if (draft) changeDraftStyle(draft, draft.style && resetOverrideByPanel(draft.style, parts))
  else if (profile && slide) programme.resetProfileSlideStyleParts(profile.id, slide.id, parts)
  else if (profile) programme.resetProfileStyleParts(profile.id, parts)
  else if (slide) programme.resetSlideStyleParts(slide.id, parts)
}

// What takes a whole level away, in the context of that name.

export function clearProfileOverride(): void {
  const { profile } = editedLevel()
  if (profile) store().clearProfileStyleOverrides(profile.id)
}

/** The styles of the item's sections go with it, as far as they belong to this output. */
export function clearProfileSlideOverride(): void {
  const { profile, slide } = editedLevel()
  if (profile && slide) store().clearProfileSlideOverride(profile.id, slide.id)
}

export function clearSlideStyle(): void {
  const { draft, slide } = editedLevel()
  if (draft) changeDraftStyle(draft, undefined)
  else if (slide) store().updateSlideStyle(slide.id)
}
