import type { ProjectionProfile, Slide } from '../../../bridge/records/program'
import type { PartialSlideStyle, SlideStyle } from '../../../bridge/records/style'
import { getSlideStyle } from '../payload'
import { rememberLast } from '../plain-data'
import { getSlideOverride } from '../profiles'
import { getSectionStyle } from '../sections'
import type { Access } from '../state'
import { getProfileEffectiveStyle } from '../style'

/** What the outputs show and how it looks. Only questions: nothing here changes the state. */
export const createProjectionQueries = ({ get }: Access) => {
  // Pages use these as selectors, which have to answer with the same object while nothing changes.
  const slideStyle = rememberLast(getSlideStyle)
  const defaultStyleOf = rememberLast(getProfileEffectiveStyle)

  const findProfile = (id: string | null): ProjectionProfile | null =>
    get().profiles.find((profile) => profile.id === id) ?? null
  const getCurrentSlide = (): Slide | undefined => get().program[get().currentIndex]

  const getActiveProfile = () => findProfile(get().activeProfileId)

  const getActiveDefaultStyle = (): SlideStyle => {
    const profile = getActiveProfile()
    return profile ? defaultStyleOf(profile, get().defaultStyle) : get().defaultStyle
  }

  return {
    getActiveProfile,

    /** The default style as the active output sees it. */
    getActiveDefaultStyle,

    /** The style of what the operator is working on, on the active output, without section styles. */
    getCurrentStyle(): SlideStyle {
      const slide = get().creationDraft ?? getCurrentSlide()
      return slide ? slideStyle(get().defaultStyle, slide, getActiveProfile()) : getActiveDefaultStyle()
    },

    /** The own style of the lyrics section or sermon page that is being designed. */
    getSectionStyleForDesign(): PartialSlideStyle | undefined {
      const index = get().designingSectionIndex
      const slide = getCurrentSlide()
      if (index === null || !slide) return undefined
      const override = getSlideOverride(getActiveProfile(), slide.id)?.sectionOverrides?.[index]
      if (override) return override
      if (slide.type === 'lyrics') return getSectionStyle(slide.sections[index] ?? '')
      return slide.type === 'sermon' ? slide.projectionSlides[index]?.style : undefined
    },
  }
}
