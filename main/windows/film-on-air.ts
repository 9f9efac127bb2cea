import type { Films, ProjectionData, RecoveredFilms, ToldFilm } from '../../bridge/records'
import { letFilmRun } from '../../bridge/running-film'

let film: ToldFilm | undefined
/** when it was in that state, by a clock that nobody sets */
let since = 0

/** The operator, a phone or a page turn has changed what becomes of it. */
export function noteFilm(state: ToldFilm | undefined): void {
  film = state
  since = performance.now()
}

/** Behind a black screen a film runs on. */
export function notePageOfFilm(page: ProjectionData | null): void {
  if (page) noteFilm(page.type === 'video' ? page.videoState : undefined)
}

/** The film that people watch, for whoever joins them: a page only tells where it was when the page was sent. */
export const readFilmOnAir = (): ToldFilm | undefined => film && letFilmRun(film, performance.now() - since)

/** Of the editor's page, which may be lost. */
let kept: Films = {}

export function keepFilms(films: Films): void {
  kept = films
}

export const recoverFilms = (): RecoveredFilms => ({ films: kept, onAir: readFilmOnAir() })
