import type { Hall } from '../../bridge/records/hall'
import type { ProjectionData } from '../../bridge/records/payload'
import { type BibleSlide, DEFAULT_OUTPUT, type Slide } from '../../bridge/records/program'
import type { Widget } from '../../bridge/records/widgets'
import { getPlace, withoutPlace } from './cursors'
import { withFilm } from './film'
import { hasSameScreens, takeNewScreens } from './frame-states'
import { type Chosen, changeSlide, findChosen, findFilled, isSlideOf } from './items'
import { followPlace, followSectionLooks } from './keep-place'
import { buildPage, getItemToShow } from './payload'
import { sameJson, without, withoutMissing } from './plain-data'
import { isPlaceholder } from './records'
import { isReplaced } from './replaced'
import { getSectionContent, getSectionLabel, getSectionStyle } from './sections'
import type { ProgramState } from './state'

type Place = Pick<ProgramState, 'program' | 'currentIndex' | 'mark' | 'hall' | 'hasViewers'>

/** The hall as it sees the current item, with what is being typed there when the outputs follow that. */
export function hallAt(state: ProgramState): Hall {
  const { mark, defaultStyle, globalWidgets, widgetStates, profiles, program, currentIndex } = state
  const item = program[currentIndex]
  const slide = getItemToShow(state)
  return {
    mark,
    slide,
    defaultStyle,
    globalWidgets,
    widgetStates,
    profiles: item && slide ? followSectionLooks(profiles, item, slide) : profiles,
    order: program.map(({ id }) => id),
    phase: 'lit',
  }
}

/** Nobody goes on from the page that people may still see. */
export const isOver = (hall: Hall | null) => hall?.phase === 'begins anew' || hall?.phase === 'ended'

/** The page is taken off the screens. */
export const darken = (hall: Hall): Hall =>
  isOver(hall) ? { ...hall, slide: undefined } : { ...hall, phase: 'black' }

/** The hall with the running order as it is now, as long as the item on the wall stands there. */
export function withOrder({ hall, ...state }: ProgramState): Hall | null {
  const order = state.program.map(({ id }) => id)
  const isHere = getHallIndex({ ...state, hall }) >= 0
  return hall && isHere && !sameJson(hall.order, order) ? { ...hall, order } : hall
}

/** What an output shows of it by now, also one that was made since the last step. A film has run on meanwhile. */
export function buildHallPage(
  hall: Hall,
  outputId: string,
  now: Pick<ProgramState, 'program' | 'profiles' | 'films'>,
): ProjectionData | null {
  const { slide, profiles, ...looks } = withFilm(hall, now.films, performance.now())
  const profile = [...profiles, ...now.profiles].find(({ id }) => id === outputId)
  if (!slide || (!profile && outputId !== DEFAULT_OUTPUT)) return null
  return buildPage(withNewScreens(slide, now.program, outputId), looks, profile ?? null, outputId)
}

/** What the hall sees, where an output has got its screens of a passage since the last step. */
export function withNewScreens(shown: Slide, program: readonly Slide[], outputId: string): Slide {
  const item = program.find(({ id }) => id === shown.id)
  const isReading = isSlideOf(shown, 'bible') && isSlideOf(item, 'bible')
  return isReading ? takeNewScreens(shown, item, outputId) : shown
}

// ---- Where it stands in the running order ----

/** -1 while the hall sees something that isn't in the programme, or nothing at all. */
export const getHallIndex = ({ program, mark, hall }: Omit<Place, 'currentIndex'>): number =>
  hall?.mark === mark ? program.findIndex(({ id }) => id === hall.slide?.id) : -1

/** The same, and -1 also when that item has nothing to show any more, as after an undo: people keep their page. */
export function getFilledHallIndex(state: Omit<Place, 'currentIndex'>): number {
  const index = getHallIndex(state)
  return index >= 0 && isPlaceholder(state.program[index]) ? -1 : index
}

/** The item that people see, on a screen or on phones. */
export const getIdOnAir = ({ hall, hasViewers, mark }: Omit<Place, 'program' | 'currentIndex'>) =>
  hasViewers && hall?.mark === mark && hall.phase !== 'black' ? hall.slide?.id : undefined

/**
 * After a look at something else the running order stands where the service stands: at its start, when that begins anew.
 * With the last screen it has ended there, though phones may have come since.
 */
