import type { SermonSavePayload, SermonSaveWish } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { pushToEditor } from '../windows/current-editor'
import { keepUnsavedSermons } from './unsaved-work'

/** A sermon on its way to the editor, whose page may crash before its working copy has it. */
interface HandedOver {
  readonly sermon: SermonSavePayload
  readonly wish?: SermonSaveWish
  /** Saved here for a page that couldn't do it any more. A slow editor, about to close perhaps, may never take it. */
  readonly isRescued: boolean
}

/** What somebody writes in the sermon window, or has left there. */
interface Draft {
  /** as its page last told of it, saved or not */
  readonly words: SermonSavePayload
  /** the page still has to save them */
  readonly isUnsaved: boolean
  /** until an item has it */
  readonly handedOver?: HandedOver
  /** It has its pages: what the page tells in between are the words alone. */
  readonly lastSave?: SermonSavePayload
}

/** By their ids. The latest that the page told of come last. */
const drafts = new Map<string, Draft>()

/** The one in the window. Of another sermon the page has told nothing yet. */
let openId: string | null = null

const openDraft = () => (openId === null ? undefined : drafts.get(openId))
export const writtenSermon = () => openDraft()?.words ?? null
export const lastSaveOfWritten = () => openDraft()?.lastSave ?? null

export function beginSermon(): void {
  openId = null
}

/** What the page has not saved yet, also of sermons that it has left. */
export function keepDrafts(draft: SermonSavePayload | null, left: readonly SermonSavePayload[]): void {
  noteSaved()
  for (const words of draft ? [draft, ...left] : left) {
    const known = drafts.get(words.draftId)
    drafts.delete(words.draftId)
    drafts.set(words.draftId, { ...known, words, isUnsaved: true })
  }
  if (draft) openId = draft.draftId
  // Told before the page had the next sermon, it was already one that is left now.
  else if (left.some(({ draftId }) => draftId === openId)) openId = null
  keepOnDisk()
}

function handOver(sermon: SermonSavePayload, newWish?: SermonSaveWish, isRescue = false): boolean {
  const known = drafts.get(sermon.draftId)
  // What fails is tried again by itself, and somebody still waits for it.
  const wish = newWish ?? known?.handedOver?.wish
  const isRescued = isRescue || known?.handedOver?.isRescued === true
  const handedOver = { sermon, wish, isRescued }
  drafts.set(sermon.draftId, { words: sermon, isUnsaved: false, ...known, handedOver })
  return pushToEditor('onSermonWindowSave', sermon, wish)
}

/** For the editor's page that comes after a crash. */
export function handOverAgain(): void {
  for (const { handedOver } of drafts.values()) if (handedOver) handOver(handedOver.sermon)
}

/** Hands a sermon to the running order. */
export function saveSermon(sermon: SermonSavePayload, wish?: SermonSaveWish): void {
  const { draftId } = sermon
  if (!handOver(sermon, wish)) throw new KnownFailure(say('sermon-unsaved'))
  const draft = drafts.get(draftId)!
  // The page may also save one that it has left.
  if (openId === null && !draft.isUnsaved) openId = draftId
  // Should the page be given up now, nothing older may come after this.
  drafts.set(draftId, { ...draft, words: { ...sermon, projectionSlides: [] }, lastSave: sermon })
  keepOnDisk()
}

/** The editor has the sermon, as this item. */
export function noteItemOf(draftId: string, slideId: string): void {
  for (const [id, draft] of drafts) {
    // Nothing older may come after this, of a window that had the same item before.
    if (id === draftId)
      drafts.set(id, { ...draft, words: { ...draft.words, slideId }, handedOver: undefined })
    else if (draft.handedOver?.sermon.slideId === slideId) drafts.set(id, { ...draft, handedOver: undefined })
  }
  keepOnDisk()
}

/** Saves for a page that can't do it any more. */
export function rescueDrafts(): void {
  for (const { words, isUnsaved } of drafts.values()) if (isUnsaved) handOver(words, undefined, true)
  dropDrafts()
}

export function dropDrafts(): void {
  noteSaved()
  keepOnDisk()
}

function noteSaved(): void {
  for (const [id, draft] of drafts) drafts.set(id, { ...draft, isUnsaved: false })
}

function keepOnDisk(): void {
  for (const [id, { isUnsaved, handedOver }] of drafts) {
    if (!isUnsaved && !handedOver && id !== openId) drafts.delete(id)
  }
  keepUnsavedSermons(
    [...drafts.values()].flatMap(({ words, isUnsaved, handedOver }) => {
      if (isUnsaved) return words
      return handedOver?.isRescued ? handedOver.sermon : []
    }),
  )
}
