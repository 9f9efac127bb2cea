import type { system } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { BrowserWindow, dialog, shell, type WebContents } from '../../shell'
import { replaceSafely, untilProgramEnds } from '../files/replace-safely'
import { isWebAddress } from '../files/temporary-files'
import { getEditorWindow } from '../windows/current-editor'
import { setTitleBarOverlay } from '../windows/page-window'

const externalScheme = /^(https?|mailto):$/

export const systemHandlers: Handlers<typeof system, WebContents> = {
  /** Any other address could start a program on this computer. */
  openExternal: async (_page, address) => {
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
    if (!filePath || !isWebAddress(address)) return false
    try {
      await download(address, filePath)
      return filePath
    } catch (error) {
      console.error('下载文件到磁盘失败:', (error as Error).message)
      return false
    }
  },
}

async function download(address: string, filePath: string): Promise<void> {
  const response = await fetch(address, { signal: untilProgramEnds })
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  await replaceSafely(filePath, async (file) => {
    // Each piece is written behind the last one.
    for await (const piece of response.body ?? []) await file.writeFile(piece)
  })
}
