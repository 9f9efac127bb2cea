import { create } from 'zustand'
import type { Films } from '../../../bridge/records/film'
import type { VideoSlide } from '../../../bridge/records/program'
import type { ProgramMark } from '../../../bridge/records/program-mark'
import { tellFilm } from '../../../bridge/running-film'
import { findFilm, findFilmOnAir, packFilms, readFilm, unpackFilms } from '../../program/film'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { readRemainingTime } from '../../slides'
import { projectorAPI } from '../../system/projector'
import { hasWindows, isProjecting, logFailure, showNewFiles } from './on-air'
import { useProjectorStore } from './projector-store'

const programme = () => useProgramStore.getState()

/** Nobody misses more than the last second when the power goes. */
const NOTE_MS = 1000
/** A window that moves to another display is gone for a moment. */
const CLOSED_AFTER_MS = 1500

/**
 * A film sounds from one place: from a screen in the room, which is silent while it is black, and only without one from the
 * preview.
 */
export const useRoomSound = create(() => ({ isInRoom: false }))

/** As this window's last page has left them: the screens have them so, and nobody has started one. */
let recovered: Films = {}

/** Screens and phones follow the film that the hall watches, whoever steers it. */
export function keepFilmsOnAir(): () => void {
  const stops = [followScreens(), tellOfFilm(), noteRunningFilms(), keepForNextPage()]
  return () => {
    for (const stop of stops) stop()
  }
}

function tellOfFilm(): () => void {
  const read = ({ films, hall }: ProgramState) => findFilmOnAir(films, hall)
  return useProgramStore.subscribe((now, before) => {
    // A page brings along where its film is.
    const isNewPage = now.hall?.slide?.id !== before.hall?.slide?.id || now.hall?.mark !== before.hall?.mark
    if (now.films === before.films || isNewPage || !isProjecting()) return
    const [film, last] = [read(now), read(before)]
    if (!film || film === last || Object.values(recovered).includes(film)) return
    const state = readFilm(film, performance.now())
    projectorAPI.broadcastVideoState(tellFilm(state))
    // It may have been replaced while it stood on the wall, and the operator starts the one in the preview.
    const hasRun = last && readFilm(last, performance.now()).isPlaying
    if (state.isPlaying && !hasRun) showNewFiles().catch(logFailure)
  })
}

function noteRunningFilms(): () => void {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => {
    clearInterval(timer)
    timer = undefined
  }
  const areRunning = () =>
    Object.values(programme().films).some((film) => readFilm(film, performance.now()).isPlaying)
  const note = () => {
    programme().noteFilms()
    if (!areRunning()) stop()
  }
  const unsubscribe = useProgramStore.subscribe((now, before) => {
    if (now.films !== before.films && areRunning()) timer ??= setInterval(note, NOTE_MS)
  })
  return () => {
    stop()
    unsubscribe()
  }
}

/** The hall's film runs on when this page is lost, and the next one has to know of it. */
function keepForNextPage(): () => void {
  const recover = async () => {
    recovered = unpackFilms(await openOutputs.recoverFilms(), performance.now())
    useProgramStore.setState(({ films }) => ({ films: { ...films, ...recovered } }))
  }
  recover().catch(logFailure)
  return useProgramStore.subscribe(({ films, hall }, before) => {
    if (films !== before.films) openOutputs.keepFilms(packFilms(films, hall, performance.now()))
  })
}

/** Screens that were closed by mistake are soon open again, and items go on where they were. */
const SOON_MS = 60_000
let lastRun: { readonly endedAt: number; readonly state: ProgramState } | undefined

/** For the first screen, before anybody sees it: whatever was tried until then waits at its beginning. */
export function beginRun(): void {
  if (hasWindows()) return
  // Opened again at once, before anybody took the last one for closed.
  if (useRoomSound.getState().isInRoom) leave()
  begin()
}

function begin(): void {
  useRoomSound.setState({ isInRoom: true })
  const { widgetStates, mark, ...store } = programme()
  const waiting = Object.keys(widgetStates).filter((id) => {
    const state = widgetStates[id]
    return !state.isRunning || readRemainingTime(state) === 0
  })
  const isSoon = lastRun?.state.mark === mark && performance.now() - lastRun.endedAt < SOON_MS
  store.beginRun(
    waiting,
    useProjectorStore.getState().phoneOutputs.length > 0,
    isSoon ? lastRun?.state : undefined,
  )
}

/** With the last screen a film goes: its sound must not jump to the preview. */
function leave(): void {
  lastRun = { endedAt: performance.now(), state: programme() }
  programme().leaveHall()
  useRoomSound.setState({ isInRoom: false })
}

function followScreens(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const look = () => {
    const { isInRoom } = useRoomSound.getState()
    if (hasWindows()) {
      clearTimeout(timer)
      timer = undefined
      if (!isInRoom) begin()
    } else if (isInRoom) {
      timer ??= setTimeout(() => {
        timer = undefined
        leave()
      }, CLOSED_AFTER_MS)
    }
  }
  look()
  const unsubscribe = useProjectorStore.subscribe(look)
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

/** A film that was only looked at stands when the operator turns to something else, perhaps to another programme. */
export function leaveFilm(mark: ProgramMark, slide: VideoSlide): void {
  const { films, hall, steerFilm } = programme()
  const film = findFilm(films, mark, slide)
  const isWatched = isProjecting() && film === findFilmOnAir(films, hall)
  if (!isWatched && readFilm(film, performance.now()).isPlaying) steerFilm(mark, slide, { isPlaying: false })
}
