import type { ToldFilm } from './film'
import type { SermonProjectionType, SermonVerseRef, SlideType, VideoOverlay } from './program'
import type { SlideStyle } from './style'
import type { Widget, WidgetStates } from './widgets'

/**
 * What one output shows right now. Built whole after every step; optional fields are left out rather than
 * null, and stand in this order, because outputs compare payloads as text to see what changed.
 */
export interface ProjectionData {
  readonly type: SlideType
  readonly title: string
  readonly content: string
  readonly style: SlideStyle
  /** absent for the built-in output, which lays its page out on the display */
  readonly canvasWidth?: number
  readonly canvasHeight?: number
  readonly slideIndex?: number
  readonly totalSlides?: number
  readonly sectionLabel?: string
  readonly teleprompter?: TeleprompterPreview
  readonly imageUrl?: string
  readonly videoUrl?: string
  readonly videoState?: ToldFilm
  readonly videoOverlay?: VideoOverlay
  readonly sermonProjectionType?: SermonProjectionType
  readonly sermonVerseRef?: SermonVerseRef
  readonly sermonImagePath?: string
  readonly sermonImageCaption?: string
  readonly sermonReveal?: SermonReveal
  readonly widgets?: readonly Widget[]
  readonly widgetStates?: WidgetStates
}

export interface TeleprompterPreview {
  readonly nextContent: string
  readonly previewLines: number
  /** percent */
  readonly previewOpacity: number
  readonly separator: string
}

export interface SermonReveal {
  readonly enabled: boolean
  readonly items: readonly string[]
  readonly revealedCount: number
}
