/*
 * Connects the requests about catalogue resources and space backgrounds to the code that fetches,
 * stores and deletes them. Handlers wrapped in changing also tell the editor to refresh, whether
 * the change has worked or not. Plain lookups, single downloads and style presets go without that
 * notice. Download progress takes another way: relayDownloadProgress listens to the download
 * manager and chooses which windows hear of it.
 */
import type { catalogue, spaceResources } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getAccessToken } from '../cloud/auth'
import { requireAccessToken } from '../cloud/platform-request'
import { getBibleCatalogueId } from '../library/bible-catalogue'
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
import { broadcastToAllWindows } from '../windows/safe-send'

/**
 * For what changes the lists of backgrounds: the editor shows several of them, and whoever has made the change knows of
 * one only.
 */
export function changing<Args extends unknown[], Reply>(change: (...args: Args) => Reply | Promise<Reply>) {
  // Arguments and reply pass through unchanged. The finally block returns nothing, so a failed
  // change still rejects for the page after the editor has been told.
  return async (...args: Args): Promise<Reply> => {
    // The await inside this block matters: returning the bare promise would send the notice when
    // the change has started, not when it has ended.
    try {
      return await change(...args)
    } finally {
      // Part of it may have been done before a failure.
      pushToEditor('onSyncCatalogUpdated')
    }
  }
}

export const catalogueHandlers: Handlers<typeof catalogue> = {
  syncCheckResources: changing(async () => syncResources(await getAccessToken().catch(() => null))),
  syncDownloadResource: (_page, resourceId) => downloadCatalogResource(resourceId),
  syncCancelDownload: (_page, resourceId) => cancelCloudResourceDownload(resourceId),
  // The table is seen to before it is read. A null type from the page becomes undefined, which is
  // how getCloudResources is called without a type.
  syncGetCloudResources: (_page, type) => {
    ensureCloudResourcesTable()
    return getCloudResources(type ?? undefined)
  },
  syncDeleteCloudResource: changing((_page, resourceId) => deleteCloudResource(resourceId)),
  syncClearAllCloudBackgrounds: changing(clearAllCloudBackgrounds),
}

export const spaceResourceHandlers: Handlers<typeof spaceResources> = {
  // The cache is asked first, and only null or undefined from it leads to a download. A rejected
  // cache lookup fails the request without trying the network.
  resolveCloudResource: async (_page, reference, accessToken, platformUrl) =>
    (await resolveCloudResourceFromCache(reference)) ??
    downloadCloudResource(reference, accessToken, platformUrl),
  uploadUserBg: changing((_page, filePath, spaceId) => uploadUserBackground(filePath, spaceId)),
  syncSpaceBackgrounds: changing(async (_page, spaceId) =>
    syncSpaceBackgrounds(spaceId, await requireAccessToken()),
  ),
  syncSaveBgMetadata: changing((_page, backgroundId, spaceId, metadata) =>
    saveSpaceBackgroundMetadata(backgroundId, spaceId, metadata),
  ),
  deleteUserSpaceBg: changing((_page, backgroundId, spaceId) => deleteSpaceBackground(backgroundId, spaceId)),
  saveBgStylePreset: (_page, backgroundId, preset) => saveStylePreset(backgroundId, preset),
  deleteBgStylePreset: (_page, backgroundId, preset) => deleteStylePreset(backgroundId, preset),
}

/** The editor shows every download of the catalogue. Bible versions are chosen in the sermon window, too. */
export function relayDownloadProgress(): void {
  // Each call registers a further listener and none is taken off here, so one call serves the
  // whole run of the app.
  downloadManager.on('progress', (progress) => {
    // The comparison relies on getBibleCatalogueId putting the name it is given at the end, so
    // that the id without a name is the start of every Bible task's id.
    if (progress.taskId.startsWith(getBibleCatalogueId(''))) {
      broadcastToAllWindows('onSyncDownloadProgress', progress)
    } else pushToEditor('onSyncDownloadProgress', progress)
  })
}
