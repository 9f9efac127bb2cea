import type {
  CloudFileSession,
  HandedOverProgram,
  ProgramDocument,
  ProgramMark,
} from '../../../bridge/records'
import { readDocument } from '../../program/load'
import { useProgramStore } from '../../program/store'
import { programAPI } from '../../system/program'
import { goOnAt, keepPageOnAir } from '../outputs/on-air'
import { finishSermons } from '../sermons/sermon-saves'
import { useSermonWindow } from '../sermons/sermon-window'
import { endOldProgram, useFileState } from './file-state'
import { isProgramHeld, untilProgramIsFree } from './hold-program'
import { makeProgramFrom } from './resume'
import { readLeftCopy, setProgramAside } from './set-aside'
import { goOnEditing, readWorkingCopy, restoreWorkingCopy } from './unsaved-work'

type Change = [enter: () => void, cloudFile?: CloudFileSession | null, isUnasked?: boolean]

/** The last change that is still waiting for something. */
let underWay: Promise<void> | null = null

/**
 * The one door by which another programme takes the place of the one at hand, wherever it comes from. Whoever still has
 * words for the old one hands them over first. `isUnasked`: nobody at this computer has asked for the new one.
 */
export function changeProgram(...change: Change): Promise<void> {
  // In turn: of two files opened in a hurry, the later one stays.
  const ending = underWay ? underWay.then(() => makeChange(...change)) : makeChange(...change)
  const waiting = ending
    .catch(() => {})
    .then(() => {
      if (underWay === waiting) underWay = null
    })
  underWay = waiting
  return ending
}

async function makeChange(...[enter, cloudFile = null, isUnasked = false]: Change): Promise<void> {
  while (isProgramHeld()) await untilProgramIsFree()
  if (useSermonWindow.getState().isOpen) await finishSermons()
  setProgramAside(isUnasked)
  enter()
  // After it came in, which must not be undone: there is nothing before it.
  endOldProgram(cloudFile)
}

/**
 * Puts an opened programme in the place of the current one, where it begins anew unless it is to be resumed at an item.
 * One from a space has its file there. Throws on a damaged one, and nothing has changed then.
 */
export function takeOver(
  { program, filePath }: HandedOverProgram,
  resumeIndex?: number,
  cloudFile: CloudFileSession | null = null,
): Promise<void> {
  const document = readDocument(program)
  const isSameFile = filePath !== null && filePath === useProgramStore.getState().currentFilePath
  if (isSameFile && useSermonWindow.getState().isOpen) return openAnew(filePath, document, resumeIndex)
  return enterProgram(document, filePath, resumeIndex, cloudFile)
}

/** The sermon window is about to save its last words into the very file that was read. */
async function openAnew(filePath: string, read: ProgramDocument, resumeIndex?: number): Promise<void> {
  await finishSermons()
  const newest = await programAPI.loadByPath(filePath).catch(() => null)
  return enterProgram(newest ? readDocument(newest.program) : read, filePath, resumeIndex, null)
}

function enterProgram(
  document: ProgramDocument,
  filePath: string | null,
  resumeIndex: number | undefined,
  cloudFile: CloudFileSession | null,
): Promise<void> {
  const isFromPhone = filePath === null && cloudFile === null
  return changeProgram(
    () => {
      const programme = useProgramStore.getState()
      programme.loadProgram(makeProgramFrom(document, resumeIndex))
      programme.setCurrentFilePath(filePath)
      if (document.program.length > 0) programme.setCurrentIndex(resumeIndex ?? 0)
      if (isFromPhone) keepPageOnAir()
    },
    cloudFile,
    isFromPhone,
  )
}

/** Brings a programme back that had to make room, in the place of the current one. False when it has gone. */
export async function bringBack(mark: ProgramMark): Promise<boolean> {
  const found = await workingCopy.findSetAside(mark)
  if (!found) return false
  const copy = found.isFromEarlierRun ? await readLeftCopy(found) : found
  const enter = () => {
    restoreWorkingCopy(copy)
    goOnAt(copy.document.program[copy.currentIndex]?.id)
  }
  await changeProgram(enter, copy.cloudFile)
  // From the menu, while it is still being offered.
  if (useFileState.getState().setAside?.mark === mark) useFileState.setState({ setAside: null })
  goOnEditing(copy)
  workingCopy.keep(readWorkingCopy())
  await workingCopy.forgetSetAside(mark)
  return true
}
