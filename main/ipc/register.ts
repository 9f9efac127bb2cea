/*
 * Connects the groups of functions that pages may call to the shell's ipcMain, in one table handed
 * to registerAllHandlers. Registration goes through inPlainWords, so a handler runs inside that
 * wrapper, and an error it throws passes through explainFileError on its way back to the page. The
 * groups come from the neighbouring modules; only the cloud programme group is built here, because
 * it takes its two dependencies as arguments. The relay of download progress is started last,
 * apart from the table.
 */
import { type IpcMain, registerAllHandlers } from '../../bridge/handlers'
import { ipcMain, type WebContents } from '../../shell'
import { cloudUploadService } from '../cloud/uploads/upload-service'
import { explainFileError } from '../files/file-errors'
import { ensureResourceInSpace } from '../resources/space-resources'
import { arrangementHandlers } from './arrangement'
import { authHandlers } from './auth'
import { catalogueHandlers, relayDownloadProgress, spaceResourceHandlers } from './catalogue'
import { chatHandlers } from './chat'
import { displayHandlers } from './displays'
import { fontHandlers } from './fonts'
import { documentImportHandlers, videoImportHandlers } from './import'
import { localNetworkHandlers } from './local-network'
import { networkHandlers } from './network'
import { openedFileHandlers } from './opened-files'
import { createCloudProgramHandlers, programFileHandlers } from './programs'
import { openOutputHandlers, projectionHandlers } from './projection'
import {
  backgroundAnalysisHandlers,
  backgroundHandlers,
  givenFileHandlers,
  imageImportHandlers,
  resourceFolderHandlers,
} from './resources'
import { scriptureHandlers } from './scripture'
import { secretHandlers } from './secrets'
import { sermonDeskHandlers, sermonHandlers } from './sermon'
import { songHandlers } from './songs'
import { systemHandlers } from './system'
import { updaterHandlers } from './updater'
import { uploadHandlers } from './uploads'
import { workingCopyHandlers } from './working-copy'

/** What the system says of a file in its own words, pages hear in the operator's. */
const inPlainWords: IpcMain<WebContents> = {
  on: ipcMain.on,
  // Listeners added with `on` go through unchanged; only handlers that answer a call are wrapped.
  handle: (channel, handler) =>
    ipcMain.handle(channel, async (event, ...args) => {
      try {
        // The await matters: without it a promise that rejects later would already have left this
        // try block, and the page would get the error unexplained.
        return await handler(event, ...args)
      } catch (error) {
        // Thrown, not returned, so that the call still fails for the page.
        throw explainFileError(error)
      }
    }),
}

/** Called once, before the first window exists: the shell refuses a second handler on a channel. */
export function registerIpcHandlers(): void {
  registerAllHandlers(inPlainWords, {
    projection: projectionHandlers,
    displays: displayHandlers,
    system: systemHandlers,
    network: networkHandlers,
    openedFiles: openedFileHandlers,
    sermon: sermonHandlers,
    programFiles: programFileHandlers,
    cloudPrograms: createCloudProgramHandlers({
      // A function, so that the upload service is first asked for when the folder is needed, not
      // while the handlers are being registered.
      getUploadCacheDir: () => cloudUploadService().getCacheDir(),
      ensureResourceInSpace,
    }),
    documentImport: documentImportHandlers,
    videoImport: videoImportHandlers,
    imageImport: imageImportHandlers,
    localNetwork: localNetworkHandlers,
    scripture: scriptureHandlers,
    songs: songHandlers,
    arrangement: arrangementHandlers,
    resourceFolders: resourceFolderHandlers,
    backgrounds: backgroundHandlers,
    backgroundAnalysis: backgroundAnalysisHandlers,
    catalogue: catalogueHandlers,
    spaceResources: spaceResourceHandlers,
    fonts: fontHandlers,
    auth: authHandlers,
    uploads: uploadHandlers,
    chat: chatHandlers,
    updater: updaterHandlers,
    secrets: secretHandlers,
    givenFiles: givenFileHandlers,
    workingCopy: workingCopyHandlers,
    sermonDesk: sermonDeskHandlers,
    openOutputs: openOutputHandlers,
  })
  relayDownloadProgress()
}
