import { readProgram } from '../../bridge/checks/read-program'
import type {
  ProgramDocument,
  ProjectionProfile,
  Slide,
  SlideOverride,
  StyleOverrides,
} from '../../bridge/records/program'
import { rewindPages } from './items'
import { changeFrameStates } from './navigation'
import { clampIndex, unlessEmpty, without, withoutMissing } from './plain-data'

/** Checks a document and brings it into the form that the programme is held in. Throws on a damaged one. */
export function readDocument(data: unknown): Required<ProgramDocument> {
  const { document, warning } = readProgram(data)
  if (warning) console.warn('[program]', warning)
  return {
    ...document,
    program: document.program.map(startSermon).map(placeCursor),
    profiles: document.profiles.map(dropNullBackgrounds),
    globalWidgets: document.globalWidgets ?? [],
  }
}

/** The items of another programme, to be taken over where they stand. Throws on a damaged one. */
export const readItems = (data: unknown): readonly Slide[] =>
  readProgram(data).document.program.map(placeCursor)

const startSermon = (slide: Slide): Slide =>
  slide.type === 'sermon' ? { ...slide, currentProjectionIndex: 0 } : slide

/** Files may have been left at a place that their items no longer have. */
function placeCursor(slide: Slide): Slide {
  switch (slide.type) {
    case 'lyrics':
      return { ...slide, currentSection: readCursor(slide.currentSection, slide.sections.length) }
    case 'ppt':
    case 'pdf':
      return { ...slide, currentPage: readCursor(slide.currentPage, slide.pages.length) }
    case 'image':
      return {
        ...slide,
        pages: slide.pages.map((page, index) => ({ ...page, index })),
        currentPage: readCursor(slide.currentPage, slide.pages.length),
      }
    case 'sermon': {
      const { currentProjectionIndex, projectionSlides } = slide
      return { ...slide, currentProjectionIndex: readCursor(currentProjectionIndex, projectionSlides.length) }
    }
    default:
      return slide
  }
}

const readCursor = (stored: number, count: number) => clampIndex(Math.trunc(stored), count)

/** Earlier versions wrote null for backgrounds that nobody had set, so null can't be taken as "none" here. */
function dropNullBackgrounds(profile: ProjectionProfile): ProjectionProfile {
  if (!profile.styleOverrides) return withoutMissing(profile)
  const overrides: StyleOverrides = dropNullBackground(profile.styleOverrides)
  const slideOverrides = Object.entries(overrides.slideOverrides ?? {})
    .map(([slideId, override]) => [slideId, unlessEmpty(dropNullBackground(override))] as const)
    .filter((entry): entry is readonly [string, SlideOverride] => entry[1] !== undefined)
  return withoutMissing({
    ...profile,
    styleOverrides: unlessEmpty(
      withoutMissing({ ...overrides, slideOverrides: unlessEmpty(Object.fromEntries(slideOverrides)) }),
    ),
  })
}

function dropNullBackground<T extends StyleOverrides | SlideOverride>(override: T): T {
  return override.background === null ? (without(override, 'background') as T) : override
}

/** Puts an item back to its beginning. Playing videos and the points revealed so far stay as they are. */
export function rewindSlide(slide: Slide): Slide {
  if (slide.type === 'bible') {
    return changeFrameStates(slide, (state) =>
      state.currentFrame === 0 ? state : { ...state, currentFrame: 0 },
    )
  }
  if (slide.type === 'sermon') {
    return slide.currentProjectionIndex === 0 ? slide : { ...slide, currentProjectionIndex: 0 }
  }
  return rewindPages(slide)
}
