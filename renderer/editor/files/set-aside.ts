import { mendProgram } from '../../../bridge/checks/read-program'
import type { ProgramDocument, ProgramMark, RecoveredCopy, WorkingCopy } from '../../../bridge/records'
import { readInterruptedDocument } from '../../program/load'
import { sameJson } from '../../program/plain-data'
import { generateId } from '../../program/records'
import { withLateSermons } from '../sermons/put-sermon'
import { useFileState } from './file-state'
import { isBlank, readWorkingCopy } from './unsaved-work'

/**
 * For the programme at hand, when another one is about to take its place. When nobody here has asked for that, perhaps in
 * the middle of the service, a saved one is offered back, too.
 */
export function setProgramAside(isUnasked = false): void {
  // A name that is just being typed counts as it stands, like after a click elsewhere.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const copy = readWorkingCopy()
  // Whoever sends one after the other would push out what people here have made.
  if (copy.isUnasked) return
  if (copy.document.program.length > 0 || isWanted(copy)) keepAside(copy, isWanted(copy))
  if (isUnasked && !isWanted(copy) && (copy.filePath || copy.cloudFile)) offerBack(copy, true)
}

/**
 * Late words for a programme that has left the editor. It is offered back with them. False when nothing is known of it
 * any more.
 */
export async function changeSetAside(
  mark: ProgramMark,
  change: (copy: WorkingCopy) => WorkingCopy,
): Promise<boolean> {
  const copy = await workingCopy.findSetAside(mark)
  if (!copy) return false
  keepAside({ ...change(copy), isDirty: true }, true)
  return true
}

/** A save has ended when its programme had left already: one that was written whole needs nobody to bring it back. */
export async function settleSetAside(mark: ProgramMark, written: ProgramDocument): Promise<void> {
  const copy = await workingCopy.findSetAside(mark)
  if (!copy || copy.hasLooseWords) return
  const { globalWidgets, ...document } = copy.document
  if (!sameJson({ ...document, ...(globalWidgets.length > 0 && { globalWidgets }) }, written)) return
  if (useFileState.getState().setAside?.mark === mark) useFileState.setState({ setAside: null })
  await workingCopy.forgetSetAside(mark)
}

/** The window tells of one that somebody would miss, and how to get it back. */
export function keepAside(copy: WorkingCopy, isOffered: boolean): void {
  workingCopy.setAside(copy, isOffered)
  if (isOffered) offerBack(copy, false)
}

function offerBack({ mark, filePath, cloudFile }: WorkingCopy, isSaved: boolean): void {
  useFileState.setState({ setAside: { mark, filePath, cloudName: cloudFile?.fileName ?? null, isSaved } })
}

/** Whether the programme itself holds something that no file does. */
export const hasChanges = ({ isDirty, filePath, cloudFile, document }: WorkingCopy): boolean =>
  isDirty && (filePath !== null || cloudFile !== null || !isBlank(document))

const isWanted = (copy: WorkingCopy): boolean => copy.hasLooseWords === true || hasChanges(copy)

/** An earlier run has left it on the disk, with screens that have ended. Throws when it can't be read. */
export async function readLeftCopy(copy: WorkingCopy | RecoveredCopy): Promise<RecoveredCopy> {
  const whole = await withLateSermons(copy)
  // Nothing else holds what this version can't read of it: the copy stays as it is, and is offered back again.
  if (mendProgram(whole).warning) keepAside({ ...copy, mark: generateId() }, true)
  // Of those that ran, `countdowns` knows how far they are by now.
  const stopped = Object.entries(copy.widgetStates).filter(([, { isRunning }]) => !isRunning)
  const widgetStates = Object.fromEntries(stopped)
  return { countdowns: [], ...copy, document: readInterruptedDocument(whole), widgetStates }
}
