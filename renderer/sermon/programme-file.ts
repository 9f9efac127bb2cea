import { create } from 'zustand'
import type { SermonFile } from '../../bridge/records'

interface ProgrammeFileState extends SermonFile {
  /** Somebody has to say what is to be written into it. */
  readonly isUndecided: boolean
}

/** What the editor has told of the file that the sermon's programme is kept in. */
export const useProgrammeFile = create<ProgrammeFileState>(() => ({
  name: null,
  holdsSermon: true,
  isUndecided: false,
}))
