import { create } from 'zustand'
import type { FileProgress, OpenedProgram } from '../../../bridge/records'

interface FileState {
  readonly saving: boolean
  readonly loading: boolean
  readonly saveProgress: FileProgress | null
  /** the dialog that asks about source documents */
  readonly saveModalOpen: boolean
  readonly saveAsMode: boolean
  readonly includeOriginals: boolean
  /** an opened programme that waits for the answer where to go on */
  readonly pendingOpen: OpenedProgram | null
}

/** One for the window: whichever screen starts to save or open, all of them know it. */
export const useFileState = create<FileState>(() => ({
  saving: false,
  loading: false,
  saveProgress: null,
  saveModalOpen: false,
  saveAsMode: false,
  includeOriginals: false,
  pendingOpen: null,
}))
