import type { ProjectionData, VideoPlaybackState, WidgetRuntimeState } from '../../bridge/records'

/**
 * What a screen shows, for a window that has to start anew: the payload as it was projected, with what has happened to
 * its film and its countdowns since.
 */
export class LastPage {
  private data: ProjectionData | undefined
  /** when the film stood at the position that the payload names, by a clock that nobody sets */
  private filmSeen = 0

  show(data: ProjectionData): void {
    this.data = data
    this.filmSeen = performance.now()
  }

  clear(): void {
    this.data = undefined
  }

  takeVideoState(videoState: VideoPlaybackState): void {
    if (this.data?.type === 'video') this.show({ ...this.data, videoState })
  }

  takeWidgetState(widgetId: string, state: WidgetRuntimeState): void {
    if (!this.data) return
    this.data = { ...this.data, widgetStates: { ...this.data.widgetStates, [widgetId]: state } }
  }

  read(): ProjectionData | undefined {
    const videoState = this.data?.videoState
    if (!this.data || !videoState?.isPlaying) return this.data
    const { currentTime, playbackRate, duration } = videoState
    const position = currentTime + ((performance.now() - this.filmSeen) / 1000) * playbackRate
    return {
      ...this.data,
      videoState: { ...videoState, currentTime: duration ? Math.min(position, duration) : position },
    }
  }
}
