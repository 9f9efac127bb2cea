import type { SermonFile, SermonSaveOutcome } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { sameJson } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { fileNameOf } from '../../system/file-name'
import { useFileState } from '../files/file-state'
import { savesToEnd } from '../files/running-saves'
import { isItemSafe } from '../files/saved-content'
import { useSermonWindow } from './sermon-window'

let told: SermonFile | undefined

/** Tells the window for sermons where the words written there are, also when somebody has pressed for it. */
export function tellSermonFile(outcome?: SermonSaveOutcome): void {
  const { isOpen, slideId } = useSermonWindow.getState()
  if (!isOpen) return
  const path = useProgramStore.getState().currentFilePath
  const name = path ? fileNameOf(path) : (useCloudFileStore.getState().currentCloudFile?.fileName ?? null)
  const file = { name, holdsSermon: name !== null && slideId !== null && isItemSafe(slideId) }
  if (!outcome && sameJson(file, told)) return
  told = file
  workingCopy.tellSermonFile(file, outcome)
}

/** A save that is under way makes no news for the moment that it takes. */
const PATIENCE_MS = 1000

/** Whatever is done here counts: an edit that is undone, a save of the operator's, or another name for the file. */
export function followFile(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tellSoon = () => {
    if (!useSermonWindow.getState().isOpen) return
    timer ??= setTimeout(async () => {
      await Promise.race([savesToEnd(), new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))])
      timer = undefined
      tellSermonFile()
    })
  }
  const stores = [useProgramStore, useSermonWindow, useCloudFileStore, useFileState]
  const stops = stores.map((store) => store.subscribe(tellSoon))
  return () => {
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
