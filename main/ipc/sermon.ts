/*
 * Serves the sermon window: opening and closing it, keeping its drafts, fetching its pictures, and
 * reading or writing the manuscript as a Markdown file. Most calls go straight to the window and
 * draft modules. The two Markdown handlers do their work here, with a dialog over the calling
 * page's window, and answer null when the user cancels.
 */
import { dirname } from 'node:path'
import type { sermon, sermonDesk } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { BrowserWindow, dialog, type WebContents } from '../../shell'
import { noteChosenFiles } from '../files/chosen-files'
import { keepPastedPicture } from '../files/pasted-pictures'
import { replaceSafely } from '../files/replace-safely'
import { fetchWebPicture } from '../files/web-pictures'
import { read } from '../reader/readers'
import { saveSermon } from '../unsaved/sermon-drafts'
import { getEditorWindow } from '../windows/current-editor'
import {
  confirmSermonClose,
  createSermonWindow,
  fillLateSermonPage,
  keepSermonDrafts,
  notifySermonSlideId,
} from '../windows/sermon-window'

const markdownFilter = [{ name: 'Markdown', extensions: ['md'] }]

export const sermonHandlers: Handlers<typeof sermon, WebContents> = {
  openSermonWindow: (_page, data) => createSermonWindow(data),
  saveSermonToProgram: (_page, payload, wish) => saveSermon(payload, wish),
  sermonWindowCloseReady: ({ sender }) => confirmSermonClose(sender),
  notifySermonSlideId: (_page, slideId, draftId) => notifySermonSlideId(slideId, draftId),
  // A page that sends no separate text for other folders has the same content written everywhere.
  saveSermonMarkdown: async ({ sender }, content, suggestedPath, contentElsewhere = content) => {
    const { filePath } = await dialog.showSaveDialog(windowOf(sender), {
      title: '保存讲章',
      defaultPath: suggestedPath || 'sermon.md',
      filters: markdownFilter,
    })
    if (!filePath) return null
    // The folder decides which text is written, not the file name. With /a/talk.md suggested,
    // saving as /a/new.md writes content, and saving as /b/talk.md writes contentElsewhere. A
    // suggestion without a folder counts as ".", which doesn't match the full path of a chosen
    // file.
    const text = dirname(filePath) === dirname(suggestedPath) ? content : contentElsewhere
    await replaceSafely(filePath, (file) => file.writeFile(text))
    return filePath
  },
  openSermonMarkdown: async ({ sender }) => {
    const { filePaths } = await dialog.showOpenDialog(windowOf(sender), {
      title: '打开讲章',
      filters: markdownFilter,
      properties: ['openFile'],
    })
    // Its pictures lie beside it.
    const [filePath] = noteChosenFiles(filePaths)
    // After a cancelled dialog the list is empty and filePath undefined, so nothing is read.
    return filePath ? { content: await read('readManuscript', filePath), filePath } : null
  },
}

export const sermonDeskHandlers: Handlers<typeof sermonDesk, WebContents> = {
  startListening: ({ sender }) => fillLateSermonPage(sender),
  keepDraft: ({ sender }, draft, left) => keepSermonDrafts(sender, draft, left),
  fetchPicture: (_page, address, isAsked) => fetchWebPicture(address, isAsked),
  keepPastedPicture: (_page, address) => keepPastedPicture(address),
}

function windowOf(page: WebContents): BrowserWindow | null {
  // A page that belongs to no window falls back to the editor's; the result is null if that is
  // missing too.
  return BrowserWindow.fromWebContents(page) ?? getEditorWindow()
}
