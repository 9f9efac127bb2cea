/*
 * Lets pages run the service for phones and hand it what to show. State flows from page to
 * service, once for all and once by profile id, and null is a valid projection. The members can
 * have names as short as `start` because they stay out of `church`, where such names could
 * collide.
 */
import type { PreviewNews } from '../phones/preview-changes'
import type { ProjectionData, SyncControlMessage, SyncProfile, SyncServerStatus } from '../records'
import { push, request } from './rows'

/** The service that phones connect to; pages reach it as `sync`. */
export const localNetwork = {
  start: request<(port?: number, password?: string) => SyncServerStatus>('SYNC_START'),
  stop: request<() => void>('SYNC_STOP'),
  getStatus: request<() => SyncServerStatus>('SYNC_GET_STATUS'),
  setPassword: request<(password: string) => void>('SYNC_SET_PASSWORD'),
  updateProjectorState: request<(data: ProjectionData | null) => void>('SYNC_UPDATE_PROJECTOR'),
  updatePreviewState: request<(news: PreviewNews) => void>('SYNC_UPDATE_PREVIEW'),
  updateProjectorStateForProfile: request<(profileId: string, data: ProjectionData | null) => void>(
    'SYNC_UPDATE_PROJECTOR_FOR_PROFILE',
  ),
  /** Changes are what the output has otherwise than the preview for all. */
  updatePreviewStateForProfile: request<(profileId: string, news: PreviewNews) => void>(
    'SYNC_UPDATE_PREVIEW_FOR_PROFILE',
  ),
  updateProfiles: request<(profiles: readonly SyncProfile[]) => void>('SYNC_UPDATE_PROFILES'),
}

/**
 * The opposite direction, from phones to the page. It stands apart because it is spread into
 * `church`, not `sync`; moving it would change where pages find it and both member counts.
 */
export const phoneControl = {
  onSyncControl: push<[message: SyncControlMessage]>('SYNC_CONTROL'),
}
