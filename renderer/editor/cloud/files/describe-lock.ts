import type { TFunction } from 'i18next'
import type { CloudFileLock } from '../../../../bridge/records'
import { useAuthStore } from '../../../cloud/auth'
import { formatMoment } from './records'

const isOwn = (lock: CloudFileLock) => lock.lockedBy.id === useAuthStore.getState().user?.id

/** Whether somebody else is editing the file; with nobody signed in, everybody is somebody else. */
export const isLockedByOther = ({ lock }: { readonly lock?: CloudFileLock | null }) =>
  Boolean(lock && !isOwn(lock))

/** Who edits the file, where and until when. */
export function describeLock(lock: CloudFileLock, t: TFunction<'common'>): string {
  const device = lock.deviceName ? ` · ${lock.deviceName}` : ''
  const time = formatMoment(lock.expiresAt)
  return isOwn(lock)
    ? t('fileList.lockDescSelf', { device, time })
    : t('fileList.lockDescOther', { name: lock.lockedBy.displayName, device, time })
}
