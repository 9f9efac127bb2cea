import type { SermonSavePayload, SermonSaveWish } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { keepUnsavedSermons } from '../unsaved-work'
import { pushToEditor } from './current-editor'

/** What the sermon page has not saved yet, also of sermons that it has left. */
let drafts: readonly SermonSavePayload[] = []

/** Saved here for a page that couldn't do it any more. A slow editor, about to close perhaps, may not have them yet. */
let rescued: readonly SermonSavePayload[] = []

/** A sermon on its way to the editor. */
interface HandedOver {
  readonly sermon: SermonSavePayload
  readonly wish?: SermonSaveWish
}

/** By their drafts. The editor's page may crash before its working copy has them. */
const onTheirWay = new Map<string, HandedOver>()

/** The sermon as its page last told of it, saved or not. */
let written: SermonSavePayload | null = null

/** Its last save, which has its pages: what the page tells in between are the words alone. */
let lastSave: SermonSavePayload | null = null

export const writtenSermon = () => written
export const lastSaveOfWritten = () => (lastSave?.draftId === written?.draftId ? lastSave : null)

/** Of another sermon the page has told nothing yet. */
export function beginSermon(): void {
  written = null
}

export function keepDrafts(draft: SermonSavePayload | null, left: readonly SermonSavePayload[]): void {
  setDrafts(draft ? [draft, ...left] : left)
  // Told before the page had the next sermon, it was already one that is left now.
  const isLeft = left.some(({ draftId }) => draftId === written?.draftId)
  written = draft ?? (isLeft ? null : written)
}

function handOver(sermon: SermonSavePayload, newWish?: SermonSaveWish): boolean {
  // What fails is tried again by itself, and somebody still waits for it.
  const wish = newWish ?? onTheirWay.get(sermon.draftId)?.wish
  onTheirWay.set(sermon.draftId, { sermon, wish })
  return pushToEditor('onSermonWindowSave', sermon, wish)
}

/** For the editor's page that comes after a crash. */
export function handOverAgain(): void {
  for (const { sermon } of onTheirWay.values()) handOver(sermon)
}

/** Hands a sermon to the running order. */
export function saveSermon(sermon: SermonSavePayload, wish?: SermonSaveWish): void {
  if (!handOver(sermon, wish)) throw new KnownFailure(say('sermon-unsaved'))
  // Should the page be given up now, nothing older may come after this.
  const saved = { ...sermon, projectionSlides: [] }
  setDrafts(drafts.map((draft) => (draft.draftId === sermon.draftId ? saved : draft)))
  // The page may also save one that it has left.
  const isLeft = drafts.some(({ draftId }) => draftId === sermon.draftId)
  if (written ? written.draftId !== sermon.draftId : isLeft) return
  written = sermon
  lastSave = sermon
}

/** The editor has the sermon, as this item. */
export function noteItemOf(draftId: string, slideId: string): void {
  // Nothing older may come after this, of a window that had the same item before.
  for (const { sermon } of onTheirWay.values())
    if (sermon.draftId === draftId || sermon.slideId === slideId) onTheirWay.delete(sermon.draftId)
  if (rescued.some((sermon) => sermon.draftId === draftId)) {
    rescued = rescued.filter((sermon) => sermon.draftId !== draftId)
    setDrafts(drafts)
  }
  if (written?.draftId === draftId) written = { ...written, slideId }
}

/** Saves for a page that can't do it any more. */
export function rescueDrafts(): void {
  for (const draft of drafts) handOver(draft)
  rescued = [...rescued, ...drafts]
  dropDrafts()
}

export const dropDrafts = () => setDrafts([])

function setDrafts(unsaved: readonly SermonSavePayload[]): void {
  drafts = unsaved
  keepUnsavedSermons([...unsaved, ...rescued])
}
