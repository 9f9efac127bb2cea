import type { SermonProjectionSlide } from '../../../bridge/records/program'
import { isSlideOf } from '../../program/items'
import { useProgramStore } from '../../program/store'

type Pages = readonly SermonProjectionSlide[]

/** What the sermon window knows of an item. */
interface Known {
  readonly isInProgram: boolean
  readonly hidden: ReadonlySet<string>
  /** as they were compared last */
  readonly pages?: Pages
}

const knownItems = new Map<string, Known>()

const hiddenOf = (pages: Pages) => new Set(pages.flatMap(({ id, hidden }) => (hidden ? [id] : [])))

/** The window has these pages: it got them, or sent them itself. */
export function noteWindowPages(slideId: string, pages: Pages): void {
  knownItems.set(slideId, { isInProgram: true, hidden: hiddenOf(pages) })
}

/**
 * Tells the window where this item is written what became of it here: whether it is still in the running order, and
 * which of its pages were hidden or shown. Else the preacher would go on believing what was true before.
 */
export function tellItemNews(slideId: string): void {
  const known = knownItems.get(slideId)
  const slide = useProgramStore.getState().program.find(({ id }) => id === slideId)
  const isInProgram = slide !== undefined
  const projectionSlides = isSlideOf(slide, 'sermon') ? slide.projectionSlides : []
  if (known?.isInProgram === isInProgram && (!isInProgram || known.pages === projectionSlides)) return
  // Deleted, an item still has its pages for the window, should it come back.
  const hidden = isInProgram ? hiddenOf(projectionSlides) : (known?.hidden ?? new Set<string>())
  knownItems.set(slideId, { isInProgram, hidden, pages: projectionSlides })
  if (!known) return
  const toggled = projectionSlides.map(({ id }) => id).filter((id) => known.hidden.has(id) !== hidden.has(id))
  if (known.isInProgram === isInProgram && toggled.length === 0) return
  workingCopy.tellSermonItem({ slideId, isInProgram, projectionSlides, toggled })
}
