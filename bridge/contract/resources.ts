/*
 * Describes as typed rows what pages may ask about backgrounds, their analysis, cloud resources
 * and fonts, and what news reaches them unasked. `request` and `push` do no work here: they return
 * plain data with a kind, the constant and the channel derived from it. The signature in angle
 * brackets exists for the compiler alone, which works out from it what a handler takes and
 * answers. `registerHandlers` finds the handler under the row's property name, so renaming a
 * property means renaming its handler, while changing a constant moves the channel. Push rows get
 * no handler there.
 */
import type {
  BackgroundAnalysisResult,
  BackgroundFilter,
  BackgroundImportProgress,
  BackgroundResource,
  BackgroundSort,
  CloudResource,
  CloudResourceRef,
  CloudResourceType,
  DownloadProgress,
  FontImportResult,
  FontInfo,
  ImageAnalysisConfig,
  ImportedBackground,
  ResourceMetadata,
  ResourceSyncResult,
  ResourceType,
  SpaceSyncResult,
  StylePresetDraft,
  StylePresetKey,
  UploadedBackground,
} from '../records'
import { push, request } from './rows'

/**
 * Both are requests and not `value` rows, so a page waits for the reply: the signature says
 * `string`, but what arrives is a promise of one. `GET_RESOURCE_PATH` travels on
 * "get-resource-path".
 */
export const resourceFolders = {
  getResourcePath: request<() => string>('GET_RESOURCE_PATH'),
  getUserResourcePath: request<() => string>('GET_USER_RESOURCE_PATH'),
}

/**
 * The arguments are checked at compile time alone; `registerHandlers` hands the function to the
 * shell as it is, so a handler gets whatever the page sent. An optional argument that was left
 * out, such as `filter` or `isForShow`, reaches it as undefined. `Partial` lets a page send just
 * the metadata fields it wants to change. Progress of an import comes on a push of its own, apart
 * from the reply to the import request.
 */
export const backgrounds = {
  getBackgroundImages: request<() => readonly string[]>('GET_BACKGROUND_IMAGES'),
  getBackgroundVideos: request<() => readonly string[]>('GET_BACKGROUND_VIDEOS'),
  getBackgroundResources:
    request<(filter?: BackgroundFilter, sort?: BackgroundSort) => readonly BackgroundResource[]>(
      'GET_BACKGROUND_RESOURCES',
    ),
  getResourceMetadata: request<(resourceId: string) => ResourceMetadata | null>('GET_RESOURCE_METADATA'),
  updateResourceMetadata:
    request<(resourceId: string, metadata: Partial<ResourceMetadata>) => boolean>('UPDATE_RESOURCE_METADATA'),
  resetResourceMetadata: request<(resourceId: string) => boolean>('RESET_RESOURCE_METADATA'),
  setResourceFavorite: request<(resourceId: string, isFavorite: boolean) => boolean>('SET_RESOURCE_FAVORITE'),
  /** A picture for a photo show is copied, but doesn't become a background. */
  importBackgroundImage:
    request<(filePath: string, isForShow?: boolean) => ImportedBackground>('IMPORT_BACKGROUND_IMAGE'),
  importBackgroundVideo: request<(filePath: string) => ImportedBackground>('IMPORT_BACKGROUND_VIDEO'),
  /** The files of one that the programme at hand shows stay until the next start. */
  deleteUserResource: request<(resourceId: string, isInUse?: boolean) => boolean>('DELETE_USER_RESOURCE'),
  selectBackgroundFile: request<(type: ResourceType) => string | null>('SELECT_BACKGROUND_FILE'),
  onBackgroundImportProgress: push<[progress: BackgroundImportProgress]>('BACKGROUND_IMPORT_PROGRESS'),
}

/**
 * Only a leading `auth-` gets a colon, so `AI_ANALYZE_BACKGROUND` keeps its hyphens and travels on
 * "ai-analyze-background". `setAIConfig` answers nothing, yet it is a request and not a message:
 * the page can wait until the change is through and hears when it fails.
 */
