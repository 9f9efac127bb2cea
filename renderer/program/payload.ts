/*
 * Turns an item of the programme into the record that an output displays. `getItemToShow` picks
 * the item, with unsaved typing laid over it when allowed, and `buildPage` assembles the record:
 * it asks `describePage` for whatever depends on the kind, then adds styles, canvas size and
 * widgets. `layOut` fits a finished page to a given canvas. A null profile has no overrides,
 * teleprompter settings or canvas size to offer.
 */
import type { Looks } from '../../bridge/records/hall'
import type { ProjectionData, TeleprompterPreview } from '../../bridge/records/payload'
import type { LyricsSlide, ProjectionProfile, SermonSlide, Slide } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import type { CanvasSize } from './canvas'
import { getPlace } from './cursors'
import { getBibleMaxFrameCount } from './frame-states'
import { keepShownWords } from './keep-place'
import { fitStyle } from './margins'
import { clamp, withoutMissing } from './plain-data'
import { getSlideOverride } from './profiles'
import { getBibleFrameTitle, getBibleSlideContent } from './scripture-html'
import { EVERYONE, getSectionContent, getSectionLabel, getSectionStyle } from './sections'
import { getSermonPageContent, getSermonRevealCount } from './sermon'
import type { EditingDraft } from './state'
import {
  applySectionStyle,
  computeEffectiveSlideStyle,
  withBibleDefaultAlignment,
  withQuotedVerseAlignment,
} from './style'

interface PayloadSource extends Looks {
  readonly program: readonly Slide[]
  readonly currentIndex: number
  /**
   * Typing reaches the outputs only while this is the id of the current item.
   */
  readonly editingSlideId?: string | null
  readonly editingDraft?: EditingDraft | null
  readonly isFollowed?: boolean
}

/** An item's style on one output, without the styles of its sections. No profile: the built-in output. */
export function getSlideStyle(
  defaultStyle: SlideStyle,
  slide: Pick<Slide, 'type' | 'style' | 'id'>,
  profile: ProjectionProfile | null,
): SlideStyle {
  // The alignment for scripture goes into the base, beneath the styles of the item and the output,
  // not onto the finished result.
  const base = slide.type === 'bible' ? withBibleDefaultAlignment(defaultStyle) : defaultStyle
  return computeEffectiveSlideStyle(base, slide.style, profile, slide.id)
}

/** The current item. What is being typed into it counts before it is saved, when the outputs follow the operator. */
export function getItemToShow(source: PayloadSource): Slide | undefined {
  // An index outside the list, such as -1, gives undefined, which callers must expect.
  const slide = source.program[source.currentIndex]
  const { editingDraft } = source
  const isTyped = source.isFollowed && editingDraft && !editingDraft.isUntouched
  if (!isTyped || slide?.id !== source.editingSlideId) return slide
  const typed = { ...slide, ...editingDraft } as Slide
  // Somebody cuts out the whole song to paste it anew: the hall goes on singing.
  return typed.type === 'lyrics' && typed.sections.length === 0 ? slide : keepShownWords(typed, slide)
}

export function buildPage(
  slide: Slide,
  { defaultStyle, globalWidgets, widgetStates }: Looks,
  profile: ProjectionProfile | null,
  outputId: string,
): ProjectionData {
  // Comes first, because the fields it finds decide on the alignment below.
  const page = describePage(slide, profile, outputId)
  const itemStyle = getSlideStyle(defaultStyle, slide, profile)
  const isQuotedVerse = page.fields?.sermonProjectionType === 'verse'
  // Laid on after the item's style but before those of the sections, so a sermon page's own style
  // still comes on top.
  const pageStyle = isQuotedVerse ? withQuotedVerseAlignment(itemStyle) : itemStyle
  // The item's widgets stand before the global ones. When both lists are empty, `widgetStates` is
  // left out as well.
  const widgets = [...(slide.widgets ?? []), ...globalWidgets]
  // Outputs compare payloads as text: the order of the fields is part of the record.
  return withoutMissing<ProjectionData>({
    type: slide.type,
    title: page.title ?? slide.title,
    content: page.content,
    style: page.sectionStyles.reduce(applySectionStyle, pageStyle),
    canvasWidth: profile?.canvasWidth,
    canvasHeight: profile?.canvasHeight,
    ...page.fields,
    ...(widgets.length > 0 && { widgets, widgetStates }),
  })
}

/** A page of the built-in output, which is made for no canvas, on one of this size. */
export const layOut = (page: ProjectionData, canvas: CanvasSize): ProjectionData => ({
  ...page,
  style: page.style && fitStyle(page.style, canvas),
  canvasWidth: canvas.width,
  canvasHeight: canvas.height,
})

/**
 * What `buildPage` needs to know of an item, whatever its kind. The `fields` are spread after
 * title, content and style, so one of the same name would win.
 */
