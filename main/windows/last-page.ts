import type { ProjectionData, VideoPlaybackState, WidgetRuntimeState } from '../../bridge/records'
import { letFilmRun } from '../../bridge/running-film'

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

  takeVideoState(videoState: VideoPlaybackState): void {
    if (this.data?.type === 'video') this.show({ ...this.data, videoState })
  }

  takeWidgetState(widgetId: string, state: WidgetRuntimeState): void {
    if (!this.data) return
    this.data = { ...this.data, widgetStates: { ...this.data.widgetStates, [widgetId]: state } }
  }

  read(): ProjectionData | undefined {
    if (!this.data?.videoState) return this.data
    const videoState = letFilmRun(this.data.videoState, performance.now() - this.filmSeen)
    return { ...this.data, videoState }
  }
}
