import { useEffect } from 'react'
import { createLane } from '../../../bridge/lanes'
import type {
  ProgramDocument,
  ProgramMark,
  SermonSaveOutcome,
  SermonSavePayload,
  SermonSaveWish,
  SermonWindowData,
} from '../../../bridge/records'
import type { SermonSlide, Slide } from '../../../bridge/records/program'
import { placeAfterInsertion } from '../../program/actions/running-order'
import { isSlideOf } from '../../program/items'
import { generateId, isPlaceholder } from '../../program/records'
import { parseFrontMatter } from '../../program/sermon-text/manuscript'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { beforeTravel, bringIn } from '../../program/undo'
import { programAPI } from '../../system/program'
import { sermonAPI } from '../../system/sermon'
import { includesOriginals } from '../files/originals'
import { noteSave, savesToEnd } from '../files/running-saves'
import { decideFile, noteWriting, takesSermons, watchContent } from '../files/saved-content'
import { settleSetAside } from '../files/set-aside'
import { readWorkingCopy } from '../files/unsaved-work'
import { write } from '../files/use-file-operations'
import { keepWrittenEdit, takeOpenEdit } from '../items/form-drafts'
import { bringUpToDate, isOnAir, isProjecting } from '../outputs/on-air'
import { keepLateSermon } from './late-sermons'
import { tellMissingPictures } from './missing-pictures'
import {
  completeSermon,
  findHeirsIn,
  listLooks,
  putSermon,
  type SermonWords,
  type SharedSermon,
  shareSermon,
} from './put-sermon'
import { followFile, tellSermonFile } from './sermon-file'
import { noteWindowPages, tellItemNews } from './sermon-item-news'
import { CLOSED, useSermonWindow } from './sermon-window'

/** Each item as the sermon window last had it. Copies of a programme have items with the same ids. */
const shared = new Map<string, SharedSermon>()
const keyOf = (mark: ProgramMark, id: string) => `${mark} ${id}`

/** The running order that an item was deleted from while it was written. With the next words it comes back there. */
const lastHomes = new Map<string, readonly Slide[]>()
const hasId = (id: string) => (slide: Slide) => slide.id === id

/** Which item a new sermon has become. It may be saved again before its window knows. */
const itemsOfDrafts = new Map<string, string>()

/** Lets the preacher write a sermon in the window for that; null for a new one. */
export async function openSermonWindow(slide: SermonSlide | null): Promise<void> {
  if (isLeaving) throw new Error('another programme is about to come')
  const data: SermonWindowData = {
    mark: useProgramStore.getState().mark,
    slideId: slide?.id ?? null,
    manuscript: slide?.manuscript ?? '',
    manuscriptFilePath: slide?.manuscriptFilePath ?? '',
    projectionSlides: slide?.projectionSlides ?? [],
    meta: slide?.manuscriptMeta ?? null,
  }
  const before = useSermonWindow.getState()
  useSermonWindow.setState({ isOpen: true, slideId: data.slideId, isNew: slide === null })
  if (slide) {
    shared.set(keyOf(data.mark, slide.id), describeShared(data.mark, slide))
    noteWindowPages(slide.id, slide.projectionSlides)
  }
  // Should this page crash, the next one has to know whose sermon it is.
  workingCopy.keep(readWorkingCopy())
  await sermonAPI.openWindow(data).catch((error) => {
    useSermonWindow.setState(before)
    throw error
  })
}

const describeShared = (mark: ProgramMark, slide: SermonSlide): SharedSermon => ({
  title: parseFrontMatter(slide.manuscript).meta.title || '讲章',
  pages: slide.projectionSlides,
  manuscript: findText(mark, slide),
  looks: listLooks(slide, useProgramStore.getState().profiles),
  gone: shared.get(keyOf(mark, slide.id))?.gone ?? [],
})

/**
 * The text for which the pages have their looks. When somebody has chosen some since the last save, or people see them, it
 * is the one that stands there now.
 */
function findText(mark: ProgramMark, slide: SermonSlide): string {
  const { manuscript = slide.manuscript, looks } = shared.get(keyOf(mark, slide.id)) ?? {}
  const now = listLooks(slide, useProgramStore.getState().profiles)
  const isUntouched = looks?.every((look, index) => look === now[index])
  return isUntouched && !isWatched(slide.id) ? manuscript : slide.manuscript
}

/** Somebody sees its page: on a screen, or on phones alone. */
const isWatched = (id: string) => isProjecting() && isOnAir(id)

