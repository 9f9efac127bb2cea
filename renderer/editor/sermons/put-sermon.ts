import type { SermonSavePayload, WorkingCopy } from '../../../bridge/records'
import type {
  ProjectionProfile,
  SermonProjectionSlide,
  SermonSlide,
  Slide,
} from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { carryOver, findHeirs, followPoints } from '../../manuscript/merge-pages'
import { withoutPlace } from '../../program/cursors'
import { isSlideOf } from '../../program/items'
import { amend, sameJson, without, withoutMissing } from '../../program/plain-data'
import { getSlideOverride, moveSectionOverrides, setSectionOverride } from '../../program/profiles'
import { findFirstPage } from '../../program/sermon'
import { parseFrontMatter } from '../../program/sermon-text/manuscript'
import { isOtherSermon } from '../../program/sermon-text/other-sermon'
import { isPrivate, markEarlierNotes } from '../../program/sermon-text/preparation'
import type { HistoryUpdate } from '../../program/undo'

type Pages = readonly SermonProjectionSlide[]

/** A sermon as its window has it. */
export type SermonWords = Omit<SermonSavePayload, 'mark' | 'slideId' | 'draftId'>

/** What the window was last in agreement with the item about: what it changed itself shows against this. */
export interface SharedSermon {
  readonly title: string
  readonly pages: Pages
  /** the text for which the pages got their looks */
  readonly manuscript?: string
  /** those looks, each part the same object until somebody changes it */
  readonly looks?: readonly unknown[]
  /** pages with a look of their own whose text has gone, for the moment when it comes back */
  readonly gone: readonly GonePage[]
  readonly lost?: LostPage
}

interface Gone {
  readonly page: SermonProjectionSlide
  /** the sermon that it belongs to */
  readonly manuscript: string
}

/** The page that was on air when its text went. */
interface LostPage extends Gone {
  /** how many of its points people saw */
  readonly revealed: number | undefined
  /** the page that has been shown since */
  readonly shownId: string | undefined
}

interface GonePage extends Gone {
  /** of single outputs, by their ids */
  readonly looks: ReadonlyMap<string, PartialSlideStyle>
}

interface Rewritten {
  readonly slide: SermonSlide
  /** where a page of before is now; -1 for one that has gone */
  findPage(index: number): number
  /** pages that have come back, by their new places */
  readonly returned: ReadonlyMap<number, GonePage>
}

type Text = Pick<SermonWords, 'manuscript'>

/** Whether another sermon takes the place of the item's, at once or bit by bit since its pages got their looks. */
const isAnother = (slide: SermonSlide, { manuscript }: Text, shared: SharedSermon | undefined) =>
  isOtherSermon(slide.manuscript, manuscript) || isOtherSermon(shared?.manuscript ?? '', manuscript)

/** Which of the pages that come in each of the item's is now. Those of another sermon have nothing from it. */
export const findHeirsIn = (words: SermonWords, slide: SermonSlide, shared?: SharedSermon) =>
  isAnother(slide, words, shared)
    ? new Map<SermonProjectionSlide, SermonProjectionSlide>()
    : findHeirs(slide.projectionSlides, words.projectionSlides)

/** What has gone comes back with its own sermon alone. */
const belongsTo =
  ({ manuscript }: SermonWords) =>
  (gone: Gone) =>
    !isOtherSermon(gone.manuscript, manuscript)

