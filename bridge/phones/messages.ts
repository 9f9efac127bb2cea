import * as v from 'valibot'
import type { PreviewState, ProjectionData, SyncProfile, VideoPlaybackState } from '../records'
import type { WidgetRuntimeState } from '../records/widgets'
import type { PreviewChanges } from './preview-changes'

/** A value of another kind counts as left out: the rest of the message still holds. */
const lenient = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.optional(schema), undefined)

const number = lenient(v.pipe(v.number(), v.finite()))

/**
 * What phones may say: the type of each message, and what comes with it. Anybody in the network can write here, so the
 * service reads every message through this table.
 *
 * - `auth` is answered by `auth_result`, and when the password was right by `profiles_list` and a page.
 * - `subscribe` is answered by the page that the phone follows from now on.
 * - `control` isn't answered: the next page shows what it has done.
 */
export const phoneMessages = {
  auth: v.object({ password: v.fallback(v.nullable(v.string()), null) }),
  subscribe: v.object({
    mode: v.fallback(v.picklist(['projector', 'preview']), 'projector'),
    /** absent: the pages that belong to no output */
    profileId: lenient(v.string()),
    /** Of a preview it has got it only needs `preview_change`. Pages of earlier versions don't know that. */
    takesChanges: lenient(v.boolean()),
  }),
  control: v.object({
    /** The editor leaves alone what it doesn't know. */
    action: v.string(),
    targetIndex: lenient(v.pipe(v.number(), v.integer())),
    /** the item of the preview that was touched: another one that is there by now stays as it is */
    slideId: lenient(v.string()),
    /** seconds */
    seekTime: number,
    /** 0 to 1 */
    volume: number,
    playbackRate: number,
  }),
}

export type PhoneMessageType = keyof typeof phoneMessages
export type PhoneMessageBody<Type extends PhoneMessageType> = v.InferOutput<(typeof phoneMessages)[Type]>

/** A phone's message as it is sent. */
export type PhoneMessage = {
  [Type in PhoneMessageType]: { readonly type: Type } & Readonly<PhoneMessageBody<Type>>
}[PhoneMessageType]

export type ViewMode = PhoneMessageBody<'subscribe'>['mode']

/** What the service tells phones. */
export type ServiceMessage =
  | { readonly type: 'auth_required' }
  | { readonly type: 'auth_result'; readonly success: boolean; readonly error?: string }
  | { readonly type: 'error'; readonly message: string }
  | { readonly type: 'profiles_list'; readonly profiles: readonly SyncProfile[] }
  | { readonly type: 'projector_update'; readonly data: ProjectionData | null }
  | { readonly type: 'preview_update'; readonly data: PreviewState | null }
  | { readonly type: 'preview_change'; readonly data: PreviewChanges }
  | { readonly type: 'video_state_update'; readonly data: VideoPlaybackState }
  | { readonly type: 'widget_state_update'; readonly data: WidgetUpdate }

export interface WidgetUpdate {
  readonly widgetId: string
  readonly state: WidgetRuntimeState
  /** ms for which a countdown has been running already; absent when it begins now */
  readonly runningFor?: number
}