/** Puts a saved sermon into the running order; one that has no item yet, or no longer, gets one. */
function takeSermon({ mark, slideId, draftId, ...words }: SermonSavePayload): void {
  const { program, profiles } = useProgramStore.getState()
  const ids = [slideId, itemsOfDrafts.get(draftId)].filter((id) => id !== undefined && id !== null)
  const slide = program.find((candidate) => ids.includes(candidate.id))
  const id = slide?.id ?? ids[0] ?? generateId()

  const before = shared.get(keyOf(mark, id))
  const known =
    before && isSlideOf(slide, 'sermon') ? { ...before, manuscript: findText(mark, slide) } : before
  noteWindowPages(id, words.projectionSlides)
  const home = slide ? program : (lastHomes.get(keyOf(mark, id)) ?? program)
  const put = putSermon(id, words, known, home, isWatched(id))
  bringIn(put, (state) =>
    slide
      ? followDesign(state, slide, words, known)
      : { currentIndex: placeAfterInsertion(state, put(state).program.findIndex(hasId(id))) },
  )
  // Before the window says that it is saved: the next key turns from the page that people see by then.
  bringUpToDate().catch((error) => console.error('[editor] the wall has its old words:', error))
  itemsOfDrafts.set(draftId, id)
  const now = useProgramStore.getState()
  const looks = listLooks(now.program.find(hasId(id)) as SermonSlide, now.profiles)
  shared.set(keyOf(mark, id), { ...shareSermon(words, known, slide, profiles), looks })
  // Once the window knows, the words are no longer kept for it.
  workingCopy.keep(readWorkingCopy())
  sermonAPI.notifySlideId(id, draftId)
  tellMissingPictures(words.projectionSlides, isSlideOf(slide, 'sermon') ? slide.projectionSlides : [])
}

/** The style panel goes on with the page for which it was opened. */
function followDesign(
  { program, currentIndex, designingSectionIndex: index }: ProgramState,
  slide: Slide,
  words: SermonWords,
  known: SharedSermon | undefined,
): Partial<ProgramState> {
  if (index === null || program[currentIndex]?.id !== slide.id || !isSlideOf(slide, 'sermon')) return {}
  const heir = findHeirsIn(words, slide, known).get(slide.projectionSlides[index])
  return { designingSectionIndex: heir ? words.projectionSlides.indexOf(heir) : null }
}

/** An undo goes back to the words that the window has, not behind them. */
function keepWords(): void {
  const { isOpen, slideId } = useSermonWindow.getState()
  const { program } = useProgramStore.getState()
  const slide = program.find(({ id }) => id === slideId)
  if (!isOpen || !isSlideOf(slide, 'sermon')) return
  const { title, manuscript, manuscriptMeta = null, manuscriptFilePath = '', projectionSlides } = slide
  const words = {
    ...{ title, manuscript, manuscriptMeta, manuscriptFilePath, projectionSlides },
    placeholder: isPlaceholder(slide) || undefined,
    notesAreNamed: slide.notesAreNamed,
  }
  const known = { title, pages: projectionSlides, gone: [] }
  bringIn(putSermon(slide.id, words, known, program, isWatched(slide.id)))
}

/** Once somebody has saved the programme's file since it was opened, what the preacher writes goes on into that. */
async function saveIntoFile(wish?: SermonSaveWish): Promise<SermonSaveOutcome> {
  const { currentFilePath, getProgram, markClean, program, mark } = useProgramStore.getState()
  if (wish === 'another file') {
    return (await write('saveAs', includesOriginals(program), true)) ? 'in the file' : 'in the running order'
  }
  if (!currentFilePath) return 'in the running order'
  if (wish && wish !== 'as decided') decideFile(mark, currentFilePath, wish === 'this file')
  const isDecided = takesSermons()
  if (!isDecided) return wish && isDecided === undefined ? 'undecided' : 'in the running order'
  const isUnchanged = watchContent()
  noteWriting()
  const edit = keepWrittenEdit()
  const document = edit.addTo(getProgram())
  const saved = await programAPI.saveDirect(document, currentFilePath, {
    includeOriginals: includesOriginals(program),
    mark,
  })
  if (!saved) return 'failed'
  const now = useProgramStore.getState()
  if (now.mark !== mark) await settleSetAside(mark, document)
  // It may have gone on in another file meanwhile, which hasn't got these words.
  else if (now.currentFilePath === currentFilePath && isUnchanged()) markClean()
  edit.noteSaved()
  return 'in the file'
}

// ---- Another programme ----

/** What came in from the window until now, in its turn. */
const inLine = createLane(1)
const allTaken = () => inLine(async () => {})
let isLeaving = false

