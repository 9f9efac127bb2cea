import { resolve } from 'node:path'
import { push } from '../bridge/push'
import type { OpenedProgram } from '../bridge/records'
import type { WebContents } from '../shell'
import { describeLoadFailure } from './programs/file-operations'
import { loadPackage } from './programs/package-reader'
import { prepareReader } from './reader/readers'
import { addRecentFile } from './recent-files'
import { getEditorWindow, pushToEditor } from './windows/current-editor'

/** A programme file that reached the program before the editor's page could take it. */
let pendingFilePath: string | null = null

/** The editor's page once it has asked for its pending file; before that it doesn't listen for others either. */
let listeningPage: WebContents | undefined

/** The file being read for the editor, which takes the one asked for last. */
let opening: string | null = null

export function isQZFile(path: string): boolean {
  return path.toLowerCase().endsWith('.qz')
}

/** The first programme file of a command line that was given in `folder`. */
export function getQZFileFromArgs(args: readonly string[], folder: string): string | null {
  const file = args.find(isQZFile)
  return file === undefined ? null : resolve(folder, file)
}

/** Opens a file that the system or a second launch hands over: at once, or as soon as the editor can take it. */
export function openHandedOverFile(filePath: string): void {
  const page = getEditorWindow()?.webContents
  if (page && page === listeningPage) void loadAndSendFile(filePath)
  else {
    pendingFilePath = filePath
    prepareReader()
  }
}

/** The file that has been waiting for the editor's page. Each is answered once, whether it can be read or not. */
export async function takePendingFile(page: WebContents): Promise<OpenedProgram | null> {
  listeningPage = page
  const filePath = pendingFilePath
  pendingFilePath = null
  if (!filePath) return null
  opening = filePath
  try {
    const program = await loadPackage(filePath, (progress) => push(page, 'onLoadProgress', progress))
    return opening === filePath ? { program, filePath } : null
  } catch (error) {
    console.error('加载待打开文件失败:', (error as Error).message)
    push(page, 'onLoadProgress', describeLoadFailure(error))
    return null
  } finally {
    endOpening(filePath)
  }
}

async function loadAndSendFile(filePath: string): Promise<void> {
  // Whoever clicks twice would see the programme come again, over what has been changed in it meanwhile.
  if (filePath === opening) return
  opening = filePath
  try {
    const program = await loadPackage(filePath, (progress) => pushToEditor('onLoadProgress', progress))
    if (opening !== filePath) return
    addRecentFile(filePath)
    pushToEditor('onFileOpened', { program, filePath })
  } catch (error) {
    console.error('打开文件失败:', (error as Error).message)
    pushToEditor('onLoadProgress', describeLoadFailure(error))
  } finally {
    endOpening(filePath)
  }
}

function endOpening(filePath: string): void {
  if (opening === filePath) opening = null
}