export const returnToHall = (state: Place): Pick<ProgramState, 'currentIndex'> => {
  const { hall, hasViewers, currentIndex, mark } = state
  if (!hasViewers || hall?.mark !== mark || hall.phase === 'ended') return { currentIndex }
  const index = hall.phase === 'begins anew' ? 0 : getHallIndex(state)
  return { currentIndex: index < 0 ? currentIndex : index }
}

/** Where the service goes on while no item is chosen. What was left out on the wall leaves its place to the next. */
export const findStart = (state: Place & Chosen): number =>
  returnToHall({ ...state, currentIndex: findChosen(state) }).currentIndex

/**
 * What the operator shows by hand: the chosen item. From the overview, where none is chosen, and from a place that isn't
 * filled yet, the page stays that people have before them; where they have none of this service, it is the next that can be
 * shown.
 */
export function hallAtChosen(state: ProgramState): Hall | undefined {
  const { program, currentIndex, mark } = state
  const before = isOver(state.hall) ? null : state.hall
  const hall = before?.mark === mark ? before : null
  const isShowable = (index: number) => index in program && !isPlaceholder(program[index])
  if (isShowable(currentIndex)) return hallAt(state)
  if (hall?.slide && hall.phase === 'lit')
    return state.isFollowed ? followChanges(hall, state) : takeFinishedEdit(hall, state)
  const place = getFilledHallIndex({ ...state, hall })
  // Nobody has seen what became of it meanwhile.
  if (place >= 0) return hallAt({ ...state, currentIndex: place })
  const chosen = Math.max(findChosen(state), 0)
  const next = isShowable(chosen) ? chosen : findFilled(program, chosen, 1)
  if (next >= 0) return hallAt({ ...state, currentIndex: next })
  // Whoever still has a page before them keeps it.
  return state.hall?.slide && state.hall.phase !== 'black' ? { ...state.hall, phase: 'lit' } : undefined
}

// ---- What of an edit reaches it ----

/** The programme with the item on the wall at the page that people still see there, while the service begins anew. */
export function withSeenPage<State extends ProgramState>(state: State): State {
  const { mark, hall } = state
  const seen = hall?.slide
  if (!seen || !isOver(hall) || hall.mark !== mark) return state
  const program = changeSlide(state.program, seen.id, (item) => followPlace(item, seen))
  return { ...state, program, widgetStates: hall.widgetStates }
}

/** The hall as it follows the operator's every change of what it sees; the same one when nothing has changed for it. */
export function followChanges(hall: Hall, state: ProgramState): Hall {
  const currentIndex = getFilledHallIndex({ ...state, hall })
  if (currentIndex < 0) return withoutDeleted(hall, state)
  const now = hallAt({ ...state, currentIndex })
  return hasSameContent(hall, now) && hasSameLooks(hall, now) ? hall : now
}

/**
 * The hall with the corrected words of what it sees, and without the overlays that were deleted. Looks that the operator
 * tries meanwhile come with the next step.
 */
export function takeFinishedEdit(hall: Hall, state: ProgramState): Hall {
  const { slide: shown } = hall
  const item = state.program[getFilledHallIndex({ ...state, hall })]
  if (!shown || !item) return withoutDeleted(hall, state)
  const now = { ...hallAt(state), slide: item }
  if (hasSameContent(hall, now)) return withoutDeleted(hall, state)
  if (isSlideOf(item, 'bible') && isSlideOf(shown, 'bible')) {
    return hasSameLooks(hall, now)
      ? now
      : withoutDeleted({ ...hall, slide: keepLooks(keepScreens(item, shown), shown) }, state)
  }
  const isInPlace = getPlace(item) === getPlace(shown) && !isReplaced(shown, item)
  // Looks that single outputs have for a section are found by its number.
  const profiles = isInPlace ? hall.profiles : state.profiles
  return withoutDeleted({ ...hall, profiles, slide: keepLooks(item, shown) }, state)
}

function hasSameContent(hall: Hall, now: Hall): boolean {
  const { slide: shown } = hall
  const { slide } = now
  if (!shown || !slide || shown === slide) return shown === slide
  const hasSameWords = sameJson(wordsOf(shown), wordsOf(slide))
  if (!isSlideOf(shown, 'bible') || !isSlideOf(slide, 'bible')) return hasSameWords
  const isPartedAlike = hasSameScreens(shown, slide, [DEFAULT_OUTPUT, ...now.profiles.map(({ id }) => id)])
  // Verses that are still to be parted into screens are shown when that has happened. They are parted anew when a font
  // has come, but also for looks that are only being tried.
  return isPartedAlike === undefined || (hasSameWords && (isPartedAlike || !hasSameLooks(hall, now)))
}

