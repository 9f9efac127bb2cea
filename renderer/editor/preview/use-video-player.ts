import { useEffect, useRef } from 'react'
import type { VideoPlaybackState, VideoSlide } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { useNewest } from '../../ui/use-newest'
import { getOnAirSince, isAnotherOnAir, isOnScreens, isProjecting } from '../outputs/on-air'

/** While the video plays, its stored position may trail by this many seconds. */
const POSITION_TOLERANCE = 0.5

/** What an item without a stored state starts from: silent, so that nothing bursts out in a service. */
function getPlaybackState({ playbackState, duration }: VideoSlide): VideoPlaybackState {
  return (
    playbackState ?? {
      isPlaying: false,
      currentTime: 0,
      duration: duration || 0,
      volume: 1,
      muted: true,
      playbackRate: 1,
    }
  )
}

/** The same, with a value for every field that the record may lack. */
export function getWorkingState(slide: VideoSlide): VideoPlaybackState {
  const { isPlaying, currentTime, duration, volume, muted, playbackRate } = getPlaybackState(slide)
  return {
    isPlaying: isPlaying ?? false,
    currentTime: currentTime ?? 0,
    duration: duration || slide.duration || 0,
    volume: volume ?? 1,
    muted: muted ?? true,
    playbackRate: playbackRate || 1,
  }
}

/** When each film’s stored position was right, by item and by a clock that nobody sets. */
const heardAt = new Map<string, number>()

/** What was on when the program died in a service. The screens open again with it, standing where it was. */
let brokenOff: string | undefined

/** For an item whose preview is about to open: a film goes on from there, and not from its beginning. */
export function goOnWith(slideId: string | undefined): void {
  brokenOff = slideId
}

/** Where a film is that runs on the screens while the player here stands still, as after a look at another item. */
function estimatePosition(slide: VideoSlide): number {
  const { currentTime, duration, playbackRate } = getWorkingState(slide)
  const since = Math.max(heardAt.get(slide.id) ?? 0, getOnAirSince())
  const elapsed = isProjecting() && since > 0 ? (performance.now() - since) / 1000 : 0
  return Math.min(currentTime + elapsed * playbackRate, duration || Number.POSITIVE_INFINITY)
}

/** The open players, by item. */
const players = new Map<string, HTMLVideoElement>()

/**
 * A phone has changed what is stored of a film that was in this state before. The player here leads, and would soon take
 * that back if it didn't go along.
 */
export function takePlayerAlong(before: VideoSlide): void {
  const { program, videoUpdateState } = useProgramStore.getState()
  const film = program.find(({ id }) => id === before.id)
  if (film?.type !== 'video') return
  const { isPlaying, currentTime, volume, playbackRate } = getWorkingState(film)
  const was = getWorkingState(before)
  const player = players.get(film.id)
  if (player) {
    player.volume = volume
    player.playbackRate = playbackRate
    if (currentTime !== was.currentTime) player.currentTime = currentTime
    if (isPlaying && !was.isPlaying) player.play().catch(() => {})
    if (!isPlaying) player.pause()
  } else if (was.isPlaying && !isPlaying) {
    videoUpdateState(film.id, { currentTime: estimatePosition(before) })
  }
  heardAt.set(film.id, performance.now())
}

/** Whoever tries another film here must not disturb the one on the screens. */
function broadcastToProjector(slideId: string, state: VideoPlaybackState): void {
  if (isProjecting() && !isAnotherOnAir(slideId)) projectorAPI.broadcastVideoState(state)
}

/**
 * The player in the preview leads: whatever happens to it is stored with the item and sent to the screens.
 * Starting and pausing count only once the player has really done so.
 */
