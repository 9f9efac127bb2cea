import { mendProgram } from '../../bridge/checks/read-program'
import type {
  ProgramDocument,
  ProjectionProfile,
  Slide,
  SlideOverride,
  StyleOverrides,
} from '../../bridge/records/program'
import { countPlaces, getPlace, setPlace } from './cursors'
import { dropNotes, dropNotesOf } from './drop-notes'
import { clampIndex, unlessEmpty, without, withoutMissing } from './plain-data'

/** Checks a document and brings it into the form that the programme is held in. Throws on a damaged one. */
export function readDocument(data: unknown): Required<ProgramDocument> {
  const document = tidyDocument(data)
  return { ...document, program: document.program.map(startSermon) }
}

/** The same for a service that was broken off: its sermon and its readings go on where they stood. */
export function readInterruptedDocument(data: unknown): Required<ProgramDocument> {
  const document = tidyDocument(data)
  const left = new Map((data as ProgramDocument).program.map((slide) => [slide.id, slide]))
  return { ...document, program: document.program.map((slide) => keepScreens(slide, left.get(slide.id))) }
}

function tidyDocument(data: unknown): Required<ProgramDocument> {
  const { document, warning } = mendProgram(data)
  if (warning) console.warn('[program]', warning.message)
  return dropNotes({
    ...document,
    program: document.program.map(tidyItem),
    profiles: document.profiles.map(dropNullBackgrounds),
    globalWidgets: document.globalWidgets ?? [],
  })
}

/** The items of another programme, to be taken over where they stand. Throws on a damaged one. */
export const readItems = (data: unknown): readonly Slide[] =>
  mendProgram(data).document.program.map((slide) => dropNotesOf(tidyItem(slide)))

const startSermon = (slide: Slide): Slide => (slide.type === 'sermon' ? setPlace(slide, 0) : slide)

/** The screens of a reading are measured anew; each output then goes on at the one it had. */
function keepScreens(slide: Slide, left: Slide | undefined): Slide {
  if (slide.type !== 'bible' || left?.type !== 'bible') return slide
  const states = Object.entries(left.framesByProfile ?? {}).map(
    ([output, { currentFrame }]) => [output, { frames: [], currentFrame, dirty: true }] as const,
  )
  return { ...slide, framesByProfile: Object.fromEntries(states) }
}

const tidyItem = (slide: Slide): Slide => stopFilm(placeCursor(dropMeaninglessStyle(slide)))

/** Saved while it ran, a film would begin by itself, in its middle, as soon as somebody projects it. */
function stopFilm(slide: Slide): Slide {
  if (slide.type !== 'video' || !slide.playbackState?.isPlaying) return slide
  return { ...slide, playbackState: { ...slide.playbackState, isPlaying: false } }
}

/** Files write null where an item has no background of its own, which would look like something to reset. */
function dropMeaninglessStyle(slide: Slide): Slide {
  if (slide.style?.background !== null) return slide
  return withoutMissing({ ...slide, style: unlessEmpty(without(slide.style, 'background')) })
}

/** Files may have been left at a place that their items no longer have. */
function placeCursor(stored: Slide): Slide {
  const slide =
    stored.type === 'image'
      ? { ...stored, pages: stored.pages.map((page, index) => ({ ...page, index })) }
      : stored
  return setPlace(slide, clampIndex(Math.trunc(getPlace(slide)), countPlaces(slide)))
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
