/*
 * Serves the list of recent files, the file waiting to be opened and the link between the app and
 * its file type.
 */
import type { openedFiles } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import type { WebContents } from '../../shell'
import { checkQzFileAssociation, fixQzFileAssociation, openQzAssociationSettings } from '../file-association'
import { takePendingFile } from '../opened-files'
import { addRecentFile, clearRecentFiles, getRecentFiles, removeRecentFile } from '../recent-files'

export const openedFileHandlers: Handlers<typeof openedFiles, WebContents> = {
  getRecentFiles,
  addRecentFile: (_page, filePath) => addRecentFile(filePath),
  removeRecentFile: (_page, filePath) => removeRecentFile(filePath),
  clearRecentFiles,
  // The sender is passed on, so the waiting file is looked up for the page that asks.
  getPendingFile: ({ sender }) => takePendingFile(sender),
  checkQzFileAssociation,
  fixQzFileAssociation,
  // Waits for the settings to open but answers with nothing, whatever the call returns.
  openQzAssociationSettings: async () => {
    await openQzAssociationSettings()
  },
}
