import type {
  CloudFileSession,
  HandedOverProgram,
  ProgramDocument,
  ProgramMark,
} from '../../../bridge/records'
import { readDocument } from '../../program/load'
import { useProgramStore } from '../../program/store'
import { programAPI } from '../../system/program'
import { finishSermons, useSermonWindow } from '../startup/sermon-saves'
import { endOldProgram } from './file-state'
import { isProgramHeld, untilProgramIsFree } from './hold-program'
import { setProgramAside } from './set-aside'
import { goOnEditing, restoreWorkingCopy } from './unsaved-work'

/**
 * The one door by which another programme takes the place of the one at hand, wherever it comes from. Whoever still has
 * words for the old one hands them over first.
 */
export async function changeProgram(
  enter: () => void,
  cloudFile: CloudFileSession | null = null,
): Promise<void> {
  while (isProgramHeld()) await untilProgramIsFree()
  if (useSermonWindow.getState().isOpen) await finishSermons()
  setProgramAside()
  enter()
  // After it came in, which must not be undone: there is nothing before it.
  endOldProgram(cloudFile)
}

/**
 * Puts an opened programme in the place of the current one, at the given item. One from a space has its file there.
 * Throws on a damaged one, and nothing has changed then.
 */
export function takeOver(
  { program, filePath }: HandedOverProgram,
  currentIndex = 0,
  cloudFile: CloudFileSession | null = null,
): Promise<void> {
  const document = readDocument(program)
  const isSameFile = filePath !== null && filePath === useProgramStore.getState().currentFilePath
  if (isSameFile && useSermonWindow.getState().isOpen) return openAnew(filePath, document, currentIndex)
  return enterProgram(document, filePath, currentIndex, cloudFile)
}

/** The sermon window is about to save its last words into the very file that was read. */
async function openAnew(filePath: string, read: ProgramDocument, currentIndex: number): Promise<void> {
  await finishSermons()
  const newest = await programAPI.loadByPath(filePath)
  return enterProgram(newest ? readDocument(newest.program) : read, filePath, currentIndex, null)
}

function enterProgram(
  document: ProgramDocument,
  filePath: string | null,
  currentIndex: number,
  cloudFile: CloudFileSession | null,
): Promise<void> {
  return changeProgram(() => {
    const programme = useProgramStore.getState()
    programme.loadProgram(document)
    programme.setCurrentFilePath(filePath)
    if (document.program.length > 0) programme.setCurrentIndex(currentIndex)
  }, cloudFile)
}

/** Brings a programme back that had to make room, in the place of the current one. False when it has gone. */
export async function bringBack(mark: ProgramMark): Promise<boolean> {
  const copy = await workingCopy.findSetAside(mark)
  if (!copy) return false
  await changeProgram(() => restoreWorkingCopy({ ...copy, countdowns: [] }), copy.cloudFile)
  goOnEditing(copy)
  await workingCopy.forgetSetAside(mark)
  return true
}
