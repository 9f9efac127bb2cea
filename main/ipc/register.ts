import { NOT_YET_SERVED, registerAllHandlers } from '../../bridge/handlers'
import { ipcMain } from '../../shell'
import { authHandlers, networkHandlers } from '../cloud/handlers'
import { displayHandlers } from './displays'
import { openedFileHandlers } from './opened-files'
import { projectionHandlers } from './projection'
import { secretHandlers } from './secrets'
import { sermonHandlers } from './sermon'
import { systemHandlers } from './system'

/** Called once, before the first window exists: the shell refuses a second handler on a channel. */
export function registerIpcHandlers(): void {
  registerAllHandlers(ipcMain, {
    projection: projectionHandlers,
    displays: displayHandlers,
    system: systemHandlers,
    network: networkHandlers,
    openedFiles: openedFileHandlers,
    sermon: sermonHandlers,
    programFiles: NOT_YET_SERVED,
    cloudPrograms: NOT_YET_SERVED,
    documentImport: NOT_YET_SERVED,
    videoImport: NOT_YET_SERVED,
    imageImport: NOT_YET_SERVED,
    localNetwork: NOT_YET_SERVED,
    scripture: NOT_YET_SERVED,
    songs: NOT_YET_SERVED,
    arrangement: NOT_YET_SERVED,
    resourceFolders: NOT_YET_SERVED,
    backgrounds: NOT_YET_SERVED,
    backgroundAnalysis: NOT_YET_SERVED,
    catalogue: NOT_YET_SERVED,
    spaceResources: NOT_YET_SERVED,
    fonts: NOT_YET_SERVED,
    auth: authHandlers,
    uploads: NOT_YET_SERVED,
    chat: NOT_YET_SERVED,
    updater: NOT_YET_SERVED,
    secrets: secretHandlers,
  })
}
