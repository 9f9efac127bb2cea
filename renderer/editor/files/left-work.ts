import { goOnWithoutWelcome } from '../onboarding/guidance'
import { showAgain } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { useFileState } from './file-state'
import { keepAside, setProgramAside } from './set-aside'
import { bringBack } from './take-over'
import { dropUnsavedWork, isWorthAsking, takeUnsavedWork, type UnsavedWork } from './unsaved-work'

/** Asks about everything that earlier runs have left for whoever is signed in now, in place of what was asked before. */
export async function askAboutLeftWork(): Promise<void> {
  const found = (await workingCopy.listLeft()).map((work): UnsavedWork => ({ ...work, isLeft: true }))
  const left = found.filter(isWorthAsking)
  await Promise.all(found.filter((work) => !left.includes(work)).map(dropUnsavedWork))
  if (left.length > 0) goOnWithoutWelcome()
  useFileState.setState(({ unsavedWork }) => ({
    unsavedWork: [...unsavedWork.filter(({ isLeft }) => !isLeft), ...left],
  }))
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
    if (work.hasPhones && !work.hasScreens) await showToPhones()
  }
  await decideLater()
}

/** Whoever follows on a phone alone sees the page again, without waiting for the operator's next key. */
async function showToPhones(): Promise<void> {
  useProjectorStore.getState().setSyncRunning(true, [])
  await showAgain()
}

/** What couldn't be drawn lies where the programme at hand is kept from now on. */
function keepUndrawn(): void {
  for (const { copy, isLeft } of useFileState.getState().unsavedWork) if (!isLeft) keepAside(copy, true)
}

/** What was left stays in the file menu, and the next start asks again. */
export async function decideLater(): Promise<void> {
  keepUndrawn()
  useFileState.setState({ unsavedWork: [] })
  await workingCopy.keepLeft()
}
