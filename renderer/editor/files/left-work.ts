import { useAuthStore } from '../../cloud/auth'
import { useProgramStore } from '../../program/store'
import { giveLockBack } from '../cloud/reclaim-lock'
import { goOnWithoutWelcome } from '../onboarding/guidance'
import { useRoomSound } from '../outputs/films-on-air'
import { resumeHall, showAgain } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { goOnWith } from '../preview/use-video-player'
import { useFileState } from './file-state'
import { keepAside, readLeftCopy, setProgramAside } from './set-aside'
import { bringBack, takeOver } from './take-over'
import { goOnEditing, isWorthAsking, restoreWorkingCopy, type UnsavedWork } from './unsaved-work'

/**
 * Asks about what earlier runs have left for whoever is signed in now, in place of what was asked before. Whoever has
 * opened something by now wants to see that: then no question lies over it, and a notice tells what waits.
 */
export async function askAboutLeftWork(): Promise<void> {
  const found = (await workingCopy.listLeft()).map((work): UnsavedWork => ({ ...work, isLeft: true }))
  const left = found.filter(isWorthAsking)
  await Promise.all(found.filter((work) => !left.includes(work)).map(dropUnsavedWork))
  if (left.length > 0) goOnWithoutWelcome()
  const isTold = hasSomethingOpen()
  useFileState.setState(({ unsavedWork }) => ({
    unsavedWork: [...unsavedWork.filter(({ isLeft }) => !isLeft), ...(isTold ? [] : left)],
  }))
  // Behind the sign-in nobody would read it. What waits is looked for again after that.
  if (isTold && left.length > 0 && useAuthStore.getState().isAuthenticated) await tellOfLeftWork(left)
}

function hasSomethingOpen(): boolean {
  const { program, currentFilePath } = useProgramStore.getState()
  return program.length > 0 || currentFilePath !== null
}

async function tellOfLeftWork([work, ...others]: readonly UnsavedWork[]): Promise<void> {
  if (useFileState.getState().leftWork?.work.copy.mark === work.copy.mark) return
  // With its screens it only comes back from where it lies: it is kept there as long as the notice offers it.
  const isBrokenOff = work.hasScreens === true || work.hasPhones === true
  if (!isBrokenOff) await workingCopy.keepLeft()
  const leftWork = { work: { ...work, isSetAside: !isBrokenOff }, isBrokenOff, others: others.length }
  useFileState.setState({ leftWork })
}

/** Everything that waits, to have it back or to give it up. */
export async function showLeftWork(): Promise<void> {
  useFileState.setState({ leftWork: null })
  await workingCopy.keepLeft()
  const works = await workingCopy.listLeft(true)
  useFileState.setState({ unsavedWork: works.map((work) => ({ ...work, isLeft: true })) })
}

/** Throws when it can't be read; the question then stays. The others are kept. */
export async function takeBack(work: UnsavedWork): Promise<void> {
  if (work.isSetAside) {
    if (!(await bringBack(work.copy.mark))) throw new Error('it is no longer there')
  } else {
    // A file may have been opened behind the question.
    if (work.isLeft) {
      setProgramAside()
      keepUndrawn()
    }
    await takeUnsavedWork(work)
    if (work.hasPhones) await showToPhones()
  }
  await decideLater()
}

/** Throws when the copy can't be read; the question then stays. */
export async function takeUnsavedWork({ copy, isLeft, hasScreens, hasPhones }: UnsavedWork): Promise<void> {
  const wasWatched = hasScreens || hasPhones
  const readable = isLeft ? await readLeftCopy(copy) : { countdowns: [], ...copy }
  if (wasWatched) goOnWith(copy.document.program[copy.currentIndex]?.id)
  restoreWorkingCopy(readable)
  if (wasWatched) resumeHall(copy.hall)
  // They come back, and begin nothing anew.
  if (hasScreens) useRoomSound.setState({ isInRoom: true })
  goOnEditing(copy)
  useFileState.setState({ unsavedWork: [] })
  if (isLeft) await workingCopy.settleLeft(true)
}

export async function dropUnsavedWork(work: UnsavedWork): Promise<void> {
  const { copy, isLeft, isSetAside } = work
  useFileState.setState(({ unsavedWork }) => ({ unsavedWork: unsavedWork.filter((other) => other !== work) }))
  if (isSetAside) return workingCopy.forgetSetAside(copy.mark)
  // After a power cut colleagues would wait a quarter of an hour for a file that nobody edits.
  if (copy.cloudFile) giveLockBack(copy.cloudFile).catch(() => {})
  if (isLeft) await workingCopy.settleLeft(false)
}

/** Whoever follows on a phone sees the page again, without waiting for the operator's next key. */
async function showToPhones(): Promise<void> {
  useProjectorStore.getState().setSyncRunning(true, [])
  await showAgain()
}

/** What couldn't be drawn lies where the programme at hand is kept from now on. */
function keepUndrawn(): void {
  for (const { copy, isLeft } of useFileState.getState().unsavedWork) if (!isLeft) keepAside(copy, true)
}

/** What was left waits in the file menu. */
export async function decideLater(): Promise<void> {
  keepUndrawn()
  useFileState.setState({ unsavedWork: [] })
  await workingCopy.keepLeft()
}

/** Somebody wants to see this programme, and no question that lies over it. Throws on a damaged one, as `takeOver` does. */
export const openAskedFor = (...programme: Parameters<typeof takeOver>): Promise<void> =>
  takeOver(...programme).then(askAboutLeftWork)
