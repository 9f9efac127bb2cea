import type { SermonProjectionSlide } from '../../bridge/records/program'
import { followPreparation, keepShown, listPreparation } from './preparation'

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

/** A page under the id that it has when its text stands there. */
export const putAt = (page: SermonProjectionSlide, pmPos: number): SermonProjectionSlide => ({
  ...page,
  id: page.id.replace(/\d+(?=_[^_]*$)/, `${pmPos}`),
  pmPos,
})

export const saysTheSame = (page: SermonProjectionSlide, other: SermonProjectionSlide) =>
  contentOf(page) === contentOf(other)

/** Nobody corrects more pages from one save to the next. */
const MOST_REWORDED = 50

/**
 * What is known of two lists of pages: they are those of one text, before and after some edits; or the earlier ones have
 * the places that their text has now; or only the same words count.
 */
type Kinship = 'edited' | 'followed' | 'same words'

/**
 * Which of the new pages each earlier one is now. Ids tell where a page stands and what it says, so one typed letter
 * changes those of all pages after it. Pages whose words were changed are known by what is left of them, and by their place.
 */
export function findHeirs(
  earlierPages: Pages,
  newPages: Pages,
  kinship: Kinship = 'edited',
): ReadonlyMap<SermonProjectionSlide, SermonProjectionSlide> {
  const isEdited = kinship === 'edited'
  const heirs = new Map<SermonProjectionSlide, SermonProjectionSlide>()
  const taken = new Set<SermonProjectionSlide>()
  const pair = (page: SermonProjectionSlide, heir: SermonProjectionSlide) => {
    heirs.set(page, heir)
    taken.add(heir)
  }
  const pairSame = (pages: Pages) => {
    const byId = new Map(newPages.map((page) => [page.id, page]))
    for (const page of pages) {
      const same = byId.get(page.id)
      if (same && !heirs.has(page) && !taken.has(same)) pair(page, same)
    }
  }
  const isOfText = ({ projectionType }: SermonProjectionSlide) => projectionType !== 'custom'
  pairSame(isEdited ? earlierPages.filter((page) => !isOfText(page)) : earlierPages)

  // What stands before an edit is the same, and what follows it has only moved: another page of the same name may stand
  // in its old place.
  const old = earlierPages.filter((page) => isOfText(page) && !heirs.has(page))
  const made = newPages.filter((page) => !taken.has(page))
  while (isEdited && old.length > 0 && old[0].id === made[0]?.id) pair(old.shift()!, made.shift()!)
  while (old.length > 0 && made.length > 0 && saysTheSame(old[old.length - 1], made[made.length - 1])) {
    pair(old.pop()!, made.pop()!)
  }
  pairSame(old)
  const pairAlike = (keyOf: (page: SermonProjectionSlide) => string) => {
    const free = new Map<string, SermonProjectionSlide[]>()
    for (const page of made) {
      if (!taken.has(page)) free.set(keyOf(page), [...(free.get(keyOf(page)) ?? []), page])
    }
    for (const page of old) {
      const heir = heirs.has(page) ? undefined : free.get(keyOf(page))?.shift()
      if (heir) pair(page, heir)
    }
  }
  pairAlike(contentOf)
  if (kinship === 'same words') return heirs

  const leaving = isEdited ? old.filter((page) => !heirs.has(page)) : []
  const coming = made.filter((page) => !taken.has(page))
  const isOtherText = Math.min(leaving.length, coming.length) > MOST_REWORDED
  const reworded = (isOtherText ? [] : leaving).flatMap((page) =>
    coming.map((heir) => ({ page, heir, kept: measureKept(page, heir) })),
  )
  for (const { page, heir, kept } of reworded.toSorted((one, other) => other.kept - one.kept)) {
    if (kept >= 0.5 && !heirs.has(page) && !taken.has(heir)) pair(page, heir)
  }
  pairAlike(placeOf)
  return heirs
}

const wordsOf = ({ title = '', content = '', items = [] }: SermonProjectionSlide) =>
  [title, content, ...items].join('\n')

/** How much of a page's words still stands before and behind what was corrected in them, up to 1. */
function measureKept(page: SermonProjectionSlide, heir: SermonProjectionSlide): number {
  if (page.projectionType !== heir.projectionType) return 0
  const [before, now] = [wordsOf(page), wordsOf(heir)]
  const shorter = Math.min(before.length, now.length)
  let start = 0
  while (start < shorter && before[start] === now[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === now.at(-1 - end)) end++
  return (start + end) / Math.max(before.length, now.length, 1)
}

/** The page where its heir is now, with everything that was set on it. */
export function moveTo(page: SermonProjectionSlide, { id, pmPos }: SermonProjectionSlide) {
  return page.id === id ? page : { ...page, id, ...(pmPos !== undefined && { pmPos }) }
}

/**
 * The pages of before as far as they count for the new ones. Whoever writes a sermon over its preparation wants it to be
 * seen: what hid the notes doesn't hide the words in their place.
 */
export function freeSermon(
  previousPages: Pages,
  heirs: ReadonlyMap<SermonProjectionSlide, SermonProjectionSlide>,
): (page: SermonProjectionSlide) => SermonProjectionSlide {
  const preparation = new Set(listPreparation(previousPages))
  return (page) => {
    const heir = heirs.get(page)
    if (!heir || heir.hidden || !preparation.has(page) || saysTheSame(page, heir)) return page
    const { hidden: _, ...free } = page
    return free
  }
}

/** The pages of before, under the ids that they have now. Those that have gone keep theirs. */
function followPages(previousPages: Pages, newPages: Pages): Pages {
  const heirs = findHeirs(previousPages, newPages)
  const free = freeSermon(previousPages, heirs)
  return previousPages.map((page) => {
    const heir = heirs.get(page)
    return heir ? moveTo(free(page), heir) : page
  })
}

/** Pages made anew from a changed text, with what was set on those of before. */
export const carryOver = (newPages: Pages, previousPages: Pages): Pages =>
  mergeSlideUserState(
    followPreparation(newPages, previousPages),
    followPages(keepShown(previousPages), newPages),
  )
