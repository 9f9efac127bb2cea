import type { ReadProgram } from '../checks/read-program'
import type {
  AuthState,
  FileAssociationFixResult,
  FileAssociationStatus,
  HandedOverProgram,
  NetworkStatus,
  OpenedProgram,
  RecentFile,
  RunningCountdown,
  SermonMarkdownFile,
  SermonSavePayload,
  SermonSaveWish,
  SermonWindowData,
  TitleBarOverlay,
} from '../records'
import { message, push, request, value } from './rows'

export const system = {
  /** "win32", "darwin", or the system's own name */
  platform: value<string>(),
  /** a language tag, or empty when the system didn't say */
  systemLanguage: value<string>('GET_SYSTEM_LANGUAGE'),
  openExternal: request<(address: string) => void>('OPEN_EXTERNAL'),
  /** of the window that asks, like the next one */
  setTitleBarOverlay: message<(colors: TitleBarOverlay) => void>('SET_TITLEBAR_OVERLAY'),
  setFullScreen: request<(isFullScreen: boolean) => void>('SET_FULLSCREEN'),
  /** the saved path, or false */
  downloadFileToDisk:
    request<(address: string, suggestedName: string) => string | false>('DOWNLOAD_FILE_TO_DISK'),
}

/** What the main process tells pages at their start; they reach them as `environment`. */
export const environment = {
  /** the cloud platform's address, the same that the main process uses */
  platformApiUrl: value<string>(),
  /** those that ran when the page started */
  countdowns: value<readonly RunningCountdown[]>(),
  /** for the editor, which then needn't ask before it shows itself; empty when it isn't known yet */
  signIn: value<AuthState | ''>(),
}

export const network = {
  getNetworkStatus: request<() => NetworkStatus>('GET_NETWORK_STATUS'),
  reportOnlineStatus: message<(online: boolean) => void>('REPORT_ONLINE_STATUS'),
  onNetworkStatusChanged: push<[status: NetworkStatus]>('NETWORK_STATUS_CHANGED'),
}

/** Files of this computer as a page has to do with them; pages reach this as `files`. */
export const givenFiles = {
  /** a programme that lay elsewhere, and what was left out of it; fails for one that can't be opened */
  checkProgram: request<(stored: unknown) => ReadProgram>('CHECK_PROGRAM'),
  /** where the File object lies that the page has stored under this global name */
  getPathOf: request<(globalName: string) => string | null>('GET_GIVEN_FILE_PATH'),
  /** where a small copy of the picture at this `file:` address lies; null when it is small itself */
  getSmallPicture: request<(address: string) => string | null>('GET_SMALL_PICTURE'),
  /** by their `file:` addresses, the new ones of files that were replaced since somebody first asked about them */
  findNewAddresses:
    request<(addresses: readonly string[]) => Readonly<Record<string, string>>>('FIND_NEW_ADDRESSES'),
  /** the same for files that hold the same; null for what can't be read */
  getDigests: request<(paths: readonly string[]) => readonly (string | null)[]>('GET_DIGESTS'),
}

/** Programme files that the system hands over or remembers. */
export const openedFiles = {
  getRecentFiles: request<() => readonly RecentFile[]>('GET_RECENT_FILES'),
  addRecentFile: request<(filePath: string) => void>('ADD_RECENT_FILE'),
  removeRecentFile: request<(filePath: string) => void>('REMOVE_RECENT_FILE'),
  clearRecentFiles: request<() => void>('CLEAR_RECENT_FILES'),
  /** the file the program was started with; answered once */
  getPendingFile: request<() => OpenedProgram | null>('GET_PENDING_FILE'),
  onFileOpened: push<[opened: HandedOverProgram]>('FILE_OPENED'),
  checkQzFileAssociation: request<() => FileAssociationStatus>('CHECK_QZ_FILE_ASSOCIATION'),
  fixQzFileAssociation: request<() => FileAssociationFixResult>('FIX_QZ_FILE_ASSOCIATION'),
  openQzAssociationSettings: request<() => void>('OPEN_QZ_ASSOCIATION_SETTINGS'),
}

/** The sermon window and the editor talk through the main process. */
export const sermon = {
  openSermonWindow: request<(data: SermonWindowData) => void>('OPEN_SERMON_WINDOW'),
  onSermonWindowLoadData: push<[data: SermonWindowData]>('SERMON_WINDOW_LOAD_DATA'),
  /** Fails when there is no editor to take it. `wish`: somebody has pressed for it. */
  saveSermonToProgram:
    request<(payload: SermonSavePayload, wish?: SermonSaveWish) => void>('SERMON_WINDOW_SAVE'),
  onSermonWindowSave: push<[payload: SermonSavePayload, wish?: SermonSaveWish]>('SERMON_WINDOW_SAVE'),
  onSermonWindowClosed: push('SERMON_WINDOW_CLOSED'),
  onSermonWindowBeforeClose: push('SERMON_WINDOW_BEFORE_CLOSE'),
  /** the sermon page has saved and may go */
  sermonWindowCloseReady: message<() => void>('SERMON_WINDOW_CLOSE_READY'),
  /** the editor holds what was saved, in the item with this id */
  notifySermonSlideId: message<(slideId: string, draftId: string) => void>('SERMON_WINDOW_SLIDE_ID_UPDATE'),
  onSermonSlideIdUpdate: push<[slideId: string, draftId: string]>('SERMON_WINDOW_SLIDE_ID_UPDATE'),
  /** `contentElsewhere`: what the file holds in another folder than the suggested one */
  saveSermonMarkdown:
    request<(content: string, suggestedPath: string, contentElsewhere?: string) => string | null>(
      'SAVE_SERMON_MARKDOWN',
    ),
  openSermonMarkdown: request<() => SermonMarkdownFile | null>('OPEN_SERMON_MARKDOWN'),
}