/** Puts the words into the item, with everything that was decided about its pages in the editor. */
function rewrite(
  slide: SermonSlide,
  words: SermonWords,
  shared: SharedSermon | undefined,
  isWatched: boolean,
): Rewritten {
  const pages = words.projectionSlides
  if (pages === slide.projectionSlides && words.manuscript === slide.manuscript) {
    return { slide, findPage: (index) => index, returned: new Map() }
  }
  const isOther = isAnother(slide, words, shared)
  const heirs = findHeirsIn(words, slide, shared)
  const places = new Map(pages.map((page, index) => [page, index]))
  const findPage = (index: number) => places.get(heirs.get(slide.projectionSlides[index])!) ?? -1

  const own = invert(heirs)
  const known = shared ? invert(findHeirs(shared.pages, pages)) : own
  const gone = new Map(shared?.gone.filter(belongsTo(words)).map((entry) => [entry.page, entry]))
  const free = pages.filter((page) => !own.has(page))
  const back = new Map(
    [...findHeirs([...gone.keys()], free, 'same words')].map(([page, heir]) => [heir, page]),
  )

  const projectionSlides = pages.map((page) => {
    const before = own.get(page)
    // Looks are given to pages here alone, and pages can be hidden in both windows.
    if (before) {
      const wasToggledThere = Boolean(page.hidden) !== Boolean(known.get(page)?.hidden)
      const hidden = wasToggledThere ? page.hidden : before.hidden
      return withoutMissing({ ...page, style: before.style, hidden })
    }
    const old = back.get(page)
    // Its window may still know the looks of the last sermon.
    if (!old) return isOther && page.style ? without(page, 'style') : page
    // Hidden again only where it stood before, and nobody has shown it since: a new heading may begin like one that was
    // hidden.
    const hidden = page.hidden ?? ((old.id === page.id && old.hidden) || undefined)
    return withoutMissing({ ...page, style: old.style ?? page.style, hidden })
  })

  const awaited = findAwaited(slide, shared).filter(belongsTo(words))
  const onAirAgain = findHeirs(pagesOf(awaited), free, 'same words').values().next().value
  const isNamedThere = words.manuscriptMeta?.title
    ? words.title !== shared?.title
    : hasNameOfLast(slide, words, shared)
  const revealed = Object.entries(slide._revealedCountByProjection ?? {}).flatMap(([index, count]) => {
    const place = findPage(Number(index))
    const points = slide.projectionSlides[Number(index)]?.items
    return place < 0 ? [] : [[place, followPoints(count, points, pages[place].items)]]
  })
  if (onAirAgain?.items) {
    const [{ page, revealed: count = 0 }] = awaited
    revealed.push([places.get(onAirAgain)!, followPoints(count, page.items, onAirAgain.items)])
  }
  return {
    slide: amend(slide, {
      ...words,
      title: isNamedThere || !slide.title ? words.title : slide.title,
      manuscriptMeta: words.manuscriptMeta ?? undefined,
      projectionSlides,
      placeholder: words.placeholder,
      currentProjectionIndex: onAirAgain
        ? places.get(onAirAgain)
        : // Its title page may come last.
          isWatched || isTurned(slide)
          ? findPlaceOnAir(slide, findPage, projectionSlides)
          : findFirstPage(pages),
      _revealedCountByProjection: slide._revealedCountByProjection && Object.fromEntries(revealed),
    }),
    findPage,
    returned: new Map([...back].map(([page, old]) => [places.get(page)!, gone.get(old)!])),
  }
}

/** Without a title a sermon keeps the name that its item has, but for that of a sermon which has gone from there. */
export function hasNameOfLast(slide: SermonSlide, words: Text, shared?: SharedSermon): boolean {
  const titles = [slide.manuscript, shared?.manuscript ?? ''].map((text) => parseFrontMatter(text).meta.title)
  const hasGone = () => isAnother(slide, words, shared) || !isOtherSermon(slide.manuscript, '')
  return titles.includes(slide.title) && hasGone()
}

const isTurned = ({ projectionSlides, currentProjectionIndex: current = 0 }: SermonSlide) =>
  current !== 0 && current !== findFirstPage(projectionSlides)

const range = (length: number) => Array.from({ length }, (_, index) => index)

/** The page on air stays. When its text has gone, the next key shows what comes after it, and nobody sees what is hidden. */
function findPlaceOnAir(
  { currentProjectionIndex: current = 0 }: SermonSlide,
  findPage: Rewritten['findPage'],
  pages: Pages,
) {
  const place = findPage(current)
  if (place >= 0) return place
  const before = range(current).map((step) => findPage(current - 1 - step))
  return before.find((earlier) => earlier >= 0 && !pages[earlier].hidden) ?? findFirstPage(pages)
}

/** The page to go back to when its text returns. Whoever has turned a page since wants to stay there. */
function findAwaited(
  { projectionSlides, currentProjectionIndex = 0 }: SermonSlide,
  shared: SharedSermon | undefined,
): readonly LostPage[] {
  const isAwaited = shared?.lost?.shownId === projectionSlides[currentProjectionIndex]?.id
  return shared?.lost && isAwaited ? [shared.lost] : []
}

const pagesOf = (gone: readonly Gone[]) => gone.map(({ page }) => page)

const invert = (heirs: ReadonlyMap<SermonProjectionSlide, SermonProjectionSlide>) =>
  new Map([...heirs].map(([page, heir]) => [heir, page]))

function dressPages(profile: ProjectionProfile, { slide, findPage, returned }: Rewritten): ProjectionProfile {
  let dressed = moveSectionOverrides(profile, slide.id, findPage)
  for (const [place, { looks }] of returned) {
    const look = looks.get(profile.id)
    if (look) dressed = setSectionOverride(dressed, slide.id, place, look)
  }
  return dressed
}

