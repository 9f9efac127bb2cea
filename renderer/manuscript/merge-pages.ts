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
    const { hidden, isNote, style, ...content } = page
    const own = previous.get(page.id) ?? { hidden, isNote, style }
    const look = (isPart(page) && page.pmPos !== undefined && sharedStyles.get(page.pmPos)) || own.style
    return {
      ...content,
      ...(own.hidden !== undefined && { hidden: own.hidden }),
      ...(own.isNote && { isNote: true }),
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
  if (!isEdited) return heirs
  // One that was written anew stands alone between the same two as before, wherever that is after other edits.
  const stretches = findNew(newPages.filter(isOfText), (page) => (taken.has(page) ? page : undefined))
  for (const [last, [page, ...others]] of findNew(earlierPages.filter(isOfText), (page) => heirs.get(page))) {
    const [heir, ...further] = stretches.get(last) ?? []
    const isAlone = others.length + further.length === 0
    if (isAlone && heir?.projectionType === page.projectionType) pair(page, heir)
  }
  return heirs
}

/** The pages that nobody knows, by the last one before them that is known. */
function findNew(pages: Pages, findHeir: (page: SermonProjectionSlide) => SermonProjectionSlide | undefined) {
  const found = new Map<SermonProjectionSlide | undefined, SermonProjectionSlide[]>()
  let last: SermonProjectionSlide | undefined
  for (const page of pages) {
    const heir = findHeir(page)
    if (heir) last = heir
    else if (!found.get(last)?.push(page)) found.set(last, [page])
  }
  return found
}

/**
 * The same for pages of a programme, which has none of the private notes. A preacher often notes the very headings of the
 * sermon: its pages are meant first, and no note is shown in the place of one.
 */
export function findHeirsOfProgram(
  earlierPages: Pages,
  newPages: Pages,
): ReadonlyMap<SermonProjectionSlide, SermonProjectionSlide> {
  const isNote = (page: SermonProjectionSlide) => page.isNote === true
  const sermon = findHeirs(
    earlierPages.filter((page) => !isNote(page)),
    newPages.filter((page) => !isNote(page)),
  )
  const rest = earlierPages.filter((page) => !sermon.has(page))
  return new Map([...sermon, ...findHeirs(rest, newPages.filter(isNote))])
}

const wordsOf = ({ title = '', content = '', items = [] }: SermonProjectionSlide) =>
  [title, content, ...items].join('\n')

/** How much of a page's words still stands before and behind what was corrected in them, up to 1. */
function measureKept(page: SermonProjectionSlide, heir: SermonProjectionSlide): number {
  if (page.projectionType !== heir.projectionType) return 0
  const [before, now] = [wordsOf(page), wordsOf(heir)]
  const { start, end } = findKept(before, now)
  return (start + end) / Math.max(before.length, now.length, 1)
}

/** How much is the same at the beginning, and how much of the rest at the end. */
function findKept(before: ArrayLike<string>, now: ArrayLike<string>) {
  const shorter = Math.min(before.length, now.length)
  let start = 0
  while (start < shorter && before[start] === now[start]) start++
  let end = 0
  while (end < shorter - start && before[before.length - 1 - end] === now[now.length - 1 - end]) end++
  return { start, end }
}

/**
 * How many points of a page are shown once it was rewritten. Those that people see stay; one typed between them joins
 * them, and none comes before its time.
 */
export function followPoints(
  count: number,
  before: readonly string[] = [],
  now: readonly string[] = [],
): number {
  const { start, end } = findKept(before, now)
  if (count <= start) return count
  const unchanged = before.length - end
  if (count > unchanged) return count + now.length - before.length
  // The last one on show was corrected, or has gone.
  const last = before[count - 1]
  const rewritten = now.slice(start, now.length - end)
  const heir = rewritten.findLastIndex((point) => {
    const kept = findKept(last, point)
    return kept.start + kept.end >= Math.max(last.length, point.length) / 2
  })
  if (heir >= 0) return start + heir + 1
  return rewritten.length >= unchanged - start ? count : start + Math.min(count - start - 1, rewritten.length)
}

/** The page where its heir is now, with everything that was set on it. */
export function moveTo(page: SermonProjectionSlide, { id, pmPos }: SermonProjectionSlide) {
  return page.id === id ? page : { ...page, id, ...(pmPos !== undefined && { pmPos }) }
}

/** The same, also for pages of earlier versions, whose ids were made of other words. */
export function hasSameWords(page: SermonProjectionSlide, other: SermonProjectionSlide): boolean {
  const words = wordsOf(page).trim()
  return (
    saysTheSame(page, other) ||
    (page.projectionType === other.projectionType && words !== '' && words === wordsOf(other).trim())
  )
}

/** What is known of a page and its heir. */
interface Descent {
  /** its text stands where it stood, whatever was changed around it */
  readonly hasStayed: boolean
  /** the text before had notes, too: its border hasn't been gone for long */
  readonly hadNotes?: boolean
}

/**
 * A page of before with what was decided about it, as far as that counts for its heir. Taken into the notes or out of
 * them, a page is what the others there are. Where only the border has moved, all go on as they were: nobody is shown a
 * note, and nothing leaves the wall. Whoever writes the sermon over its notes wants it to be seen.
 */
export function decideAnew(
  page: SermonProjectionSlide,
  heir: SermonProjectionSlide,
  { hasStayed, hadNotes = true }: Descent,
): SermonProjectionSlide {
  const isSame = hasSameWords(page, heir)
  if (heir.isNote) {
    const isDecided = hasStayed || (page.hidden !== undefined && isSame)
    if (!isDecided) return { ...page, hidden: heir.hidden, isNote: true }
    return page.hidden === undefined ? { ...page, hidden: false } : page
  }
  if (!page.isNote || (hasStayed && (isSame || !hadNotes))) return page
  const { hidden: _, isNote: __, ...free } = page
  return free
}

/**
 * Earlier versions showed the notes like the rest. Beside notes that are all on the wall since then, new ones are shown,
 * too. `known`: the pages of before that are notes now.
 */
export function followShownNotes(newPages: Pages, known: Pages): Pages {
  const areShown = known.length > 0 && known.every(({ isNote, hidden }) => !isNote && !hidden)
  if (!areShown) return newPages
  return newPages.map(({ isNote, ...page }) => (isNote ? { ...page, hidden: false } : page))
}

/** Pages made anew from a changed text, with what was set on those of before. */
export function carryOver(newPages: Pages, previousPages: Pages): Pages {
  const heirs = findHeirsOfProgram(previousPages, newPages)
  const known: SermonProjectionSlide[] = []
  const followed = previousPages.map((page) => {
    const heir = heirs.get(page)
    if (!heir) return page
    const decided = decideAnew(page, heir, { hasStayed: hasSameWords(page, heir) })
    if (heir.isNote) known.push(decided)
    return moveTo(decided, heir)
  })
  return mergeSlideUserState(followShownNotes(newPages, known), followed)
}
