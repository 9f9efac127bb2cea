import type { SermonProjectionType, SlideType } from './program'
import type { PartialSlideStyle, SlideStyle } from './style'

export interface SyncServerStatus {
  readonly isRunning: boolean
  readonly port: number
  /** where phones find the service; null while it is stopped */
  readonly serverUrl: string | null
  readonly connectedClients: number
  /** whose projected pages phones show; the built-in one for those that have chosen none */
  readonly followedOutputs: readonly string[]
  /** empty when phones need none */
  readonly password: string
}

/** An output as phones see it. */
export interface SyncProfile {
  readonly id: string
  readonly name: string
  readonly canvasWidth: number
  readonly canvasHeight: number
}

/** What a phone asks the editor to do. Only the field of its action is set. */
export interface SyncControlMessage {
  readonly action:
    | 'next'
    | 'prev'
    | 'goto'
    | 'video-play'
    | 'video-pause'
    | 'video-seek'
    | 'video-volume'
    | 'video-rate'
  readonly targetIndex?: number
  /** the item that the phone has before it; absent for one that only sees the wall */
  readonly slideId?: string
  /** the output whose pages the phone counts; absent for those that the operator has before them */
  readonly profileId?: string
  /** seconds */
  readonly seekTime?: number
  /** 0 to 1 */
  readonly volume?: number
  readonly playbackRate?: number
}

/** The whole item that the hall sees, for phones in preview mode. While no screen is open it is the operator's. */
export interface PreviewState {
  /** absent from a computer with an older version */
  readonly slideId?: string
  readonly slideType: SlideType
  readonly slideTitle: string
  readonly content: string | null
  readonly style: SlideStyle
  /** position inside the item */
  readonly currentIndex: number
  readonly totalSlides: number
  readonly items: readonly PreviewItem[] | null
  /** Bible items: HTML of the screen shown, and its heading */
  readonly currentFrameContent?: string
  readonly currentFrameTitle?: string
  readonly sermonManuscript?: string
  /** whether the sermon has something more to show in either direction: a page that isn't hidden, or a point */
  readonly sermonSteps?: { readonly back: boolean; readonly on: boolean }
  readonly sermonOutline?: readonly SermonOutlineEntry[]
  readonly sermonProjectionItems?: readonly SermonProjectionItem[]
}

export interface PreviewItem {
  readonly index: number
  readonly content: string
  readonly label?: string
  readonly style?: PartialSlideStyle
}

export interface SermonOutlineEntry {
  readonly level: 1 | 2
  readonly text: string
  readonly projectionIndex: number
  /** the service passes over its page */
  readonly hidden?: boolean
}

export interface SermonProjectionItem {
  readonly index: number
  readonly projectionType: SermonProjectionType
  readonly title?: string
  readonly content?: string
  readonly items?: readonly string[]
  readonly verseRef?: string
  /** the service passes over it */
  readonly hidden?: boolean
}
