import type { TemplateEntry } from '../../program/actions/running-order'
import { useProgramStore } from '../../program/store'
import { decideFile, noteNothingToLose } from './saved-content'
import { hasChanges } from './set-aside'
import { changeProgram } from './take-over'
import { readWorkingCopy } from './unsaved-work'

/** An empty programme without a file. It asks nothing, as the keys for it are not pressed by accident. */
export function startNewProgram(): void {
  void changeProgram(() => useProgramStore.getState().clearProgram())
}

/** Lays out a running order for somebody who hasn't asked for anything to be replaced: it is a programme of its own. */
export function startFromTemplate(entries: readonly TemplateEntry[]): void {
  void changeProgram(() => {
    const { clearProgram, loadTemplate, markClean } = useProgramStore.getState()
    clearProgram()
    loadTemplate(entries, true)
    // Its places are nobody's work until somebody changes one.
    markClean()
  })
}

/** Lays it out in the programme at hand, beside what is there already or in its place. */
export function loadTemplate(entries: readonly TemplateEntry[], replace: boolean): void {
  const before = readWorkingCopy()
  const { loadTemplate } = useProgramStore.getState()
  loadTemplate(entries, replace)
  if (replace) decideFile()
  const isItsOwn = !before.filePath && !before.cloudFile && (replace || before.document.program.length === 0)
  if (isItsOwn && !hasChanges(before)) noteNothingToLose()
}
