import { useEffect } from 'react'
import { create } from 'zustand'
import type { SermonSavePayload, SermonWindowData } from '../../../bridge/records'
import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import { carryOver, followPages } from '../../manuscript/merge-pages'
import { isSlideOf } from '../../program/items'
import { withoutMissing } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { programAPI } from '../../system/program'
import { sermonAPI } from '../../system/sermon'
import { includesOriginals } from '../files/originals'
import { noteSave } from '../files/running-saves'
import { watchContent } from '../files/saved-content'

type Pages = readonly SermonProjectionSlide[]

/** The pages of each item as the sermon window last had them: what it changed itself shows against these. */
const sharedPages = new Map<string, Pages>()

/** Which item a new sermon has become. It may be saved again before its window knows. */
const itemsOfDrafts = new Map<string, string>()

/** The form for sermons comes and goes with its tab, the window for writing stays. */
export const useSermonWindow = create(() => ({ isOpen: false }))

/** Lets the preacher write a sermon in the window for that; null for a new one. */
export function openSermonWindow(slide: SermonSlide | null): Promise<void> {
  const data: SermonWindowData = {
    slideId: slide?.id ?? null,
    manuscript: slide?.manuscript ?? '',
    manuscriptFilePath: slide?.manuscriptFilePath ?? '',
    projectionSlides: slide?.projectionSlides ?? [],
    meta: slide?.manuscriptMeta ?? null,
  }
  if (slide) sharedPages.set(slide.id, slide.projectionSlides)
  return sermonAPI.openWindow(data)
}

/**
 * Puts a saved sermon into the running order; one that has no item yet, or no longer, gets a new one. `made` are its
 * pages when it came without any.
 */
function takeSermon({ slideId, draftId, ...payload }: SermonSavePayload, made?: Pages): void {
  const { program, addSlide, rewriteSermon } = useProgramStore.getState()
  const ids = [slideId, itemsOfDrafts.get(draftId)]
  const slide = program.find((candidate) => ids.includes(candidate.id))
  const pages = made && isSlideOf(slide, 'sermon') ? carryOver(made, slide.projectionSlides) : made
  const saved = { ...payload, projectionSlides: pages ?? payload.projectionSlides }
  const sermon = { ...saved, manuscriptMeta: saved.manuscriptMeta ?? undefined, currentProjectionIndex: 0 }
  let id = slide?.id

  if (isSlideOf(slide, 'sermon')) {
    const before = followPages(slide.projectionSlides, saved.projectionSlides)
    const places = new Map(saved.projectionSlides.map((page, index) => [page.id, index]))
    const changes = {
      ...sermon,
      placeholder: undefined,
      projectionSlides: keepOwnState(saved.projectionSlides, before, sharedPages.get(slide.id) ?? before),
      // The points revealed so far were those of other pages.
      _revealedCountByProjection: undefined,
      _revealedCount: undefined,
    }
    rewriteSermon(slide.id, changes, (index) => places.get(before[index]?.id) ?? -1)
  } else {
    addSlide({ type: 'sermon', ...sermon })
    id = useProgramStore.getState().program.at(-1)?.id
  }
  if (!id) return
  itemsOfDrafts.set(draftId, id)
  sharedPages.set(id, saved.projectionSlides)
  sermonAPI.notifySlideId(id, draftId)
}

/** A window that was lost in the midst of writing leaves its text, but no pages. */
async function makePages({ manuscript }: SermonSavePayload): Promise<Pages> {
  const { parseManuscript } = await import('../../manuscript/parse-manuscript')
  return parseManuscript(manuscript).projectionSlides
}

/** Looks are given to pages here alone, and pages can be hidden in both windows. */
function keepOwnState(saved: Pages, current: Pages, shared: Pages): Pages {
  const own = new Map(current.map((page) => [page.id, page]))
  const known = new Map(followPages(shared, saved).map((page) => [page.id, page]))
  return saved.map((page) => {
    const before = own.get(page.id)
    if (!before) return page
    const wasToggledThere = Boolean(page.hidden) !== Boolean(known.get(page.id)?.hidden)
    const hidden = wasToggledThere ? page.hidden : before.hidden
    return withoutMissing({ ...page, style: before.style, hidden })
  })
}

async function saveIntoFile(): Promise<void> {
  const { currentFilePath, getProgram, markClean, program } = useProgramStore.getState()
  if (!currentFilePath) return
  const isUnchanged = watchContent()
  const saved = await programAPI.saveDirect(getProgram(), currentFilePath, {
    includeOriginals: includesOriginals(program),
  })
  if (saved && isUnchanged()) markClean()
}

/** What the preacher writes reaches the running order and, when the programme has a file, that file. */
export function useSermonSaves(): void {
  useEffect(() => sermonAPI.onWindowClosed(() => useSermonWindow.setState({ isOpen: false })), [])
  useEffect(
    () =>
      sermonAPI.onWindowSave(async (payload) => {
        if (payload.projectionSlides.length > 0) takeSermon(payload)
        else takeSermon(payload, await makePages(payload))
        return noteSave(saveIntoFile())
      }),
    [],
  )
}
