import type { VideoPlaybackState } from './program'

/**
 * Where a film stands. It goes on by the clock and not by a player: the hall watches it while the operator looks at other
 * items, and while the editor's page is loaded anew.
 */
export interface Film {
  /** An item that gets another file begins anew. */
  readonly filePath: string
  readonly state: VideoPlaybackState
  /** when it was in that state, as `performance.now` counts: nobody sets that clock */
  readonly since: number
  /** It ran when the hall turned to another item, and goes on when it is shown again. */
  readonly isInterrupted?: boolean
}

/**
 * The films that somebody has shown or touched since their programme was opened, by programme and item. All others stand at
 * their beginning.
 */
export type Films = Readonly<Record<string, Film>>

/** What the editor's next page finds. */
export interface RecoveredFilms {
  readonly films: Films
  /** what has become of the one that ran before the people who watch */
  readonly onAir?: ToldFilm
}

/** A film's state on its way to a screen. */
export interface ToldFilm extends VideoPlaybackState {
  /** when a running one was there, in ms since 1970 */
  readonly toldAt?: number
}
