import { PICTURE } from '../../../bridge/checks/refuse-oversize'
import type { Hall } from '../../../bridge/records/hall'
import {
  type BibleFrame,
  type BibleSlide,
  DEFAULT_OUTPUT,
  type ImagePage,
  type LyricsSection,
  type LyricsSlide,
  type ProjectionProfile,
  type SermonProjectionSlide,
  type SermonSlide,
  type Slide,
} from '../../../bridge/records/program'
import type {
  PreviewItem,
  PreviewState,
  SermonOutlineEntry,
  SermonProjectionItem,
} from '../../../bridge/records/sync'
import { writeReadingText } from '../../manuscript/reading-text'
import { getPlace } from '../../program/cursors'
import { getBibleMaxFrameCount } from '../../program/frame-states'
import { hallAt, withNewScreens } from '../../program/hall'
import { getSlideStyle } from '../../program/payload'
import { rememberLast, withoutMissing } from '../../program/plain-data'
import {
  escapeHtml,
  getBibleFrameTitle,
  getBibleSlideContent,
  getShownVerses,
  unescapeHtml,
} from '../../program/scripture-html'
import { getSectionContent, getSectionStyle } from '../../program/sections'
import { describeVerses, stepSermon } from '../../program/sermon'
import { splitMarkdown } from '../../program/sermon-text/manuscript'
import { readSermon } from '../../program/sermon-text/preparation'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { verseLabel } from '../../program/verse-numbers'
import { hasWindows } from '../outputs/on-air'
import { getFrameLabel } from '../preview/bible-frame-label'

const EXCERPT_LENGTH = 80

/**
 * What phones have before them in their preview: while a screen is open what the hall sees, also when it has gone dark,
 * whatever the operator looks at, types or prepares. Else the chosen item, with what is being typed there.
 */
export function getHallOfPhones(): Hall {
  const state = useProgramStore.getState()
  const { hall, mark } = state
  const hasBegun = hall && (hall.slide || hall.mark !== mark)
  return hasBegun && hasWindows() ? hall : hallAt({ ...state, isFollowed: true })
}

/** The outputs that phones may follow. While another programme is prepared, they stay those of the one on show. */
export const getOfferedOutputs = ({ hall, mark, profiles }: ProgramState): readonly ProjectionProfile[] =>
  hall?.slide && hall.phase !== 'black' && hall.mark !== mark ? hall.profiles : profiles

/** Whose screens of a reading a phone counts. One that follows no output sees what the room does, or the operator. */
export function getOutputOfPhone(profileId: string | null | undefined): string {
  const { seenOutputs, activeProfileId } = useProgramStore.getState()
  return profileId ?? (hasWindows() ? seenOutputs[0] : activeProfileId) ?? DEFAULT_OUTPUT
}

/** That item for one output; null without one. No profile: the built-in output. */
export function buildPreviewStateForProfile(profileId: string | null): PreviewState | null {
  const { slide, defaultStyle, profiles } = getHallOfPhones()
  if (!slide) return null
  const now = useProgramStore.getState()
  const profile = [...profiles, ...now.profiles].find(({ id }) => id === profileId) ?? null
  const outputId = getOutputOfPhone(profileId)
  return withoutMissing<PreviewState>({
    slideId: slide.id,
    slideType: slide.type,
    slideTitle: slide.title,
    content: null,
    style: getSlideStyle(defaultStyle, slide, profile),
    currentIndex: 0,
    totalSlides: 1,
    items: null,
    ...describeItem(withNewScreens(slide, now.program, outputId), outputId),
  })
}

function describeItem(slide: Slide, outputId: string): Partial<PreviewState> {
  switch (slide.type) {
    case 'announcement':
      return { content: slide.content }
    case 'lyrics':
      return describeLyrics(slide)
    case 'ppt':
    case 'pdf':
    case 'image': {
      const currentIndex = slide.currentPage ?? 0
      return {
        content: slide.pages[currentIndex]?.imageUrl ?? '',
        currentIndex,
        totalSlides: slide.pages.length,
        items: listPages(slide.pages),
      }
    }
    case 'video':
      return { content: slide.filePath, items: [{ index: 0, content: slide.thumbnailUrl ?? '' }] }
    case 'bible':
      return describeBible(slide, outputId)
    case 'sermon':
      return describeSermon(slide)
    default:
      // Written by a newer version: its title is all we know.
      slide satisfies never
      return {}
  }
}

// Lists are made anew only when their item has changed: not for each output, and not when a page is turned.

const listPages = rememberLast((pages: readonly Pick<ImagePage, 'thumbnailUrl' | 'imageUrl'>[]) =>
  pages.map(
    ({ thumbnailUrl, imageUrl }, index): PreviewItem => ({ index, content: thumbnailUrl || imageUrl }),
  ),
)