/**
 * Answers how the sermon gets into any state of the programme, also into one without its item, which then stands there as
 * it does in the next state that has it. `home`: the running order where it stood last. `isWatched`: people see its page,
 * which stays; else a sermon that nobody has turned begins with its first one.
 */
export function putSermon(
  id: string,
  words: SermonWords,
  shared: SharedSermon | undefined,
  home: readonly Slide[],
  isWatched = false,
): HistoryUpdate {
  // Most states hold the very same item: it is rewritten once, and stays the same in all of them.
  const rewritten = new Map<Slide, Rewritten>()
  let newest: SermonSlide | undefined
  const rewriteOnce = (slide: SermonSlide) => {
    const known = rewritten.get(slide)
    if (known) return known
    const result = rewrite(slide, words, shared, isWatched)
    newest ??= result.slide
    const once = holdsTheSame(result.slide, newest) ? { ...result, slide: newest } : result
    rewritten.set(slide, once)
    return once
  }
  const added: SermonSlide = {
    ...words,
    type: 'sermon',
    id,
    manuscriptMeta: words.manuscriptMeta ?? undefined,
    currentProjectionIndex: findFirstPage(words.projectionSlides),
  }
  const findItem = (program: readonly Slide[]) =>
    program.find((slide): slide is SermonSlide => slide.id === id && slide.type === 'sermon')
  const put: HistoryUpdate = ({ program, defaultStyle, profiles }, nearer) => {
    const slide = findItem(program)
    if (!slide) {
      const next = nearer?.program ?? home
      const complete = program.toSpliced(findGap(id, program, next), 0, findItem(next) ?? added)
      return put({ program: complete, defaultStyle, profiles })
    }
    const result = rewriteOnce(slide)
    const dressed = profiles.map((profile) => dressPages(profile, result))
    return {
      // What is the same stays the same, for those who look for changes.
      program: result.slide === slide ? program : program.with(program.indexOf(slide), result.slide),
      defaultStyle,
      profiles: dressed.every((profile, place) => profile === profiles[place]) ? profiles : dressed,
    }
  }
  return put
}

function holdsTheSame(slide: SermonSlide, other: SermonSlide): boolean {
  const [one, two] = [slide, other].map((state) =>
    // No path and an empty one mean the same.
    Object.entries(withoutPlace(state))
      .filter(([, value]) => value !== '')
      .sort(),
  )
  return sameJson(one, two)
}

/** Behind the items that it stands behind at home; at the end when it is new. */
function findGap(id: string, program: readonly Slide[], home: readonly Slide[]): number {
  const place = home.findIndex((slide) => slide.id === id)
  if (place < 0) return program.length
  const before = new Set(home.slice(0, place).map((slide) => slide.id))
  return program.findLastIndex((slide) => before.has(slide.id)) + 1
}

export const listLooks = ({ id, projectionSlides }: SermonSlide, profiles: readonly ProjectionProfile[]) => [
  projectionSlides,
  ...profiles.map((profile) => getSlideOverride(profile, id)),
]

/** What the next save of this sermon is held against. */
export function shareSermon(
  words: SermonWords,
  shared: SharedSermon | undefined,
  before: Slide | undefined,
  profiles: readonly ProjectionProfile[],
): SharedSermon {
  const pages = words.projectionSlides
  const slide = isSlideOf(before, 'sermon') ? before : undefined
  const earlier = slide?.projectionSlides ?? []
  const manuscript = shared?.manuscript ?? slide?.manuscript ?? ''
  const heirs = slide ? findHeirsIn(words, slide, shared) : new Map()
  const taken = new Set(heirs.values())
  const free = pages.filter((page) => !taken.has(page))
  const returning = shared?.gone.filter(belongsTo(words)) ?? []
  const back = findHeirs(pagesOf(returning), free, 'same words')
  const leaving = earlier.flatMap((page, index) => {
    const looks = new Map(
      profiles.flatMap((profile) => {
        const look = getSlideOverride(profile, before!.id)?.sectionOverrides?.[index]
        return look ? [[profile.id, look] as const] : []
      }),
    )
    return !heirs.has(page) && (page.style || page.hidden || looks.size > 0)
      ? [{ page, manuscript, looks }]
      : []
  })
  const stillGone = shared?.gone.filter(({ page }) => !back.has(page)) ?? []
  return {
    title: words.title,
    pages,
    manuscript: slide && isAnother(slide, words, shared) ? words.manuscript : manuscript,
    gone: [...leaving, ...stillGone],
    lost: slide && findLost(slide, shared, words, heirs),
  }
}

