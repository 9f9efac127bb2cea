/*
 * Gives pages what they can't do themselves: open an address outside the program, adjust their own
 * window, and save a file from the web to a place the user picks. The download answers with the
 * path or with false, and reports a failure separately to the editor window.
 */
import { writeFile } from 'node:fs/promises'
import type { system } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { say } from '../../bridge/say'
import { BrowserWindow, dialog, shell, type WebContents } from '../../shell'
import { explainFileError } from '../files/file-errors'
import { replaceSafely } from '../files/replace-safely'
import { isWebAddress } from '../files/temporary-files'
import { readWebFile } from '../resources/read-web-file'
import { untilAppEnds } from '../until-app-ends'
import { getEditorWindow, pushToEditor } from '../windows/current-editor'
import { setTitleBarOverlay } from '../windows/page-window'

/**
 * URL.protocol is lower case and ends with the colon, so "MAILTO:" is matched as "mailto:". The
 * anchors keep longer schemes that merely contain one of these from passing.
 */
const externalScheme = /^(https?|mailto):$/

export const systemHandlers: Handlers<typeof system, WebContents> = {
  /** Any other address could start a program on this computer. */
  openExternal: async (_page, address) => {
    // canParse comes first because new URL throws on text that is no address. A refused address is
    // dropped without an error to the page.
    if (URL.canParse(address) && externalScheme.test(new URL(address).protocol))
      await shell.openExternal(address)
  },
  setTitleBarOverlay: ({ sender }, colors) =>
    setTitleBarOverlay(BrowserWindow.fromWebContents(sender), colors),
  setFullScreen: ({ sender }, isFullScreen) =>
    BrowserWindow.fromWebContents(sender)?.setFullScreen(isFullScreen),
  downloadFileToDisk: async (_page, address, suggestedName) => {
    const editor = getEditorWindow()
    if (!editor) return false
    const { filePath } = await dialog.showSaveDialog(editor, {
      title: '保存文件',
      defaultPath: suggestedName,
      filters: suggestedName.endsWith('.qz') ? [{ name: 'Selvane 流程单', extensions: ['qz'] }] : undefined,
    })
    // A cancelled dialog and an address that isn't on the web give the same answer.
    if (!filePath || !isWebAddress(address)) return false
    try {
      await replaceSafely(filePath, (file) => writeFile(file, readWebFile(address)))
      return filePath
    } catch (error) {
      console.error('下载文件到磁盘失败:', (error as Error).message)
      // This error ends here, so the wrapper around all handlers never sees it, and it has to be
      // explained on the spot.
      const explained = explainFileError(error)
      // The page can't tell this answer from a cancelled dialog, and a film takes long enough to be forgotten.
      if (!untilAppEnds.aborted) {
        // Getting the same error object back means that no plainer words were found for it; a
        // general message takes its place.
        const reason = explained === error ? say('download-broke-off') : explained
        pushToEditor('onSaveProgress', { stage: 'error', percent: 0, ...say('save-failed', { reason }) })
      }
      return false
    }
  },
}
