import type {
  ProgramDocument,
  ProjectionProfile,
  Slide,
  SlideOverride,
  StyleOverrides,
} from '../../bridge/records/program'
import type { CountdownWidget } from '../../bridge/records/widgets'
import { rewindPages } from './items'
import { changeFrameStates } from './navigation'
import { clampIndex, unlessEmpty, without, withoutMissing } from './plain-data'
import { DEFAULT_VIDEO_PLAYBACK_STATE, generateId } from './records'
import { DEFAULT_STYLE } from './style'

/** The fields of the countdown items that earlier versions had. */
interface RetiredCountdown {
  readonly id: string
  readonly type: 'countdown'
  readonly title?: string
  readonly style?: Slide['style']
  readonly duration?: number
  readonly displayMode?: CountdownWidget['displayMode']
  readonly showProgressBar?: boolean
  readonly endMessage?: string
  readonly showEndMessage?: boolean
}

/**
 * Checks a document and fills in what it may lack. Throws when an item has lost its sections or pages:
 * a damaged file is refused whole, so that the programme at hand stays.
 */
export function readDocument(document: ProgramDocument): Required<ProgramDocument> {
  return {
    program: requireList(document.program, 'The programme has no list of items').map(normalizeSlide),
    defaultStyle: document.defaultStyle ?? DEFAULT_STYLE,
    profiles: (document.profiles ?? []).map(dropNullBackgrounds),
    displayAssignments: document.displayAssignments ?? {},
    globalWidgets: document.globalWidgets ?? [],
  }
}

/** Brings an item from a file into the form that the program holds, also one written by an earlier version. */
export function normalizeSlide(stored: Slide): Slide {
  const slide = stored.id ? stored : { ...stored, id: generateId() }
  if ((slide.type as string) === 'countdown') return convertCountdown(slide as unknown as RetiredCountdown)
  switch (slide.type) {
    case 'lyrics': {
      const sections = requireList(slide.sections, `"${slide.title}" has no sections`)
      return { ...slide, currentSection: readCursor(slide.currentSection, sections.length) }
    }
    case 'ppt':
    case 'pdf': {
      const pages = requireList(slide.pages, `"${slide.title}" has no pages`)
      return { ...slide, currentPage: readCursor(slide.currentPage, pages.length) }
    }
    case 'image': {
      const pages = requireList(slide.pages, `"${slide.title}" has no pages`)
      return {
        ...slide,
        pages: pages.map((page, index) => ({ ...page, index })),
        currentPage: readCursor(slide.currentPage, pages.length),
      }
    }
    case 'bible': {
      const passages = requireList(slide.passages ?? [], `"${slide.title}" has lost a passage`)
      for (const { verses } of passages) requireList(verses, `"${slide.title}" has a passage without verses`)
      return slide.passages ? slide : { ...slide, passages }
    }
    case 'video':
      return { ...slide, playbackState: slide.playbackState ?? { ...DEFAULT_VIDEO_PLAYBACK_STATE } }
    case 'sermon':
      return {
        ...slide,
        manuscript: slide.manuscript ?? '',
        projectionSlides: requireList(slide.projectionSlides ?? [], `"${slide.title}" has lost a page`),
        currentProjectionIndex: 0,
      }
    default:
      return slide
  }
}

function requireList<T>(value: readonly T[], complaint: string): readonly T[] {
  if (!Array.isArray(value) || value.includes(null)) throw new Error(`Damaged programme: ${complaint}`)
  return value
}

function readCursor(stored: unknown, count: number): number {
  return Number.isFinite(stored) ? clampIndex(Math.trunc(stored as number), count) : 0
}

/** Countdowns were items once; now they are widgets, so an empty announcement carries one. */
function convertCountdown(item: RetiredCountdown): Slide {
  const countdown: CountdownWidget = {
    id: generateId(),
    type: 'countdown',
    position: 'center',
    duration: item.duration ?? 300,
    displayMode: item.displayMode ?? 'ms',
    showProgressBar: item.showProgressBar ?? true,
    endMessage: item.endMessage ?? '',
    showEndMessage: item.showEndMessage ?? false,
    fontSize: 120,
  }
  return withoutMissing({
    id: item.id,
    type: 'announcement',
    title: item.title || '倒计时',
    content: '',
    style: item.style,
    widgets: [countdown],
  })
}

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
