import { registerAllHandlers } from '../../bridge/handlers'
import { ipcMain } from '../../shell'
import { authHandlers, networkHandlers, uploadHandlers } from '../cloud/handlers'
import { cloudUploadService } from '../cloud/uploads/upload-service'
import { ensureResourceInSpace } from '../resources/space-resources'
import { arrangementHandlers } from './arrangement'
import { catalogueHandlers, relayDownloadProgress, spaceResourceHandlers } from './catalogue'
import { chatHandlers } from './chat'
import { displayHandlers } from './displays'
import { fontHandlers } from './fonts'
import { documentImportHandlers, videoImportHandlers } from './import'
import { localNetworkHandlers } from './local-network'
import { openedFileHandlers } from './opened-files'
import { createCloudProgramHandlers, programFileHandlers } from './programs'
import { projectionHandlers } from './projection'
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
import { workingCopyHandlers } from './working-copy'

/** Called once, before the first window exists: the shell refuses a second handler on a channel. */
export function registerIpcHandlers(): void {
  registerAllHandlers(ipcMain, {
    projection: projectionHandlers,
    displays: displayHandlers,
    system: systemHandlers,
    network: networkHandlers,
    openedFiles: openedFileHandlers,
    sermon: sermonHandlers,
    programFiles: programFileHandlers,
    cloudPrograms: createCloudProgramHandlers({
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
  })
  relayDownloadProgress()
}
