/*
 * Answers what pages ask about backgrounds, pictures and files on this computer, mostly by
 * dropping the page event and passing the other arguments to the resource, file and reader
 * modules. Paths picked in a dialog, or found behind an object in the page, go through
 * noteChosenFiles before the page gets them. Imports of backgrounds and of clipboard pictures also
 * carry a reporter bound to the calling page, which pushes their progress there while the call is
 * still running.
 */
import type {
  backgroundAnalysis,
  backgrounds,
  givenFiles,
  imageImport,
  resourceFolders,
} from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { push } from '../../bridge/push'
import type { BackgroundImportProgress } from '../../bridge/records'
import { BrowserWindow, dialog, type OpenDialogOptions, type WebContents } from '../../shell'
import { analyzeBackground } from '../ai/background-analysis'
import { getAIConfig, setAIConfig } from '../ai/image-analysis-config'
import { getKnownHosts, noteChosenFiles } from '../files/chosen-files'
import { readDigests } from '../files/file-hash'
import { findNewAddresses } from '../files/file-versions'
import { getResourcePath } from '../own-folders'
import { read } from '../reader/readers'
import {
  deleteUserResource,
  importBackgroundImage,
  importBackgroundVideo,
  importClipboardImage,
} from '../resources/import'
import { getBackgroundImages, getBackgroundResources, getBackgroundVideos } from '../resources/listing'
import { refuseHugePicture } from '../resources/media-facts'
import {
  getResourceMetadata,
  resetResourceMetadata,
  setResourceFavorite,
  updateResourceMetadata,
} from '../resources/metadata'
import { getUserResourcePath } from '../resources/resource-paths'
import { getSmallPicture } from '../resources/small-pictures'
import { getEditorWindow } from '../windows/current-editor'
import { changing } from './catalogue'

/**
 * Shared by selectBackgroundFile and selectImageFiles, so that both dialogs offer the same kinds
 * of picture.
 */
const IMAGE_FILES = { name: '图片文件', extensions: ['jpg', 'jpeg', 'png', 'gif', 'webp'] }
const VIDEO_FILES = { name: '视频文件', extensions: ['mp4', 'webm', 'mov'] }

/**
 * Both functions stand here unwrapped. Handlers receive the page event first, so a first parameter
 * added to either would be given that event.
 */
export const resourceFolderHandlers: Handlers<typeof resourceFolders> = {
  getResourcePath,
  getUserResourcePath,
}

/**
 * Imports and deletion are wrapped in `changing` from the catalogue module; metadata edits and
 * favourites are called directly.
 */
export const backgroundHandlers: Handlers<typeof backgrounds, WebContents> = {
  getBackgroundImages,
  getBackgroundVideos,
  // A filter that is null or left out becomes an empty object, and a null sort becomes undefined.
  getBackgroundResources: (_page, filter, sort) => getBackgroundResources(filter ?? {}, sort ?? undefined),
  getResourceMetadata: (_page, resourceId) => getResourceMetadata(resourceId),
  updateResourceMetadata: (_page, resourceId, metadata) => updateResourceMetadata(resourceId, metadata),
  resetResourceMetadata: (_page, resourceId) => resetResourceMetadata(resourceId),
  setResourceFavorite: (_page, resourceId, isFavorite) => setResourceFavorite(resourceId, isFavorite),
  importBackgroundImage: changing(({ sender }, filePath, isForShow) =>
    importBackgroundImage(filePath, reportTo(sender), isForShow),
  ),
  importBackgroundVideo: changing(({ sender }, filePath) =>
    importBackgroundVideo(filePath, reportTo(sender)),
  ),
  deleteUserResource: changing((_page, resourceId, isInUse) => deleteUserResource(resourceId, isInUse)),
  selectBackgroundFile: async (_page, type) => {
    const options =
      type === 'image'
        ? { title: '选择背景图片', filters: [IMAGE_FILES] }
        : { title: '选择背景视频', filters: [VIDEO_FILES] }
    // A cancelled dialog yields an empty list, whose first entry is undefined; the page gets null
    // instead.
    return (await chooseFiles({ ...options, properties: ['openFile'] }))[0] ?? null
  },
}

export const backgroundAnalysisHandlers: Handlers<typeof backgroundAnalysis> = {
  analyzeBackground: (_page, imagePath) => analyzeBackground(imagePath),
  getAIConfig,
  setAIConfig: (_page, config) => setAIConfig(config),
}

export const imageImportHandlers: Handlers<typeof imageImport, WebContents> = {
  selectImageFiles: async () => {
    // `as const` keeps the literal types that the dialog options ask for; without it both entries
    // would widen to plain strings.
    const properties = ['openFile', 'multiSelections'] as const
    const paths = await chooseFiles({ title: '选择图片', filters: [IMAGE_FILES], properties })
    // Some stay where they are, and are shown from there.
    for (const path of paths) await refuseHugePicture(path)
    // The check's result is not looked at, so refuseHugePicture can stop the selection only by
    // throwing. One refused picture then fails the whole call, and the page gets none of the
    // paths, not even those checked before it.
    return paths
  },
  importClipboardImage: ({ sender }, image) => importClipboardImage(image, reportTo(sender)),
}

export const givenFileHandlers: Handlers<typeof givenFiles, WebContents> = {
  // The known hosts are read anew for each check and sent along with the stored programme.
  checkProgram: (_page, stored) => read('checkProgram', { data: stored, reach: getKnownHosts() }),
  getPathOf: async ({ sender }, globalName) => {
    // JSON.stringify quotes and escapes the name, so it stays a single property key whatever
    // characters it holds: a"b becomes globalThis["a\"b"].
    const path = await sender.getFilePath(`globalThis[${JSON.stringify(globalName)}]`)
    // noteChosenFiles works on lists, so the one path goes in as a list and the first entry comes
    // back out.
    return path ? noteChosenFiles([path])[0] : null
  },
  getSmallPicture: (_page, address) => getSmallPicture(address),
  findNewAddresses: (_page, addresses) => findNewAddresses(addresses),
  getDigests: (_page, paths) => readDigests(paths),
}

async function chooseFiles(options: OpenDialogOptions): Promise<string[]> {
  // The dialog belongs to the editor window if there is one, else to the window in focus; with
  // neither, the owner is null.
  const owner = getEditorWindow() ?? BrowserWindow.getFocusedWindow()
  // Callers get the list that noteChosenFiles returns, not the dialog's own, so a new file picker
  // should come through here as well.
  return noteChosenFiles((await dialog.showOpenDialog(owner, options)).filePaths)
}

/** To the page that asked, and to no other. */
const reportTo = (page: WebContents) => (progress: BackgroundImportProgress) => {
  // The outer call fixes the page when an import begins; this inner function then runs for each
  // report.
  push(page, 'onBackgroundImportProgress', progress)
}
