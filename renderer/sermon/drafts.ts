import { leftSermons } from './left-sermons'
import { describeSermon, isChanged, type SermonState, useSermon } from './sermon-document'

/** On its way to the disk it waits once more, and nobody is to miss more than a second. */
const DELAY_MS = 200

let timer: ReturnType<typeof setTimeout> | undefined

export function keepDraftSoon(): void {
  timer ??= setTimeout(keepDraft, DELAY_MS)
}

/** Should this page or the program be lost, the editor gets what was told last, also in the midst of typing. */
export function keepDraft(): void {
  clearTimeout(timer)
  timer = undefined
  const state = useSermon.getState()
  const [draft = null] = isChanged(state) ? describeDraft(state) : []
  sermonDesk.keepDraft(draft, [...leftSermons.values()].flatMap(describeDraft))
}

/** Without pages: the editor can make them from the text. */
const describeDraft = (state: SermonState) =>
  state.item ? [{ ...describeSermon(state), ...state.item, projectionSlides: [] }] : []