export const backgroundAnalysis = {
  analyzeBackground: request<(imagePath: string) => BackgroundAnalysisResult>('AI_ANALYZE_BACKGROUND'),
  getAIConfig: request<() => ImageAnalysisConfig>('GET_AI_CONFIG'),
  setAIConfig: request<(config: Partial<ImageAnalysisConfig>) => void>('SET_AI_CONFIG'),
}

/** Published backgrounds and Bible versions, and their downloads. */
export const catalogue = {
  syncCheckResources: request<() => ResourceSyncResult>('SYNC_CHECK_RESOURCES'),
  /** the id of the download, which goes on; null for an unknown entry */
  syncDownloadResource: request<(resourceId: string) => string | null>('SYNC_DOWNLOAD_RESOURCE'),
  syncCancelDownload: request<(resourceId: string) => void>('SYNC_CANCEL_DOWNLOAD'),
  syncGetCloudResources:
    request<(type?: CloudResourceType) => readonly CloudResource[]>('SYNC_GET_CLOUD_RESOURCES'),
  onSyncDownloadProgress: push<[progress: DownloadProgress]>('SYNC_DOWNLOAD_PROGRESS'),
  syncDeleteCloudResource: request<(resourceId: string) => boolean>('SYNC_DELETE_CLOUD_RESOURCE'),
  syncClearAllCloudBackgrounds: request<() => { readonly cleared: number }>(
    'SYNC_CLEAR_ALL_CLOUD_BACKGROUNDS',
  ),
  onSyncCatalogUpdated: push('SYNC_CATALOG_UPDATED'),
}

/** Files and backgrounds in the user's cloud spaces, and the presets of published backgrounds. */
export const spaceResources = {
  /** the path of the file's copy on this computer */
  resolveCloudResource:
    request<(reference: CloudResourceRef, accessToken: string, platformUrl: string) => string>(
      'RESOLVE_CLOUD_RESOURCE',
    ),
  uploadUserBg: request<(filePath: string, spaceId: string) => UploadedBackground>('UPLOAD_USER_BG'),
  syncSpaceBackgrounds: request<(spaceId: string) => SpaceSyncResult>('SYNC_SPACE_BACKGROUNDS'),
  syncSaveBgMetadata:
    request<(backgroundId: string, spaceId: string, metadata: ResourceMetadata) => boolean>(
      'SYNC_SAVE_BG_METADATA',
    ),
  deleteUserSpaceBg: request<(backgroundId: string, spaceId: string) => boolean>('DELETE_USER_SPACE_BG'),
  /** answers the preset as the platform stored it */
  saveBgStylePreset:
    request<(backgroundId: string, preset: StylePresetDraft) => unknown>('SAVE_BG_STYLE_PRESET'),
  deleteBgStylePreset:
    request<(backgroundId: string, preset: StylePresetKey | string) => boolean>('DELETE_BG_STYLE_PRESET'),
}

/**
 * An import starts from a file path; deleting, marking and downloading go by the family name.
 * These rows are all requests, so a download of a font reports no progress here, just its final
 * boolean.
 */
export const fonts = {
  getSystemFonts: request<() => readonly FontInfo[]>('GET_SYSTEM_FONTS'),
  getCustomFonts: request<() => readonly FontInfo[]>('GET_CUSTOM_FONTS'),
  getGoogleFonts: request<() => readonly FontInfo[]>('GET_GOOGLE_FONTS'),
  importCustomFont: request<(filePath: string) => FontImportResult>('IMPORT_CUSTOM_FONT'),
  deleteCustomFont: request<(family: string) => boolean>('DELETE_CUSTOM_FONT'),
  selectFontFile: request<() => string | null>('SELECT_FONT_FILE'),
  setFontFavorite: request<(family: string, isFavorite: boolean) => boolean>('SET_FONT_FAVORITE'),
  downloadGoogleFont: request<(family: string) => boolean>('DOWNLOAD_GOOGLE_FONT'),
  /** style-sheet texts */
  getCustomFontFaces: request<() => readonly string[]>('GET_CUSTOM_FONT_FACES'),
}
