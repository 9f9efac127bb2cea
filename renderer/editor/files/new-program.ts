import { useCloudFileStore } from '../../cloud/cloud-file'
import type { TemplateEntry } from '../../program/actions/running-order'
import { useProgramStore } from '../../program/store'
import { endOldProgram } from './file-state'

/** An empty programme without a file. It asks nothing, as the keys for it are not pressed by accident. */
export function startNewProgram(): void {
  useProgramStore.getState().clearProgram()
  endOldProgram()
}

/**
 * Lays out a running order for somebody who hasn't asked for anything to be replaced. What was open keeps its file: the
 * next save looks for a place of its own.
 */
export function startFromTemplate(entries: readonly TemplateEntry[]): void {
  const { loadTemplate, setCurrentFilePath } = useProgramStore.getState()
  loadTemplate(entries, true)
  setCurrentFilePath(null)
  useCloudFileStore.getState().clearCurrentCloudFile()
}
