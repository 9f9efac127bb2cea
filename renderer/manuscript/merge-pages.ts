import type { SermonProjectionSlide } from '../../bridge/records/program'

type Pages = readonly SermonProjectionSlide[]

const isPart = ({ projectionType, splitPageTotal = 0 }: SermonProjectionSlide) =>
  projectionType === 'verse' && splitPageTotal > 1

const positionOf = ({ pmPos = 0 }: SermonProjectionSlide) => pmPos

/** Pages in the order of the text. Of two at one place the first stays first. */
export const sortPages = (pages: Pages): SermonProjectionSlide[] =>
  pages.toSorted((a, b) => positionOf(a) - positionOf(b))

/** Gives pages made anew what was set on them before: hidden or not, their look, and the pages pinned by hand. */
export function mergeSlideUserState(newPages: Pages, previousPages: Pages | undefined): Pages {
  if (!previousPages?.length) return newPages
  const previous = new Map(previousPages.map((page) => [page.id, page]))
  const sharedStyles = new Map(
    previousPages.flatMap((page) =>
      isPart(page) && page.pmPos !== undefined && page.style ? [[page.pmPos, page.style] as const] : [],
    ),
  )
  const merged = newPages.map((page) => {
    const before = previous.get(page.id)
    const { hidden, style, ...content } = page
    const own = before ?? { hidden, style }
    const look = (isPart(page) && page.pmPos !== undefined && sharedStyles.get(page.pmPos)) || own.style
    return {
      ...content,
      ...(own.hidden !== undefined && { hidden: own.hidden }),
      ...(look && { style: look }),
    }
  })
  const pinned = previousPages.filter(({ projectionType }) => projectionType === 'custom')
  return pinned.length > 0 ? sortPages([...merged, ...pinned]) : merged
}

/** A page's kind and what it says, without its place. */
const contentOf = ({ id }: SermonProjectionSlide) => id.replace(/_\d+(?=_[^_]*$)/, '')
const placeOf = ({ id }: SermonProjectionSlide) => id.replace(/_[^_]*$/, '')

/**
 * Ids tell where a page stands and what it says, so one typed letter changes those of all pages after it. The pages of
 * before take the ids that their successors have now: first those that say the same, in their order, then those whose
 * words were changed in place.
 */
export function followPages(previousPages: Pages, newPages: Pages): Pages {
  const newIds = new Set(newPages.map(({ id }) => id))
  const previousIds = new Set(previousPages.map(({ id }) => id))
  const ids = new Map<SermonProjectionSlide, string>()

  for (const keyOf of [contentOf, placeOf]) {
    const free = new Map<string, SermonProjectionSlide[]>()
    for (const page of newPages) {
      if (previousIds.has(page.id)) continue
      free.set(keyOf(page), [...(free.get(keyOf(page)) ?? []), page])
    }
    for (const page of previousPages) {
      if (page.projectionType === 'custom' || newIds.has(page.id) || ids.has(page)) continue
      const successor = free.get(keyOf(page))?.shift()
      if (!successor) continue
      ids.set(page, successor.id)
      previousIds.add(successor.id)
    }
  }
  if (ids.size === 0) return previousPages
  const places = new Map(newPages.map(({ id, pmPos }) => [id, pmPos !== undefined && { pmPos }]))
  return previousPages.map((page) => {
    const id = ids.get(page)
    return id ? { ...page, id, ...places.get(id) } : page
  })
}

/** Pages made anew from a changed text, with what was set on those of before. */
export const carryOver = (newPages: Pages, previousPages: Pages): Pages =>
  mergeSlideUserState(newPages, followPages(previousPages, newPages))
