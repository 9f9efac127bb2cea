import { App } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { RecoveredCopy } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { type ProgramStore, useProgramStore } from '../../program/store'
import { fileNameOf } from '../../system/file-name'
import { useFileState } from '../files/file-state'
import { askAboutLeftWork } from '../files/left-work'
import { savesToEnd } from '../files/running-saves'
import { goOnEditing, readWorkingCopy, restoreWorkingCopy } from '../files/unsaved-work'
import { useFormDrafts } from '../items/form-drafts'
import { useTypedTitle } from '../items/typed-title'
import { goOnWithoutWelcome } from '../onboarding/guidance'
import { tellPlan } from '../outputs/keep-in-place'
import { resumeHall } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { takeSermonsAfter } from '../sermons/sermon-saves'
import { whenFirstFileIsOpen } from './opened-programs'
import { readRestart } from './start-anew'

/** Long enough that quick steps through a song are kept once. */
const PAUSE = 500
/** After a rest: the key that was pressed comes first. */
const SHORT_PAUSE = 50

/** This page knows what the one before it had. */
let hasAsked = false

/**
 * The programme lives in this page. Should the page crash in the middle of a service, its successor goes on with the
 * same programme at the same place, with everything that wasn't saved yet. When the program itself ended, the operator
 * is asked at the next start.
 */
export function WorkingCopies(): null {
  const { message } = App.useApp()
  const { t } = useTranslation('common')
  useEffect(() => startKeeping(), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for the page, in the language it starts with
  useEffect(() => {
    const restart = readRestart()
    const goOn = (copy: RecoveredCopy) => {
      // Drawing it has failed again and again, so it isn't drawn before the operator says so.
      if (restart && restart.inARow > 1) {
        useFileState.setState({ unsavedWork: [{ copy, savedAt: restart.at }] })
        return
      }
      restoreWorkingCopy(copy)
      // The screens have shown it all the time.
      resumeHall(copy.hall)
      goOnEditing(copy)
      // It may have made room for a programme that couldn't be drawn, and nobody is to be asked about it twice.
      workingCopy.keep(readWorkingCopy())
      void workingCopy.forgetSetAside(copy.mark)
    }
    const start = async () => {
      const copy = await workingCopy.recover().finally(() => {
        hasAsked = true
      })
      // After a crash of this page the screens go on with what the last one had.
      if (!copy) void tellPlan()
      if (copy && copy.document.program.length > 0) goOnWithoutWelcome()
      // A file that was handed over meanwhile is what the operator wants to see.
      if (copy && useProgramStore.getState().program.length === 0) goOn(copy)
      if (restart?.opened) message.error(t('titleBar.notDrawn', { name: fileNameOf(restart.opened) }))
      else if (restart) message.warning(t('titleBar.drawnAnew'))
    }
    const logFailure = (error: unknown) =>
      console.error('[editor] the programme could not be brought back:', error)
    const started = start().catch(logFailure)
    const ask = () => Promise.all([started, whenFirstFileIsOpen]).then(askAboutLeftWork).catch(logFailure)
    void ask()
    takeSermonsAfter(started)
    return useAuthStore.subscribe(({ user }, before) => {
      if (user?.id === before.user?.id) return
      // Nobody reads out the name of a stranger's file.
      useFileState.setState({ setAside: null, leftWork: null })
      void ask()
    })
  }, [])
  return null
}

function startKeeping(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastKept: unknown[] = []
  let keptAt = 0
  const keep = () => {
    clearTimeout(timer)
    timer = undefined
    // The empty programme of a page that still starts must not take the place of what the page before has left.
    if (!hasAsked) return keepSoon()
    // What couldn't be drawn is kept nowhere else: the empty programme behind the question must not replace it.
    if (useFileState.getState().unsavedWork.some(({ isLeft }) => !isLeft)) return
    const copy = readWorkingCopy()
    const parts = [
      copy.currentIndex,
      copy.hall,
      copy.widgetStates,
      copy.isDirty,
      copy.filePath,
      copy.cloudFile,
      copy.editingSlideId,
      copy.isUnasked,
      useFormDrafts.getState(),
      useProjectorStore.getState().statuses,
      ...Object.values(copy.document),
    ]
    if (parts.every((part, index) => part === lastKept[index])) return
    lastKept = parts
    keptAt = performance.now()
    workingCopy.keep(copy)
  }
  const keepSoon = () => {
    timer ??= setTimeout(keep, performance.now() - keptAt > PAUSE ? SHORT_PAUSE : PAUSE)
  }
  const followProgramme = (now: ProgramStore, before: ProgramStore) => {
    // The program may end right after a save. An opened programme, though, has to be drawn before it is trusted.
    if (now.program === before.program && now.isDirty !== before.isDirty) queueMicrotask(keep)
    else keepSoon()
  }
  const keepLast = () => timer !== undefined && keep()
  addEventListener('pagehide', keepLast)
  const stops = [
    useProgramStore.subscribe(followProgramme),
    useCloudFileStore.subscribe(keepSoon),
    useFormDrafts.subscribe(keepSoon),
    useTypedTitle.subscribe(keepSoon),
    useProjectorStore.subscribe(keepSoon),
    workingCopy.onLastEditWanted(() => {
      // A name that is just being typed counts as it stands, like after a click elsewhere.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      keepLast()
      // What a save is just putting into its file has no need to be asked about at the next start.
      savesToEnd().then(() => {
        keep()
        workingCopy.confirmLastEdit()
      })
    }),
  ]
  return () => {
    clearTimeout(timer)
    removeEventListener('pagehide', keepLast)
    for (const stop of stops) stop()
  }
}
