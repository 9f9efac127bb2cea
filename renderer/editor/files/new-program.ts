import { useProgramStore } from '../../program/store'
import { endOldProgram } from './file-state'

/** An empty programme without a file. It asks nothing, as the keys for it are not pressed by accident. */
export function startNewProgram(): void {
  useProgramStore.getState().clearProgram()
  endOldProgram()
}
