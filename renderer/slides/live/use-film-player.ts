import { type RefObject, useEffect } from 'react'
import type { VideoPlaybackState } from '../../../bridge/records/program'
import { letFilmRun } from '../../../bridge/running-film'

/** A running player may be this far from its film, in seconds, before a jump disturbs less than the difference. */
const DRIFT = 1
/** On phones nobody hears the jump. */
const SILENT_DRIFT = 0.5
/** What two screens side by side may differ without anybody seeing it. */
const CLOSE = 0.1
/** Where a film stands, nobody sees or hears a small jump: there all show the same picture. */
const SAME_PICTURE = 0.01

/** A player that can't keep up would fall behind further with every jump. */
const PAUSE_BETWEEN_JUMPS = 10_000
/** Nobody hears that a film runs this much faster for a moment. */
const HASTE = 0.08
const SILENT_HASTE = 0.25

interface ShownFilm {
  readonly state: Partial<VideoPlaybackState>
  /** when it was in that state, as `performance.now` counts */
  readonly since: number
}

/** Takes a player to where its film is by the clock, and keeps it there. No player leads the others. */
export function useFilmPlayer(
  player: RefObject<HTMLVideoElement | null>,
  film: ShownFilm | undefined,
  isSilent = false,
): void {
  useEffect(() => {
    const video = player.current
    if (!video || !film) return
    const read = () => letFilmRun(film.state, performance.now() - film.since)
    const drift = isSilent ? SILENT_DRIFT : DRIFT
    follow(video, read(), drift)

    let lastJump = Number.NEGATIVE_INFINITY
    const keepUp = () => {
      const { isPlaying, currentTime = 0, playbackRate = 1 } = read()
      if (!isPlaying || video.seeking) return
      const delay = currentTime - video.currentTime
      if (Math.abs(delay) > drift && performance.now() - lastJump > PAUSE_BETWEEN_JUMPS) {
        lastJump = performance.now()
        video.currentTime = currentTime
        return
      }
      const isHurrying = video.playbackRate !== playbackRate
      const isThere = Math.abs(delay) < (isHurrying ? CLOSE / 3 : CLOSE)
      const haste = isThere ? 0 : Math.sign(delay) * (video.muted ? SILENT_HASTE : HASTE)
      video.playbackRate = playbackRate * (1 + haste)
    }
    /** To open the file has taken its time. */
    const join = () => {
      const { isPlaying, currentTime = 0 } = read()
      if (isPlaying && Math.abs(currentTime - video.currentTime) > CLOSE)
        video.currentTime = currentTime + CLOSE
    }
    video.addEventListener('loadeddata', join)
    video.addEventListener('timeupdate', keepUp)
    return () => {
      video.removeEventListener('loadeddata', join)
      video.removeEventListener('timeupdate', keepUp)
    }
  }, [player, film, isSilent])
}

/** Whatever a state leaves out stays as it is. */
function follow(player: HTMLVideoElement, state: Partial<VideoPlaybackState>, drift: number): void {
  const { volume, playbackRate, currentTime, isPlaying } = state
  if (volume !== undefined) player.volume = Math.min(1, Math.max(0, volume))
  if (playbackRate) player.playbackRate = playbackRate
  if (isPlaying === false && !player.paused) player.pause()
  const nearby = isPlaying === false && player.readyState > 0 ? SAME_PICTURE : drift
  if (currentTime !== undefined && Math.abs(player.currentTime - currentTime) > nearby) {
    player.currentTime = currentTime
  }
  // At its end a player would begin anew.
  if (isPlaying && player.paused && !player.ended) {
    // Refused while the file loads or is missing: it then starts by itself, or shows black.
    player.play().catch(() => undefined)
  }
}
