import { useEffect } from 'react'
import type { SermonSavePayload } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { programAPI } from '../../system/program'
import { sermonAPI } from '../../system/sermon'
import { includesOriginals } from '../files/originals'

/** Puts a saved sermon into the running order; one that has no item yet, or no longer, gets a new one. */
function takeSermon({ slideId, ...saved }: SermonSavePayload): void {
  const programme = useProgramStore.getState()
  const sermon = { ...saved, manuscriptMeta: saved.manuscriptMeta ?? undefined, currentProjectionIndex: 0 }
  if (slideId && programme.program.some((slide) => slide.id === slideId)) {
    programme.updateSlide(slideId, sermon)
    return
  }
  programme.addSlide({ type: 'sermon', ...sermon })
  const added = useProgramStore.getState().program.at(-1)
  if (added) sermonAPI.notifySlideId(added.id)
}

/** What the preacher writes reaches the running order and, when the programme has a file, that file. */
export function useSermonSaves(): void {
  useEffect(
    () =>
      sermonAPI.onWindowSave(async (payload) => {
        takeSermon(payload)
        const { currentFilePath, getProgram, markClean, program } = useProgramStore.getState()
        if (!currentFilePath) return
        const saved = await programAPI.saveDirect(getProgram(), currentFilePath, {
          includeOriginals: includesOriginals(program),
        })
        // An edit made while the file was being written isn't in it.
        if (saved && useProgramStore.getState().program === program) markClean()
      }),
    [],
  )
}
