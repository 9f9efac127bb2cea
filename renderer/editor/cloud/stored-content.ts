import type { ProgramDocument, ProgramMark } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { forgetSafeContent, holdsSameContent, noteWriting } from '../files/saved-content'

/** What this window has written to a space last, and of which programme. */
let stored: { readonly mark: ProgramMark; readonly programme: ProgramDocument } | undefined

/** The programme's cloud file is about to get the words at hand. Until the platform answers, nobody knows what it holds. */
export function noteStoring(): void {
  if (!isStoredInCloud()) stored = undefined
  noteWriting()
}

export function noteStored(mark: ProgramMark, programme: ProgramDocument): void {
  stored = { mark, programme }
  const now = useProgramStore.getState()
  // From here on these are the words to come back to, unless its file is on this computer.
  if (now.mark === mark && !now.currentFilePath) forgetSafeContent()
}

/**
 * Whether a cloud file holds all of a programme that has no file on this computer, wherever its cursors stand. The dot
 * before its name stays, but nobody has to be asked about such changes or warned of their loss.
 */
export function isStoredInCloud(): boolean {
  const { mark, currentFilePath, getProgram } = useProgramStore.getState()
  return stored?.mark === mark && !currentFilePath && holdsSameContent(getProgram(), stored.programme)
}
