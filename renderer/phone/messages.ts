/*
 * Describes the messages between the service and phones, in both directions. The `type` field
 * tells the members of each union apart, so checking it narrows the rest. These are types only:
 * nothing here checks at run time what really arrives. Null as the data of a projector or preview
 * update means that there is nothing to show.
 */
import type {
  PreviewState,
  ProjectionData,
  SyncControlMessage,
  SyncProfile,
  VideoPlaybackState,
  WidgetRuntimeState,
} from '../../bridge/records'
import type { ViewMode } from './phone-store'

/** What the service tells phones. */
export type ServiceMessage =
  | { readonly type: 'auth_required' }
  | { readonly type: 'auth_result'; readonly success: boolean; readonly error?: string }
  | { readonly type: 'error'; readonly message: string }
  | { readonly type: 'profiles_list'; readonly profiles: readonly SyncProfile[] }
  | { readonly type: 'projector_update'; readonly data: ProjectionData | null }
  | { readonly type: 'preview_update'; readonly data: PreviewState | null }
  | { readonly type: 'video_state_update'; readonly data: VideoPlaybackState }
  | { readonly type: 'widget_state_update'; readonly data: WidgetUpdate }

/**
 * runningFor is a duration and not a moment, so the two clocks needn't agree.
 */
export interface WidgetUpdate {
  readonly widgetId: string
  readonly state: WidgetRuntimeState
  /** ms for which a countdown has been running already; absent when it begins now */
  readonly runningFor?: number
}

/** What phones may say. */
export type PhoneMessage =
  | { readonly type: 'auth'; readonly password: string }
  | { readonly type: 'subscribe'; readonly mode: ViewMode; readonly profileId?: string }
  | ({ readonly type: 'control' } & SyncControlMessage)
