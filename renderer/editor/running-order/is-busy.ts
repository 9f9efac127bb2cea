import { useProgramStore } from '../../program/store'

/** While an item is written or changed, the running order waits. */
export function isBusy(): boolean {
  const { editingSlideId, creationDraft } = useProgramStore.getState()
  return editingSlideId !== null || creationDraft !== null
}