export function useVideoPlayer(slide: VideoSlide) {
  const player = useRef<HTMLVideoElement>(null)
  /** The file that the player has opened, and has been taken to its place in. */
  const opened = useRef('')
  /** A player that is still opening its file stands nowhere yet. */
  const position = () =>
    player.current?.readyState && player.current.currentSrc === opened.current
      ? player.current.currentTime
      : getWorkingState(slide).currentTime

  const share = (
    changes: Partial<VideoPlaybackState>,
    stored: Partial<VideoPlaybackState> | null = changes,
  ) => {
    heardAt.set(slide.id, performance.now())
    if (stored) useProgramStore.getState().videoUpdateState(slide.id, stored)
    broadcastToProjector(slide.id, { ...getPlaybackState(slide), ...changes })
  }
  /** The player may be gone: its last events can arrive after the item has changed. */
  const steer = (change: (video: HTMLVideoElement) => void) => player.current && change(player.current)

  // A film that has stayed on the screens without this player is joined where it has come to.
  const filmOnAir = useNewest(slide)
  useEffect(() => {
    const video = player.current
    if (!video) return
    const join = () => {
      opened.current = video.currentSrc
      const film = filmOnAir.current
      const { isPlaying, currentTime, playbackRate } = getWorkingState(film)
      const wasStarted = (heardAt.get(film.id) ?? 0) > getOnAirSince()
      const hasStayed = isOnScreens(film.id) && (isPlaying || wasStarted)
      const isBack = film.id === brokenOff
      brokenOff = undefined
      if (!hasStayed && !isBack) {
        // After a crash this page doesn't know what the screens show, and leaves it alone.
        const isKnown = isOnScreens(film.id) || isAnotherOnAir(film.id) || !isProjecting()
        // The player stands at the beginning. The screens would wait where the film was paused another time.
        if (isKnown && !isPlaying && currentTime > 0) {
          useProgramStore.getState().videoUpdateState(film.id, { currentTime: 0 })
          broadcastToProjector(film.id, { ...getPlaybackState(film), currentTime: 0 })
        }
        return
      }
      video.currentTime = isPlaying ? estimatePosition(film) : currentTime
      video.playbackRate = playbackRate
      if (isPlaying) video.play().catch(() => {})
    }
    // A small file may have been opened before anybody could listen.
    if (video.readyState) join()
    video.addEventListener('loadedmetadata', join)
    const { id } = filmOnAir.current
    players.set(id, video)
    return () => {
      players.delete(id)
      video.removeEventListener('loadedmetadata', join)
    }
  }, [filmOnAir])

  return {
    player,

    handleTimeUpdate() {
      const currentTime = position()
      const isOff = Math.abs(currentTime - getWorkingState(slide).currentTime) > POSITION_TOLERANCE
      share({ currentTime, isPlaying: player.current?.paused === false }, isOff ? { currentTime } : null)
    },
    handlePlay: () => share({ isPlaying: true, currentTime: position() }),
    handlePause: () =>
      share({ isPlaying: false, currentTime: position() || getWorkingState(slide).currentTime }),
    handleLoadedMetadata() {
      const duration = player.current?.duration
      if (!duration || !Number.isFinite(duration) || duration === getWorkingState(slide).duration) return
      useProgramStore.getState().videoUpdateState(slide.id, { duration })
    },

    handlePlayPause: () =>
      steer((video) => {
        if (!video.paused) {
          video.pause()
        } else if (getWorkingState(slide).isPlaying) {
          const currentTime = estimatePosition(slide)
          video.currentTime = currentTime
          share({ isPlaying: false, currentTime })
        } else {
          // A file that can't be played says so by its error event.
          video.play().catch(() => {})
        }
      }),
    handleSeek(currentTime: number) {
      steer((video) => {
        video.currentTime = currentTime
      })
      share({ currentTime })
    },
    handleVolumeChange(volume: number) {
      steer((video) => {
        video.volume = volume
        video.muted = volume === 0
      })
      share({ volume, muted: volume === 0 })
    },
    handleMuteToggle() {
      steer((video) => {
        video.muted = !video.muted
      })
      share({ muted: !getWorkingState(slide).muted })
    },
    handleRateChange(playbackRate: number) {
      steer((video) => {
        video.playbackRate = playbackRate
      })
      share({ playbackRate })
    },
  }
}