function findLost(
  slide: SermonSlide,
  shared: SharedSermon | undefined,
  words: SermonWords,
  heirs: ReadonlyMap<SermonProjectionSlide, SermonProjectionSlide>,
): SharedSermon['lost'] {
  const { projectionSlides, currentProjectionIndex: current = 0, manuscript } = slide
  const pages = words.projectionSlides
  const revealed = slide._revealedCountByProjection?.[current]
  const [lost = { page: projectionSlides[current], manuscript, revealed }] = findAwaited(slide, shared)
  if (!lost.page || heirs.has(lost.page)) return undefined
  if (belongsTo(words)(lost) && findHeirs([lost.page], pages, 'same words').size > 0) return undefined
  const findPage = (index: number) => pages.indexOf(heirs.get(projectionSlides[index])!)
  return { ...lost, shownId: pages[findPlaceOnAir(slide, findPage, pages)]?.id }
}

/** A sermon as the programme takes it in: with all its pages, and without the notes that nobody has shown. */
export async function completeSermon(
  sermon: SermonSavePayload,
  program: readonly Slide[],
): Promise<SermonSavePayload> {
  const slide = program.find(({ id }) => id === sermon.slideId)
  const isSame = isSlideOf(slide, 'sermon') && !isOtherSermon(slide.manuscript, sermon.manuscript)
  const before = isSame ? slide : undefined
  const pages = sermon.projectionSlides.length > 0 ? sermon.projectionSlides : await makePages(sermon, before)
  return { ...sermon, projectionSlides: withoutNotes(pages, before) }
}

/** A note at which the sermon stands is hidden from the keys alone, like any page: the wall doesn't change by that. */
function withoutNotes(pages: Pages, before: SermonSlide | undefined): Pages {
  const { projectionSlides = [], currentProjectionIndex = 0 } = before ?? {}
  const current = projectionSlides[currentProjectionIndex]
  const kept = current?.isNote && findHeirs(projectionSlides, pages).get(current)
  return pages.filter((page) => page === kept || !isPrivate(page))
}

/** A window that was lost in the midst of writing leaves its text, but no pages. */
async function makePages(sermon: SermonSavePayload, before: SermonSlide | undefined): Promise<Pages> {
  const { parseManuscript } = await import('../../manuscript/parse-manuscript')
  const { bringPictures } = await import('../items/manuscript-file')
  const { resolveProjectionVerses } = await import('../../manuscript/verse-pages')
  const read = parseManuscript(sermon.manuscript).projectionSlides
  const withPictures = await bringPictures(read, sermon.manuscriptFilePath)
  const made = await resolveProjectionVerses(withPictures, new Map(), before?.projectionSlides)
  return before ? goOnWithPages(made, before.projectionSlides, sermon.manuscript) : made
}

/** The text alone makes no tables and no pinned pages. They stay while it has their words, behind what they followed. */
function goOnWithPages(made: Pages, before: Pages, manuscript: string): Pages {
  const text = wordsOf(manuscript)
  const isUnmade = ({ projectionType }: SermonProjectionSlide) =>
    projectionType === 'table' || projectionType === 'custom'
  const makeable = before.filter((page) => !isUnmade(page))
  const heirs = findHeirs(makeable, made)
  const pages = [...carryOver(made, makeable)]
  let place = 0
  for (const page of before) {
    const heir = heirs.get(page)
    const words = isUnmade(page) && wordsOf(page.content ?? '')
    if (heir) place = pages.findIndex(({ id }) => id === heir.id) + 1
    else if (words && text.includes(words)) pages.splice(place++, 0, page)
  }
  return pages
}

/** Without markup of any kind. */
const wordsOf = (text: string) => text.replace(/<[^<>]*>|&#?\w+;|[^\p{L}\p{N}]/gu, '')

/** The document with the last words of its sermon window, which the program left beside it when it ended. */
export async function withLateSermons({
  mark,
  document,
  sermons = [],
}: WorkingCopy): Promise<typeof document> {
  let complete = document
  for (const sermon of sermons.filter((late) => late.mark === mark)) {
    const {
      mark: _,
      slideId,
      draftId,
      ...words
    } = await completeSermon(markEarlierNotes(sermon), complete.program)
    const put = putSermon(slideId ?? draftId, words, undefined, complete.program)
    complete = { ...complete, ...put(complete) }
  }
  return complete
}
