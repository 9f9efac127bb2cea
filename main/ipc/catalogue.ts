import type { catalogue, spaceResources } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getAccessToken } from '../cloud/auth'
import { requireAccessToken } from '../cloud/platform-request'
import {
  cancelCloudResourceDownload,
  clearAllCloudBackgrounds,
  deleteCloudResource,
  downloadCatalogResource,
} from '../resources/catalog-downloads'
import { syncResources } from '../resources/catalog-sync'
import { downloadCloudResource, resolveCloudResourceFromCache } from '../resources/cloud-cache'
import { ensureCloudResourcesTable, getCloudResources } from '../resources/cloud-rows'
import { downloadManager } from '../resources/download-manager'
import {
  deleteSpaceBackground,
  saveSpaceBackgroundMetadata,
  syncSpaceBackgrounds,
  uploadUserBackground,
} from '../resources/space-backgrounds'
import { deleteStylePreset, saveStylePreset } from '../resources/style-presets'
import { pushToEditor } from '../windows/current-editor'

export const catalogueHandlers: Handlers<typeof catalogue> = {
  syncCheckResources: async () => syncResources(await getAccessToken().catch(() => null)),
  syncDownloadResource: (_page, resourceId) => downloadCatalogResource(resourceId),
  syncCancelDownload: (_page, resourceId) => cancelCloudResourceDownload(resourceId),
  syncGetCloudResources: (_page, type) => {
    ensureCloudResourcesTable()
    return getCloudResources(type ?? undefined)
  },
  syncDeleteCloudResource: (_page, resourceId) => deleteCloudResource(resourceId),
  syncClearAllCloudBackgrounds: clearAllCloudBackgrounds,
}

export const spaceResourceHandlers: Handlers<typeof spaceResources> = {
  resolveCloudResource: async (_page, reference, accessToken, platformUrl) =>
    (await resolveCloudResourceFromCache(reference)) ??
    downloadCloudResource(reference, accessToken, platformUrl),
  uploadUserBg: (_page, filePath, spaceId) => uploadUserBackground(filePath, spaceId),
  syncSpaceBackgrounds: async (_page, spaceId) => syncSpaceBackgrounds(spaceId, await requireAccessToken()),
  syncSaveBgMetadata: (_page, backgroundId, spaceId, metadata) =>
    saveSpaceBackgroundMetadata(backgroundId, spaceId, metadata),
  deleteUserSpaceBg: (_page, backgroundId, spaceId) => deleteSpaceBackground(backgroundId, spaceId),
  saveBgStylePreset: (_page, backgroundId, preset) => saveStylePreset(backgroundId, preset),
  deleteBgStylePreset: (_page, backgroundId, preset) => deleteStylePreset(backgroundId, preset),
}

/** The editor shows every download of the catalogue, whichever window has asked for it. */
export function relayDownloadProgress(): void {
  downloadManager.on('progress', (progress) => pushToEditor('onSyncDownloadProgress', progress))
}
