import type { UpdateDownloadProgress, UpdateInfo } from '../records'
import type { Sentence } from '../say'
import { message, push, request } from './rows'

/** Newer versions of the program; pages reach it as `updater`. */
export const updater = {
  /** What comes of it arrives as pushes; null when this build has no updates. */
  checkForUpdates: request<() => unknown>('CHECK_FOR_UPDATES'),
  downloadUpdate: request<() => void>('DOWNLOAD_UPDATE'),
  installUpdate: request<() => void>('INSTALL_UPDATE'),
  /** from the editor's page, once it is drawn: a new version is kept from then on */
  confirmStart: message<() => void>('CONFIRM_START'),
  getAppVersion: request<() => string>('GET_APP_VERSION'),
  onCheckingForUpdate: push('CHECKING_FOR_UPDATE'),
  onUpdateAvailable: push<[update: UpdateInfo]>('UPDATE_AVAILABLE'),
  onUpdateNotAvailable: push<[current: UpdateInfo]>('UPDATE_NOT_AVAILABLE'),
  onDownloadProgress: push<[progress: UpdateDownloadProgress]>('DOWNLOAD_PROGRESS'),
  onUpdateDownloaded: push<[update: UpdateInfo]>('UPDATE_DOWNLOADED'),
  onUpdateError: push<[message: string, said?: Sentence]>('UPDATE_ERROR'),
}