/** What stands on the pages of an item, however it looks. */
function wordsOf(slide: Slide): object {
  const content = without(withoutPlace(slide), 'widgets', 'style')
  if (isSlideOf(slide, 'lyrics')) {
    const sections = slide.sections.map((section) => [getSectionContent(section), getSectionLabel(section)])
    return { ...content, sections }
  }
  if (isSlideOf(slide, 'sermon')) {
    return { ...content, projectionSlides: slide.projectionSlides.map((page) => without(page, 'style')) }
  }
  return content
}

const looksOf = ({ defaultStyle, profiles, globalWidgets, slide }: Hall) => [
  ...[defaultStyle, profiles, globalWidgets, slide?.style, slide?.widgets],
  isSlideOf(slide, 'lyrics') && slide.sections.map(getSectionStyle),
  isSlideOf(slide, 'sermon') && slide.projectionSlides.map(({ style }) => style),
]

const hasSameLooks = (hall: Hall, now: Hall) => sameJson(looksOf(hall), looksOf(now))

/** Another size of the letters is being tried: a corrected word stays on the screen that was parted for the old one. */
function keepScreens(item: BibleSlide, shown: BibleSlide): BibleSlide {
  const listVerses = ({ passages }: BibleSlide) =>
    passages.map(({ reference, verses }) => [reference, verses.length])
  const hasSameVerses = sameJson(listVerses(item), listVerses(shown))
  return hasSameVerses && shown.framesByProfile ? { ...item, framesByProfile: shown.framesByProfile } : item
}

/** An item with its new words, on the background and in the letters that people have before them. */
function keepLooks(item: Slide, shown: Slide): Slide {
  const slide = withoutMissing({ ...item, style: shown.style, widgets: shown.widgets }) as Slide
  if (isReplaced(shown, item)) return slide
  const place = getPlace(slide)
  if (isSlideOf(slide, 'lyrics') && isSlideOf(shown, 'lyrics') && place in slide.sections) {
    const section = slide.sections[place]
    const style = getSectionStyle(shown.sections[getPlace(shown)] ?? '')
    const dressed = withoutMissing({
      content: getSectionContent(section),
      label: getSectionLabel(section),
      style,
    })
    return { ...slide, sections: slide.sections.with(place, dressed) }
  }
  if (isSlideOf(slide, 'sermon') && isSlideOf(shown, 'sermon') && place in slide.projectionSlides) {
    const { style } = shown.projectionSlides[getPlace(shown)] ?? {}
    const page = withoutMissing({ ...slide.projectionSlides[place], style })
    return { ...slide, projectionSlides: slide.projectionSlides.with(place, page) }
  }
  return slide
}

// ---- What lies over the page ----

/** An overlay that was deleted goes at once: nobody could stop its countdown any more. */
function withoutDeleted(hall: Hall, state: ProgramState): Hall {
  if (hall.mark !== state.mark) return hall
  const item = state.program[getHallIndex({ ...state, hall })]
  const isLeft = (widgets: readonly Widget[] = []) => {
    const ids = new Set(widgets.map(({ id }) => id))
    return ({ id }: Widget) => ids.has(id)
  }
  const globalWidgets = hall.globalWidgets.filter(isLeft(state.globalWidgets))
  const own = hall.slide?.widgets ?? []
  const widgets = item ? own.filter(isLeft(item.widgets)) : own
  if (globalWidgets.length === hall.globalWidgets.length && widgets.length === own.length) return hall
  return { ...hall, globalWidgets, slide: hall.slide && { ...hall.slide, widgets } }
}

/** The hall with a countdown that was made since the last step and begins now. */
export function addOverlay(hall: Hall, state: ProgramState, widgetId: string): Hall {
  const { widgetStates } = state
  const isIt = ({ id }: Widget) => id === widgetId
  const shown = [...hall.globalWidgets, ...(hall.slide?.widgets ?? [])]
  if (hall.mark !== state.mark || shown.some(isIt)) return hall
  const ofAll = state.globalWidgets.find(isIt)
  if (ofAll) return { ...hall, widgetStates, globalWidgets: [...hall.globalWidgets, ofAll] }
  const own = state.program[getHallIndex({ ...state, hall })]?.widgets?.find(isIt)
  if (!own || !hall.slide) return hall
  return { ...hall, widgetStates, slide: { ...hall.slide, widgets: [...(hall.slide.widgets ?? []), own] } }
}
