import type { Film, Films, RecoveredFilms } from '../../bridge/records/film'
import type { Slide, VideoPlaybackState, VideoSlide } from '../../bridge/records/program'
import type { ProgramMark } from '../../bridge/records/program-mark'
import { letFilmRun, measureWay, tellFilm } from '../../bridge/running-film'
import { clamp, layOver, mapList, sameJson, without, withoutMissing } from './plain-data'

/** What the hall sees, as far as films have to know. */
interface Seen {
  readonly mark: ProgramMark
  readonly slide?: Slide
}

/** Another version of the service may have come from a phone, with the same ids: its films are others. */
const keyOf = (mark: ProgramMark, { id }: Slide) => `${mark} ${id}`

export function findFilm(films: Films, mark: ProgramMark, slide: VideoSlide): Film {
  const film = films[keyOf(mark, slide)]
  return film?.filePath === slide.filePath ? film : beginFilm(slide)
}

type Settings = Pick<VideoPlaybackState, 'volume' | 'playbackRate' | 'muted'>

/** An item without a stored state is silent, so that nothing bursts out in a service. */
function readSettings({ playbackState }: VideoSlide): Settings {
  const stored: Partial<VideoPlaybackState> = playbackState ?? {}
  return {
    volume: stored.volume ?? 1,
    playbackRate: stored.playbackRate || 1,
    muted: stored.muted ?? true,
  }
}

function beginFilm(slide: VideoSlide): Film {
  const { filePath, playbackState, duration } = slide
  return {
    filePath,
    since: 0,
    state: {
      isPlaying: false,
      currentTime: 0,
      duration: playbackState?.duration || duration || 0,
      ...readSettings(slide),
    },
  }
}

/** The film as it is by now. One that has run out waits at its end. */
export const readFilm = ({ state, since }: Film, now: number): VideoPlaybackState =>
  letFilmRun(state, now - since)

export const steerFilm = (
  films: Films,
  mark: ProgramMark,
  slide: VideoSlide,
  wish: Partial<VideoPlaybackState>,
  now: number,
): Films => ({ ...films, [keyOf(mark, slide)]: steer(findFilm(films, mark, slide), wish, now) })

function steer(film: Film, wish: Partial<VideoPlaybackState>, now: number): Film {
  const before = readFilm(film, now)
  const state = { ...before, ...withoutMissing(wish) }
  // Started at its end, it begins anew, as players do.
  const hasEnded = before.duration > 0 && before.currentTime >= before.duration
  const currentTime = wish.isPlaying && hasEnded ? (wish.currentTime ?? 0) : state.currentTime
  const isInHand = wish.isPlaying !== undefined || wish.currentTime !== undefined
  return {
    ...(isInHand ? without(film, 'isInterrupted') : film),
    state: { ...state, currentTime: clamp(currentTime, 0, state.duration || Number.POSITIVE_INFINITY) },
    since: now,
  }
}

// ---- On the wall ----

/** The film that the hall has before it, or had when its screens went dark. */
export const findFilmOnAir = (films: Films, hall: Seen | null): Film | undefined =>
  hall?.slide?.type === 'video' ? findFilm(films, hall.mark, hall.slide) : undefined

/** What the hall sees, with its film where it is by now. */
export function withFilm<Hall extends Seen>(hall: Hall, films: Films, now: number): Hall {
  const film = findFilmOnAir(films, hall)
  return film
    ? { ...hall, slide: { ...hall.slide, playbackState: tellFilm(readFilm(goOn(film, now), now)) } }
    : hall
}

const goOn = (film: Film, now: number): Film =>
  film.isInterrupted ? steer(film, { isPlaying: true }, now) : film

/**
 * The hall turns from one item to another: a film stands meanwhile, and goes on when it is shown again. One that has run
 * out is at its beginning then.
 */
export function followHall(films: Films, before: Seen | null, hall: Seen | null, now: number): Films {
  const isSame = before?.mark === hall?.mark && before?.slide?.id === hall?.slide?.id
  const left = isSame ? undefined : findFilmOnAir(films, before)
  const shown = findFilmOnAir(films, hall)
  if (!left && !shown) return films
  const next = { ...films }
  if (before?.slide && left) next[keyOf(before.mark, before.slide)] = leaveFilm(left, now)
  if (hall?.slide && shown) next[keyOf(hall.mark, hall.slide)] = goOn(shown, now)
  return next
}

