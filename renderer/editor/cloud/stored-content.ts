import type { ProgramDocument } from '../../../bridge/records'
import { undoStateEquals } from '../../program/history'
import { sameJson } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'

/** What this window has written to a space last. */
let stored: ProgramDocument | undefined

export function noteStored(programme: ProgramDocument): void {
  stored = programme
}

/**
 * Whether a cloud file holds all of a programme that has no file on this computer, wherever its cursors stand. The dot
 * before its name stays, but nobody has to be asked about such changes or warned of their loss.
 */
export function isStoredInCloud(): boolean {
  const { currentFilePath, getProgram } = useProgramStore.getState()
  if (!stored || currentFilePath) return false
  const now = getProgram()
  return (
    undoStateEquals(now, stored) &&
    sameJson(now.displayAssignments, stored.displayAssignments) &&
    sameJson(now.globalWidgets, stored.globalWidgets)
  )
}
