import { create } from 'zustand'

interface SermonWindow {
  readonly isOpen: boolean
  /** the item that is written there; null for a sermon that has none yet */
  readonly slideId: string | null
  /** it was opened for a new sermon, and goes on with that */
  readonly isNew: boolean
}

export const CLOSED: SermonWindow = { isOpen: false, slideId: null, isNew: false }

/** The form for sermons comes and goes with its tab, the window for writing stays. */
export const useSermonWindow = create<SermonWindow>(() => CLOSED)