function leaveFilm(film: Film, now: number): Film {
  const { isPlaying, currentTime, duration } = readFilm(film, now)
  if (duration > 0 && currentTime >= duration) return steer(film, BEGINNING, now)
  return isPlaying ? { ...steer(film, { isPlaying: false }, now), isInterrupted: true } : film
}

// ---- In the programme ----

/** Of items whose films have been steered since: the settings that they had before. */
const chosen = new WeakMap<Slide, Settings>()

/**
 * What was chosen in the item's form. Whoever turns a film down in the middle of a service changes the item with it, but
 * has no work to save.
 */
export const findChosenSettings = (slide: VideoSlide): Settings => chosen.get(slide) ?? readSettings(slide)

/** The item with its film in another state that nobody has chosen in the form. `from`: whose settings it goes on with. */
export function withFilmState(
  slide: VideoSlide,
  playbackState: VideoPlaybackState,
  from: VideoSlide = slide,
): VideoSlide {
  const steered = { ...slide, playbackState }
  chosen.set(steered, findChosenSettings(from))
  return steered
}

const changeFilms = (films: Films, change: (film: Film) => Film): Films =>
  Object.fromEntries(Object.entries(films).map(([key, film]) => [key, change(film)]))

/** Also the items have their films where they are by now: as they are saved, and found again after the power has gone. */
export const noteFilms = (
  { program, mark }: { readonly program: readonly Slide[]; readonly mark: ProgramMark },
  films: Films,
  now: number,
) => ({
  films,
  program: mapList(program, (slide) => {
    if (slide.type !== 'video' || !films[keyOf(mark, slide)]) return slide
    const playbackState = layOver(slide.playbackState, readFilm(findFilm(films, mark, slide), now))
    return playbackState === slide.playbackState ? slide : withFilmState(slide, playbackState)
  }),
})

const BEGINNING = { isPlaying: false, currentTime: 0 } as const

/**
 * Nobody watches any more. The film that people had before them stands there, for screens that were closed by mistake. All
 * others were tried, and wait at their beginning.
 */
export const stopFilms = (films: Films, hall: Seen | null, now: number): Films =>
  changeFilms(films, (film) =>
    steer(film, film === findFilmOnAir(films, hall) ? { isPlaying: false } : BEGINNING, now),
  )

/** A film as it is stored, at its beginning. */
export const rewindFilm = (slide: Slide): Slide =>
  slide.type === 'video' ? withFilmState(slide, { ...slide.playbackState, ...BEGINNING }) : slide

/** All films of a programme wait at their beginning, also those that ran or were tried. */
export function rewindFilms(films: Films, mark: ProgramMark, program: readonly Slide[], now: number): Films {
  const touched = program.filter((slide) => slide.type === 'video' && films[keyOf(mark, slide)])
  return touched.reduce(
    (rewound, slide) => steerFilm(rewound, mark, slide as VideoSlide, BEGINNING, now),
    films,
  )
}

/** What was chosen in an item's form holds from then on, also for a film that runs. */
export function takeSettings(
  films: Films,
  mark: ProgramMark,
  before: Slide,
  item: Slide,
  now: number,
): Films {
  if (before.type !== 'video' || item.type !== 'video' || !films[keyOf(mark, item)]) return films
  const { volume, muted, playbackRate } = item.playbackState
  const chosen = { volume, muted, playbackRate }
  return sameJson(layOver(before.playbackState, chosen), before.playbackState)
    ? films
    : steerFilm(films, mark, item, chosen, now)
}

// ---- For the next page of this window ----

/** To be read by a page that has another clock. Only what the hall watches runs on without this one. */
export const packFilms = (films: Films, hall: Seen | null, now: number): Films =>
  changeFilms(films, (film) => {
    const state = readFilm(film, now)
    const isPlaying = state.isPlaying && film === findFilmOnAir(films, hall)
    return { ...film, state: { ...state, isPlaying }, since: 0 }
  })

export const unpackFilms = ({ films, onAir }: RecoveredFilms, now: number): Films =>
  changeFilms(films, (film) => {
    if (!film.state.isPlaying) return { ...film, since: now }
    if (!onAir) return { ...film, state: { ...film.state, isPlaying: false }, since: now }
    return { ...film, state: without(onAir, 'toldAt'), since: now - measureWay(onAir) }
  })
