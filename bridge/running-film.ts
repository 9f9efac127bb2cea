import type { ToldFilm } from './records/film'
import type { VideoPlaybackState } from './records/program'

/**
 * Where a film is by now that has been left to itself for so many milliseconds since it was in that state. Every window,
 * phone and the main process reckon alike, so that nobody has to tell them the second again and again.
 */
export function letFilmRun<State extends Partial<ToldFilm>>(state: State, ms: number): State {
  const { isPlaying, currentTime, duration, playbackRate = 1 } = state
  if (!isPlaying || currentTime === undefined) return state
  const position = currentTime + (ms / 1000) * playbackRate
  const now = state.toldAt === undefined ? state : { ...state, toldAt: Date.now() }
  // Of a recording that was cut off nobody knows the end.
  if (!duration || position < duration) return { ...now, currentTime: position }
  return { ...now, currentTime: duration, isPlaying: false }
}

/** For other processes of this computer. */
export const tellFilm = (state: VideoPlaybackState): ToldFilm =>
  state.isPlaying ? { ...state, toldAt: Date.now() } : state

/** What takes longer than this has another reason: somebody has set the clock. */
const LONGEST_WAY_MS = 30_000

/** How long the news was under way: a page that still loads gets it late. */
export function measureWay({ toldAt }: ToldFilm): number {
  const ms = toldAt === undefined ? 0 : Date.now() - toldAt
  return ms > 0 && ms < LONGEST_WAY_MS ? ms : 0
}