interface PageDescription {
  /** in place of the item's title */
  readonly title?: string
  readonly content: string
  /** laid over the item's style in this order */
  readonly sectionStyles: readonly Parameters<typeof applySectionStyle>[1][]
  /** the fields that only this kind has */
  readonly fields?: Partial<ProjectionData>
}

function describePage(slide: Slide, profile: ProjectionProfile | null, outputId: string): PageDescription {
  switch (slide.type) {
    case 'lyrics':
      return describeLyrics(slide, profile)
    case 'sermon':
      return describeSermon(slide, profile)
    case 'announcement':
      return { content: slide.content, sectionStyles: [] }
    case 'bible': {
      // Outputs page through scripture separately. One without a state gets no position: `fields`
      // is then undefined and spreads to nothing.
      const state = slide.framesByProfile?.[outputId]
      return {
        title: getBibleFrameTitle(slide, outputId),
        content: getBibleSlideContent(slide, outputId),
        sectionStyles: [],
        fields: state && { slideIndex: state.currentFrame, totalSlides: getBibleMaxFrameCount(slide) },
      }
    }
    case 'ppt':
    case 'pdf':
    case 'image': {
      const slideIndex = getPlace(slide)
      // A place without a page, as in an empty list, gives an empty text instead of failing.
      const imageUrl = slide.pages[slideIndex]?.imageUrl ?? ''
      const position = { slideIndex, totalSlides: slide.pages.length }
      return {
        content: imageUrl,
        sectionStyles: [],
        fields: slide.type === 'image' ? { ...position, imageUrl } : position,
      }
    }
    case 'video':
      return {
        content: slide.filePath,
        sectionStyles: [],
        fields: { videoUrl: slide.filePath, videoState: slide.playbackState, videoOverlay: slide.overlay },
      }
    // A kind added to `Slide` without a case here fails the type check; at run time such an item
    // is shown without content.
    default:
      // Written by a newer version: its title still appears.
      slide satisfies never
      return { content: '', sectionStyles: [] }
  }
}

function describeLyrics(slide: LyricsSlide, profile: ProjectionProfile | null): PageDescription {
  const slideIndex = getPlace(slide)
  const section = slide.sections[slideIndex]
  const position = { slideIndex, totalSlides: slide.sections.length }
  // With no section at this place the position is still sent, so an empty song reports a total of
  // 0.
  if (section === undefined) return { content: '', sectionStyles: [], fields: position }
  const label = getSectionLabel(section)
  return {
    content: getSectionContent(section),
    sectionStyles: [
      getSectionStyle(section),
      getSlideOverride(profile, slide.id)?.sectionOverrides?.[slideIndex],
    ],
    fields: {
      ...position,
      sectionLabel: label && label !== EVERYONE ? label : undefined,
      teleprompter: previewNextSection(slide, slideIndex, profile),
    },
  }
}

function previewNextSection(
  slide: LyricsSlide,
  current: number,
  profile: ProjectionProfile | null,
): TeleprompterPreview | undefined {
  const config = profile?.teleprompterConfig
  const next = slide.sections[current + 1]
  // The negated comparison also turns away a missing or NaN line count, which `<= 0` would let
  // through. The last section has nothing to announce.
  if (!config?.enabled || !(config.previewLines > 0) || next === undefined) return undefined
  const { previewLines, previewOpacity, separator } = config
  // With 2 preview lines, a section of three lines gives its first two; a shorter one is given
  // whole.
  const nextContent = getSectionContent(next).split('\n').slice(0, previewLines).join('\n')
  return { nextContent, previewLines, previewOpacity, separator }
}

function describeSermon(slide: SermonSlide, profile: ProjectionProfile | null): PageDescription {
  const slideIndex = getPlace(slide)
  const page = slide.projectionSlides[slideIndex]
  if (!page) return { content: '', sectionStyles: [] }
  const items = page.items ?? []
  // When no count is known, points start hidden while the items of other pages all show.
  const allShown = page.projectionType === 'points' ? 0 : items.length
  // Holds the count within the list: 5 with only 3 items gives 3.
  const revealedCount = clamp(getSermonRevealCount(slide, slideIndex) ?? allShown, 0, items.length)
  // An undefined title lets `buildPage` fall back to the item's own. A page without items gets no
  // `sermonReveal` at all, as undefined fields are dropped there.
  return {
    title: page.projectionType === 'heading' && page.title ? page.title : undefined,
    content: getSermonPageContent(page),
    sectionStyles: [page.style, getSlideOverride(profile, slide.id)?.sectionOverrides?.[slideIndex]],
    fields: {
      slideIndex,
      totalSlides: slide.projectionSlides.length,
      sermonProjectionType: page.projectionType,
      sermonVerseRef: page.verseRef,
      sermonImagePath: page.imagePath,
      sermonImageCaption: page.imageCaption,
      sermonReveal: items.length > 0 ? { enabled: true, items, revealedCount } : undefined,
    },
  }
}
