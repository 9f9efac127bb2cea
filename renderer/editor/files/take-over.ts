import type { CloudFileSession, HandedOverProgram } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { endOldProgram } from './file-state'

/** Puts an opened programme in the place of the current one, at the given item. One from a space has its file there. */
export function takeOver(
  { program, filePath }: HandedOverProgram,
  currentIndex = 0,
  cloudFile: CloudFileSession | null = null,
): void {
  const programme = useProgramStore.getState()
  programme.loadProgram(program)
  programme.setCurrentFilePath(filePath)
  if (program.program.length > 0) programme.setCurrentIndex(currentIndex)
  // After the load, which must not be undone: there is nothing before it.
  endOldProgram(cloudFile)
}
