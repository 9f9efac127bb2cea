import type { SermonItemNews, SermonWindowData } from '../../bridge/records'
import { findHeirsOfProgram, mergeSlideUserState } from '../manuscript/merge-pages'
import { parseManuscript } from '../manuscript/parse-manuscript'
import { normaliseManuscript, splitMarkdown } from '../program/sermon-text/manuscript'
import { keepDraft } from './drafts'
import { leftSermons } from './left-sermons'
import { forgetPages, settle } from './page-making'
import { isUnwritten } from './preaching/sermon-templates'
import type { SermonItem } from './save-queue'
import { leaveSermon } from './saving'
import { renewDate } from './sermon-date'
import { decideFor, describeSermon, isChanged, NO_STATS, useSermon } from './sermon-document'
import { isPinned } from './sermon-pages'
import { change } from './writing'

const { getState: get, setState: set } = useSermon

const isItemOf = (item: SermonItem | null, { mark, slideId }: SermonWindowData) =>
  slideId !== null && item?.mark === mark && item.slideId === slideId

/** Takes over what the editor hands to this window. What was typed into the sermon before it is saved first. */
export function loadSermon(data: SermonWindowData): void {
  const state = get()
  if (isItemOf(state.item, data)) {
    // What was typed here is newer than what the editor sends.
    if (isChanged(state)) return
    if (data.manuscript === describeSermon(state).manuscript) {
      const made = state.projectionSlides.filter((page) => !isPinned(page))
      set({ projectionSlides: mergeSlideUserState(made, data.projectionSlides) })
      return
    }
  }
  leaveSermon()
  forgetPages()
  // The editor may have sent this before it got the last save.
  if (!goOnWithLeft(data)) begin(data)
  keepDraft()
}

/** What the operator does to the item counts here, too, also for a text that is cut now and pasted later. */
export function followItem({ slideId, isInProgram, projectionSlides, toggled }: SermonItemNews): void {
  const state = get()
  if (state.item?.slideId !== slideId) return
  const heirs = findHeirsOfProgram(projectionSlides, state.projectionSlides)
  const news = new Map(
    projectionSlides.flatMap((page) => {
      const heir = toggled.includes(page.id) && heirs.get(page)
      return heir ? [[heir, page.hidden] as const] : []
    }),
  )
  set({
    isInProgram,
    ...(news.size > 0 && { decidedFor: decideFor(state) }),
    projectionSlides: state.projectionSlides.map((page) =>
      news.has(page) ? { ...page, hidden: news.get(page) } : page,
    ),
  })
}

function goOnWithLeft(data: SermonWindowData): boolean {
  const sermon = [...leftSermons.values()].find(({ item }) => isItemOf(item, data))
  if (!sermon?.item) return false
  leftSermons.delete(sermon.item)
  const { revision, loadCount } = get()
  set({
    ...sermon,
    ...settle(sermon),
    loadCount: loadCount + 1,
    isInProgram: true,
    revision,
    savedRevision: revision,
  })
  change({ outline: [] })
  return true
}

function begin(data: SermonWindowData): void {
  const { revision, loadCount } = get()
  const manuscript = normaliseManuscript(data.manuscript)
  const parsed = manuscript ? parseManuscript(manuscript) : null
  const { meta, body } = splitMarkdown(manuscript)
  const isBegun = !isUnwritten(body, meta.preachingType)
  const decided = splitMarkdown(normaliseManuscript(data.decidedFor ?? manuscript))
  set({
    item: { mark: data.mark, draftId: data.draftId ?? crypto.randomUUID(), slideId: data.slideId },
    loadCount: loadCount + 1,
    isInProgram: data.slideId !== null,
    // A church may keep its template in a file of its own, with the date of the first week.
    meta: isBegun || !meta.date ? meta : { ...meta, date: renewDate(meta.date) },
    body,
    settledBody: body,
    manuscriptFilePath: data.manuscriptFilePath ?? '',
    picturesBeside: undefined,
    projectionSlides: data.projectionSlides?.length
      ? data.projectionSlides
      : (parsed?.projectionSlides ?? []),
    gonePages: [],
    decidedFor: decided.body,
    heading: decided.meta,
    otherSermons: [],
    outline: [],
    stats: parsed?.stats ?? NO_STATS,
    wantsTemplate: !manuscript,
    savedRevision: revision,
  })
  if (data.draftId) change({})
}
