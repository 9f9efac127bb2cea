import { DEFAULT_OUTPUT, type Slide } from '../../bridge/records/program'
import { countPlaces, getPlace, setPlace } from './cursors'
import { isSlideOf, type RunningOrder } from './items'
import { enterSermon, stepSermon } from './sermon'

interface SubPagePosition {
  readonly current: number
  readonly total: number
}

/** The position inside an item that has pages to turn. Sermons are stepped point by point instead. */
function subPagePosition(slide: Slide, outputKeys?: readonly string[]): SubPagePosition | undefined {
  const total = countPlaces(slide, outputKeys)
  if (slide.type === 'sermon' || total < 1 || (slide.type === 'bible' && total < 2)) return undefined
  return { current: getPlace(slide, outputKeys), total }
}

type ShowPage = (slideId: string, index: number) => void

/** The store's actions that turn to a page. */
interface PageActions {
  readonly setCurrentSection: ShowPage
  readonly setCurrentPPTPage: ShowPage
  readonly setCurrentPDFPage: ShowPage
  readonly setCurrentImagePage: ShowPage
  readonly setBibleFrame: (slideId: string, outputKey: string, index: number) => void
}

interface SubPageNav extends SubPagePosition {
  setCurrent(index: number): void
}

/** Where an item stands and how to turn to another of its pages; nothing for an item without pages to turn. */
export function getSubPageNav(
  slide: Slide,
  activeProfileId: string | null,
  store: PageActions,
): SubPageNav | undefined {
  const outputKey = activeProfileId ?? DEFAULT_OUTPUT
  const position = subPagePosition(slide, [outputKey])
  if (!position) return undefined
  const turn: Partial<Record<Slide['type'], ShowPage>> = {
    lyrics: store.setCurrentSection,
    ppt: store.setCurrentPPTPage,
    pdf: store.setCurrentPDFPage,
    image: store.setCurrentImagePage,
    bible: (id, index) => store.setBibleFrame(id, outputKey, index),
  }
  return { ...position, setCurrent: (index) => turn[slide.type]?.(slide.id, index) }
}

/** Moves inside one item; nothing when it is at its end in that direction, for whoever watches these outputs. */
export function stepInside(
  slide: Slide,
  direction: 1 | -1,
  outputKeys?: readonly string[],
): Slide | undefined {
  if (slide.type === 'sermon') return stepSermon(slide, direction)
  const position = subPagePosition(slide, outputKeys)
  if (!position) return undefined
  // A song shortened by an edit may have its cursor past the end: stepping back finds its last section.
  const target = direction === 1 ? position.current + 1 : Math.min(position.current, position.total) - 1
  if (target < 0 || target >= position.total) return undefined
  return setPlace(slide, target, outputKeys)
}

/**
 * Makes an item the current one. It shows the page it was left at, but a page of points starts anew, and a sermon isn't
 * entered at a page that is hidden from the screens.
 */
export function selectSlide({ program, currentIndex }: RunningOrder, index: number): RunningOrder {
  const slide = program[index]
  const entered = isSlideOf(slide, 'sermon') ? enterSermon(slide, index !== currentIndex) : slide
  return { program: entered === slide ? program : program.with(index, entered), currentIndex: index }
}

/** One step through the programme: inside the current item, else to its neighbour; nothing at either end. */
export function stepProgram(
  order: RunningOrder,
  direction: 1 | -1,
  outputKeys?: readonly string[],
): RunningOrder | undefined {
  const { program, currentIndex } = order
  const slide = program[currentIndex]
  if (!slide) return undefined
  const moved = stepInside(slide, direction, outputKeys)
  if (moved) return { program: program.with(currentIndex, moved), currentIndex }
  const neighbour = currentIndex + direction
  return neighbour in program ? selectSlide(order, neighbour) : undefined
}