/** Longer than most files take. The next programme doesn't wait for a slow disk. */
const FILE_PATIENCE_MS = 1000

/** After a crash this page is nobody's programme until it has the one of the page before it. */
export function takeSermonsAfter(recovery: Promise<void>): void {
  void inLine(() => recovery).catch(() => {})
}

/** Before another programme takes the place, the window hands its words to the one at hand, and closes with it. */
export async function finishSermons(): Promise<void> {
  isLeaving = true
  // Whatever happens to that window, the operator gets the programme that was asked for.
  await workingCopy.finishSermon().catch((error) => console.error('[editor] the sermon window:', error))
  await allTaken()
  // Else the programme would be offered back for words that are in its file a moment later.
  await Promise.race([savesToEnd(), new Promise((resolve) => setTimeout(resolve, FILE_PATIENCE_MS))])
  isLeaving = false
}

/**
 * Brings in what the preacher typed a moment ago. The window stays open. False when another programme has taken the place
 * meanwhile.
 */
export async function takeNewestWords(): Promise<boolean> {
  const { mark } = useProgramStore.getState()
  if (useSermonWindow.getState().isOpen) {
    await workingCopy.saveSermon().catch((error) => console.error('[editor] the sermon window:', error))
  }
  await allTaken()
  return useProgramStore.getState().mark === mark
}

/** How many saves are about to write the programme's file with the words that come in. */
let filesToCome = 0

interface NewestProgram {
  readonly document: ProgramDocument
  /** What is typed here stands in a file now. */
  noteSaved(): void
}

/**
 * The programme at hand as every save writes it: with what the preacher typed a moment ago, and what is typed here for
 * the item being edited. `isForFile`: it goes into the programme's own file at once, which needs no save of its own then.
 */
export async function getNewestProgram(isForFile = false): Promise<NewestProgram> {
  const read = () => {
    const { addTo, noteSaved } = takeOpenEdit()
    return { document: addTo(useProgramStore.getState().getProgram()), noteSaved }
  }
  const before = read()
  if (isForFile) filesToCome++
  try {
    return (await takeNewestWords()) ? read() : before
  } finally {
    if (isForFile) filesToCome--
  }
}

async function giveToOther(sermon: SermonSavePayload): Promise<void> {
  const id = sermon.slideId ?? itemsOfDrafts.get(sermon.draftId) ?? generateId()
  itemsOfDrafts.set(sermon.draftId, id)
  await keepLateSermon(id, sermon, shared.get(keyOf(sermon.mark, id)))
  sermonAPI.notifySlideId(id, sermon.draftId)
}

// ---- Wiring ----

/** The edit ends with its window, also while its form is out of sight. */
function endWriting(): void {
  const { slideId } = useSermonWindow.getState()
  useSermonWindow.setState(CLOSED)
  const { editingSlideId, stopEditing } = useProgramStore.getState()
  if (slideId !== null && slideId === editingSlideId) stopEditing()
}

/** Answers when the words are in the programme's file, too, for which no other sermon has to wait. */
async function receive(payload: SermonSavePayload, wish?: SermonSaveWish): Promise<void> {
  let saving: Promise<SermonSaveOutcome> | undefined
  const take = async () => {
    const sermon = await completeSermon(payload, useProgramStore.getState().program)
    if (sermon.mark !== useProgramStore.getState().mark) return giveToOther(sermon)
    takeSermon(sermon)
    saving = filesToCome === 0 ? noteSave(saveIntoFile(wish)) : Promise.resolve('in the running order')
  }
  await inLine(take).catch((error) => console.error('[editor] a sermon was not taken:', error))
  const outcome = await saving
  if (wish && outcome) tellSermonFile(outcome)
}

/** What the preacher writes reaches the running order and, once somebody has saved the programme into its file, that file. */
export function useSermonSaves(): void {
  useEffect(() => {
    const stops = [
      beforeTravel(keepWords),
      useProgramStore.subscribe(({ mark, program }, before) => {
        const { isOpen, slideId } = useSermonWindow.getState()
        if (!isOpen || !slideId) return
        const wasHere = mark === before.mark && before.program.some(hasId(slideId))
        if (wasHere && !program.some(hasId(slideId))) lastHomes.set(keyOf(mark, slideId), before.program)
        tellItemNews(slideId)
      }),
      followFile(),
      sermonAPI.onWindowClosed(endWriting),
      workingCopy.onSermonOpened((slideId) =>
        useSermonWindow.setState(({ isNew }) => ({
          isOpen: true,
          slideId,
          isNew: isNew || slideId === null,
        })),
      ),
      sermonAPI.onWindowSave(receive),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
}
