import { useEffect } from 'react'
import type { RecoveredCopy, WorkingCopy } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { useProgramStore } from '../../program/store'
import { clearUndoHistory } from '../../program/undo'
import { joinCountdowns } from '../../slides'
import { reclaimLock } from '../cloud/use-lock-keeping'
import { mayGoOnWithProgramme } from './start-anew'

/** Long enough that quick steps through a song are kept once. */
const PAUSE = 500

/**
 * The programme lives in this page. Should the page crash in the middle of a service, its successor goes on with the
 * same programme at the same place, with everything that wasn't saved yet.
 */
export function useWorkingCopy(): void {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let lastKept: unknown[] = []
    const keep = () => {
      timer = undefined
      const copy = readWorkingCopy()
      const parts = [
        copy.currentIndex,
        copy.widgetStates,
        copy.isDirty,
        copy.filePath,
        copy.cloudFile,
        ...Object.values(copy.document),
      ]
      if (parts.every((part, index) => part === lastKept[index])) return
      lastKept = parts
      workingCopy.keep(copy)
    }
    const keepSoon = () => {
      timer ??= setTimeout(keep, PAUSE)
    }
    const stops = [useProgramStore.subscribe(keepSoon), useCloudFileStore.subscribe(keepSoon)]

    workingCopy.recover().then(
      (copy) => {
        // A file that was handed over meanwhile is what the operator wants to see.
        const isFree = useProgramStore.getState().program.length === 0
        if (copy && isFree && mayGoOnWithProgramme()) restoreWorkingCopy(copy)
      },
      (error) => console.error('[editor] the programme could not be brought back:', error),
    )
    return () => {
      clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [])
}

function readWorkingCopy(): WorkingCopy {
  const state = useProgramStore.getState()
  const { program, defaultStyle, profiles, displayAssignments, globalWidgets } = state
  return {
    document: { program, defaultStyle, profiles, displayAssignments, globalWidgets },
    currentIndex: state.currentIndex,
    activeProfileId: state.activeProfileId,
    widgetStates: state.widgetStates,
    filePath: state.currentFilePath,
    cloudFile: useCloudFileStore.getState().currentCloudFile,
    isDirty: state.isDirty,
  }
}

/** Nothing is rewound or converted on the way: it never left the program. */
function restoreWorkingCopy({ document, filePath, cloudFile, countdowns, ...position }: RecoveredCopy): void {
  const widgetStates = { ...position.widgetStates, ...joinCountdowns(countdowns) }
  useProgramStore.setState({ ...document, ...position, widgetStates, currentFilePath: filePath })
  useCloudFileStore.getState().setCurrentCloudFile(cloudFile)
  if (cloudFile) void reclaimLock(cloudFile)
  clearUndoHistory()
}