const listSections = rememberLast((sections: readonly LyricsSection[]) =>
  sections.map((section, index) =>
    withoutMissing<PreviewItem>({
      index,
      content: getSectionContent(section),
      style: getSectionStyle(section),
    }),
  ),
)

const listSermonPages = rememberLast((pages: readonly SermonProjectionSlide[]) => ({
  items: pages.map(
    ({ content, title, items, projectionType }, index): PreviewItem => ({
      index,
      content: cut(content || title || items?.join(', ') || ''),
      label: projectionType,
    }),
  ),
  sermonOutline: pages.flatMap(describeHeading),
  sermonProjectionItems: pages.map(describePage),
}))

/** Phones show the sermon as it was typed. What stands above it is the program's own, or the preacher's. */
const writeSermonText = rememberLast((manuscript: string) =>
  // A photo in its midst would be millions of signs that nobody can read.
  writeReadingText(readSermon(splitMarkdown(manuscript.replace(PICTURE, '…')).body)),
)

function describeLyrics(song: LyricsSlide): Partial<PreviewState> {
  const { sections } = song
  const currentIndex = getPlace(song)
  const current = sections[currentIndex]
  return {
    content: current === undefined ? '' : getSectionContent(current),
    currentIndex,
    totalSlides: sections.length,
    items: listSections(sections),
  }
}

function describeBible(slide: BibleSlide, outputId: string): Partial<PreviewState> {
  const verses = slide.passages.flatMap((passage) => passage.verses)
  const content = verses
    .map((verse) => `<sup>${escapeHtml(verseLabel(verse))}</sup> ${verse.Scripture}`)
    .join(' ')
  const state = slide.framesByProfile?.[outputId]
  if (!state?.frames.length) return { content }
  return {
    content,
    currentIndex: state.currentFrame ?? 0,
    totalSlides: getBibleMaxFrameCount(slide),
    items: state.frames.map((frame, index) => ({
      index,
      content: getExcerpt(slide, frame),
      label: getFrameLabel(slide, frame) ?? '',
    })),
    currentFrameContent: getBibleSlideContent(slide, outputId),
    currentFrameTitle: getBibleFrameTitle(slide, outputId),
  }
}

function getExcerpt({ passages }: BibleSlide, frame: BibleFrame): string {
  const passage = passages[frame.passageIndex]
  if (!passage) return ''
  return getShownVerses(passage)
    .slice(frame.startVerseIndex, frame.endVerseIndex + 1)
    .map(({ words }) => readText(words))
    .join(' ')
    .slice(0, EXCERPT_LENGTH)
}

function describeSermon(slide: SermonSlide): Partial<PreviewState> {
  const { projectionSlides: pages, currentProjectionIndex = 0, manuscript } = slide
  const current = pages[currentProjectionIndex]
  return {
    content: current?.content || current?.title || '',
    currentIndex: currentProjectionIndex,
    totalSlides: pages.length,
    sermonManuscript: writeSermonText(manuscript),
    sermonSteps: { back: stepSermon(slide, -1) !== undefined, on: stepSermon(slide, 1) !== undefined },
    ...listSermonPages(pages),
  }
}

function describeHeading(page: SermonProjectionSlide, projectionIndex: number): SermonOutlineEntry[] {
  const { projectionType, title, sourceLineStart, hidden } = page
  if (projectionType !== 'title' && projectionType !== 'heading') return []
  const isFirst = projectionType === 'title' || sourceLineStart === 0
  const text = readText(title)
  return [
    withoutMissing<SermonOutlineEntry>({
      level: isFirst ? 1 : 2,
      text,
      projectionIndex,
      hidden: hidden || undefined,
    }),
  ]
}

function describePage(page: SermonProjectionSlide, index: number): SermonProjectionItem {
  const { projectionType, title, content, items, verseRef, hidden } = page
  return withoutMissing<SermonProjectionItem>({
    index,
    projectionType,
    title: title ? readText(title) : undefined,
    content: content ? readText(content) : undefined,
    items: items?.length ? items.map(readText) : undefined,
    verseRef: verseRef && describeVerses(verseRef),
    hidden: hidden || undefined,
  })
}

/** Phones show these as plain text. */
const readText = (html = '') => unescapeHtml(cut(html).replace(/<[^<>]*>/g, ''))

/** In a list of pages phones have room for two lines of each text. With thousands of pages, whole ones hold the editor up. */
const LONGEST_IN_LIST = 1000
const cut = (html: string) =>
  html.length > LONGEST_IN_LIST ? html.slice(0, LONGEST_IN_LIST).replace(/<[^<>]*$/, '') : html
