import { useProgramStore } from '../../shared/program/store'
import { useCloudFileStore } from '../../shared/stores/cloud-file'
import { clearUndoHistory } from '../keyboard/undo'
import { rememberOriginalsChoice } from './originals'

/** An empty programme without a file. It asks nothing, as the keys for it are not pressed by accident. */
export function startNewProgram(): void {
  useProgramStore.getState().clearProgram()
  useCloudFileStore.getState().clearCurrentCloudFile()
  rememberOriginalsChoice(undefined)
  clearUndoHistory()
}
