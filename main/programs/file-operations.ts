/*
 * Lets the user choose where a programme is saved or which one is opened, and turns failures into
 * return values with a progress record. Both saving dialogs lead through `askAndSave` to
 * `saveProgramDirect`, which also serves callers that know the path already. Opening goes from the
 * dialog to `loadPackage`. Nothing is remembered between calls, so the caller has to keep the
 * returned path for its next save.
 */
import { getNextSundayDateString } from '../../bridge/next-sunday'
import type { FileProgress, OpenedProgram, ProgramDocument } from '../../bridge/records'
import { describe, say } from '../../bridge/say'
import { type BrowserWindow, dialog } from '../../shell'
import { noteVersion } from './old-files'
import { QZ_PACKAGE } from './package-format'
import { loadPackage } from './package-reader'
import { type PackageOptions, type SendProgress, savePackage } from './package-writer'

/**
 * The extension stands without its dot here, while `QZ_PACKAGE.EXTENSION` brings its own.
 */
const PROGRAM_FILES = [{ name: 'Selvane 流程单', extensions: ['qz'] }]

/** Answers the path, or false after a failure, which the last progress record explains. */
export async function saveProgramDirect(
  programme: ProgramDocument,
  targetPath: string,
  options: PackageOptions = {},
  onProgress?: SendProgress,
): Promise<string | false> {
  try {
    // Has to be awaited inside the `try`: otherwise the path would be answered before the file is
    // written, and a rejection would get past the `catch`.
    await savePackage(programme, targetPath, options, onProgress)
    return targetPath
  } catch (error) {
    console.error('保存流程单失败:', error)
    onProgress?.({ stage: 'error', percent: 0, ...say('save-failed', { reason: describe(error) }) })
    return false
  }
}

export function saveProgramAs(
  programme: ProgramDocument,
  parentWindow: BrowserWindow,
  options: PackageOptions = {},
  onProgress?: SendProgress,
  defaultPath?: string | null,
): Promise<string | false> {
  // With `||` an empty path counts as none, just like null and undefined, and the dated name is
  // proposed.
  const proposed = defaultPath || proposeFileName()
  return askAndSave('另存为', proposed, programme, parentWindow, options, onProgress)
}

export function saveProgram(
  programme: ProgramDocument,
  parentWindow: BrowserWindow,
  options: PackageOptions = {},
  onProgress?: SendProgress,
): Promise<string | false> {
  // The proposal is a bare file name, so a full path from the dialog differs from it and
  // `askAndSave` notes the version of the chosen file.
  return askAndSave('保存流程单', proposeFileName(), programme, parentWindow, options, onProgress)
}

async function askAndSave(
  title: string,
  defaultPath: string,
  programme: ProgramDocument,
  parentWindow: BrowserWindow,
  options: PackageOptions,
  onProgress: SendProgress | undefined,
): Promise<string | false> {
  const choice = await dialog.showSaveDialog(parentWindow, { title, defaultPath, filters: PROGRAM_FILES })
  // Cancelling gives false as a failure does, but sends no record; a caller can tell the two apart
  // only by that.
  if (choice.canceled || !choice.filePath) return false
  // Whoever has chosen another file to be replaced was asked about it, whoever has saved it last.
  if (choice.filePath !== defaultPath) await noteVersion(choice.filePath, options.mark)
  // Comes after `noteVersion`, which has to see the chosen file before the save replaces it.
  return saveProgramDirect(programme, choice.filePath, options, onProgress)
}

/** Answers null when the dialog was cancelled or the file can't be read; the last progress record tells which. */
export async function loadProgram(
  parentWindow: BrowserWindow,
  onProgress?: SendProgress,
): Promise<OpenedProgram | null> {
  const choice = await dialog.showOpenDialog(parentWindow, {
    title: '打开流程单',
    filters: PROGRAM_FILES,
    properties: ['openFile'],
  })
  // Undefined when the list is empty, as it is after cancelling; the next line covers both.
  const filePath = choice.filePaths[0]
  if (choice.canceled || !filePath) return null
  try {
    // Without this `await` the caller would get a promise as its programme, and a damaged file
    // would reject outside the `try`.
    return { program: await loadPackage(filePath, onProgress), filePath }
  } catch (error) {
    console.error('加载流程单失败:', error)
    onProgress?.(describeLoadFailure(error))
    return null
  }
}

/**
 * Exported so that files opened without this dialog can be reported with the same record.
 */
export const describeLoadFailure = (error: unknown): FileProgress => ({
  stage: 'error',
  percent: 0,
  ...say('open-failed', { reason: describe(error) }),
})

/**
 * A function rather than a fixed text, so that a program left running for days still proposes the
 * coming date.
 */
const proposeFileName = () => getNextSundayDateString() + QZ_PACKAGE.EXTENSION
