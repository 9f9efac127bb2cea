import type { SermonSaveWish } from '../../bridge/records'
import { keepDraft } from './drafts'
import { leftSermons } from './left-sermons'
import { finishPages, knownPassages, openedPages } from './page-making'
import { locatePictures } from './picture-files'
import { allSaved, type SermonItem, saveInTurn } from './save-queue'
import { describeSermon, isChanged, type SermonState, useSermon } from './sermon-document'
import { completePages, type Pages } from './sermon-pages'

const DELAY_MS = 3000

/** A look-up that doesn't answer holds up no save for longer, and less when the window is to close. */
const LOOK_UP_LIMIT_MS = 10_000
const CLOSING_LOOK_UP_LIMIT_MS = 2000

const { getState: get, setState: set } = useSermon

let timer: ReturnType<typeof setTimeout> | undefined
let lookUpLimit = LOOK_UP_LIMIT_MS

export function saveSoon(): void {
  clearTimeout(timer)
  timer = setTimeout(() => save().catch(reportFailure), DELAY_MS)
}

/** Hands the sermon to the running order. What fails is tried again by itself. */
export async function save(wish?: SermonSaveWish): Promise<void> {
  const { item } = get()
  if (!item) return
  clearTimeout(timer)
  try {
    await saveNewest(item, wish)
  } catch (error) {
    if (get().item === item) saveSoon()
    throw error
  }
}

/** Saves the newest text that there is when its turn comes. */
async function saveNewest(item: SermonItem, wish?: SermonSaveWish): Promise<void> {
  let savedRevision = 0
  const composeNewest = async () => {
    if (item === get().item) finishPages()
    const state = item === get().item ? get() : leftSermons.get(item)
    if (!state) throw new Error('Nothing to save')
    savedRevision = state.revision
    return compose(state)
  }
  await saveInTurn(item, composeNewest, wish)
  if (leftSermons.get(item)?.revision === savedRevision) leftSermons.delete(item)
  if (get().item === item) set({ savedRevision, isInProgram: true })
  keepDraft()
}

async function compose(state: SermonState) {
  const { projectionSlides } = state
  const giveUp = new Promise<Pages>((resolve) => setTimeout(() => resolve(projectionSlides), lookUpLimit))
  const pages = await Promise.race([
    completePages(projectionSlides, knownPassages, () => state, openedPages),
    giveUp,
  ])
  return { ...describeSermon(state), projectionSlides: locatePictures(pages, state) }
}

const reportFailure = (error: unknown) => console.warn('[sermon] not saved yet:', error)

/** Another sermon takes the place of this one, whose text is kept until the editor has it. */
export function leaveSermon(): void {
  clearTimeout(timer)
  const { item } = get()
  if (!item || !isChanged(get())) return
  finishPages()
  leftSermons.set(item, get())
  saveUntilHeld(item)
}

function saveUntilHeld(item: SermonItem): void {
  saveNewest(item).catch((error) => {
    reportFailure(error)
    if (leftSermons.has(item)) setTimeout(() => saveUntilHeld(item), DELAY_MS)
  })
}

/** Saves what was typed a moment ago, for the programme that is about to be saved with it. */
export async function saveChanges(): Promise<void> {
  if (isChanged(get())) await save().catch(reportFailure)
  await allSaved()
}

/** Saves what isn't saved, also of sermons this window has left, before the window closes. */
export async function finishSermon(): Promise<void> {
  clearTimeout(timer)
  lookUpLimit = CLOSING_LOOK_UP_LIMIT_MS
  // Whoever still types while the window closes is heard, too.
  for (let tries = 0; tries < 3 && isChanged(get()); tries++) await save().catch(reportFailure)
  await allSaved()
  lookUpLimit = LOOK_UP_LIMIT_MS
}
