/*
 * Gives the starting values for a slide's look, the next-section strip and a film's playback, the
 * whole style being put together from the text, layout and transition constants by reference.
 */
import type { TeleprompterConfig, VideoPlaybackState } from './program'
import type { LayoutStyle, SlideStyle, TextStyle, TransitionStyle } from './style'

export const DEFAULT_TEXT_STYLE: TextStyle = {
  fontFamily: 'Microsoft YaHei',
  fontSize: 48,
  color: '#ffffff',
  letterSpacing: 2,
  lineHeight: 1.6,
  textShadow: { enabled: true, color: 'rgba(0, 0, 0, 0.8)', blur: 4, offsetX: 2, offsetY: 2 },
  textStroke: { enabled: false, color: '#000000', width: 1 },
}

export const DEFAULT_LAYOUT: LayoutStyle = {
  horizontalAlign: 'center',
  verticalAlign: 'center',
  paddingTop: 48,
  paddingBottom: 48,
  paddingLeft: 64,
  paddingRight: 64,
}

export const DEFAULT_TRANSITION: TransitionStyle = {
  enabled: true,
  type: 'fade',
  duration: 250,
  easing: 'ease-out',
}

/**
 * Spreading this copies the top level alone: `text`, `layout` and `transition` stay shared with
 * the constants above, so replace them rather than write into them.
 */
export const DEFAULT_STYLE: SlideStyle = {
  background: null,
  text: DEFAULT_TEXT_STYLE,
  layout: DEFAULT_LAYOUT,
  transition: DEFAULT_TRANSITION,
}

/** What a profile starts from when its strip with the next section is first switched on. */
export const DEFAULT_TELEPROMPTER_CONFIG: TeleprompterConfig = {
  enabled: false,
  previewLines: 2,
  previewOpacity: 50,
  separator: '─── 下一段 ───',
}

/**
 * The freeze is shallow, which is enough while every field is a plain value; a changed state needs
 * a new object.
 */
export const DEFAULT_VIDEO_PLAYBACK_STATE: VideoPlaybackState = Object.freeze({
  isPlaying: false,
  currentTime: 0,
  duration: 0,
  volume: 1,
  playbackRate: 1,
  muted: false,
})
