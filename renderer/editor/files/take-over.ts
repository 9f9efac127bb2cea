import type { OpenedProgram } from '../../../bridge/records'
import { useProgramStore } from '../../shared/program/store'
import { useCloudFileStore } from '../../shared/stores/cloud-file'
import { clearUndoHistory } from '../keyboard/undo'
import { rememberOriginalsChoice } from './originals'

/** Puts an opened programme in the place of the current one, at the given item. */
export function takeOver({ program, filePath }: OpenedProgram, currentIndex = 0): void {
  const programme = useProgramStore.getState()
  programme.loadProgram(program)
  useCloudFileStore.getState().clearCurrentCloudFile()
  programme.setCurrentFilePath(filePath)
  if (program.program.length > 0) programme.setCurrentIndex(currentIndex)
  rememberOriginalsChoice(undefined)
  // The load itself must not be undone: there is nothing before it.
  clearUndoHistory()
}
