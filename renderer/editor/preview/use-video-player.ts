import { useEffect, useMemo, useReducer, useRef } from 'react'
import type { VideoPlaybackState, VideoSlide } from '../../../bridge/records/program'
import { findFilm, readFilm } from '../../program/film'
import { useProgramStore } from '../../program/store'
import { useFilmPlayer } from '../../slides/live'
import { useNewest } from '../../ui/use-newest'
import { leaveFilm } from '../outputs/films-on-air'

/** What was on when the program died in a service: the screens open again with it, standing where it was. */
export function goOnWith(slideId: string | undefined): void {
  const stop = useProgramStore.subscribe(({ mark, program, steerFilm }) => {
    stop()
    const slide = program.find(({ id }) => id === slideId)
    if (slide?.type === 'video') steerFilm(mark, slide, { currentTime: slide.playbackState.currentTime })
  })
}

/** How often the time beside the slider is looked at. */
const TICK_MS = 250

/**
 * The film of an item as it is by now, and the operator's hand on it. What is done here happens on the screens too when they
 * show this film; the player in the preview only follows, as those there do.
 */
export function useVideoPlayer(slide: VideoSlide) {
  const player = useRef<HTMLVideoElement>(null)
  const mark = useProgramStore((state) => state.mark)
  const films = useProgramStore((state) => state.films)
  const film = useMemo(() => findFilm(films, mark, slide), [films, mark, slide])
  useFilmPlayer(player, film)

  const state = readFilm(film, performance.now())
  const [, look] = useReducer((looks: number) => looks + 1, 0)
  useEffect(() => {
    if (!state.isPlaying) return
    const timer = setInterval(look, TICK_MS)
    return () => clearInterval(timer)
  }, [state.isPlaying])

  const newest = useNewest(slide)
  useEffect(() => () => leaveFilm(mark, newest.current), [mark, newest])

  const steer = (wish: Partial<VideoPlaybackState>) => useProgramStore.getState().steerFilm(mark, slide, wish)

  return {
    player,
    state,

    handleLoadedMetadata() {
      const duration = player.current?.duration
      if (duration && Number.isFinite(duration) && duration !== state.duration) steer({ duration })
    },
    /** Only the player knows the end of a recording that was cut off. */
    handleEnded() {
      if (!state.duration) steer({ isPlaying: false })
    },

    handlePlayPause() {
      // A file that can't be played says so in the place of its picture.
      if (state.isPlaying || !player.current?.error) steer({ isPlaying: !state.isPlaying })
    },
    handleSeek: (currentTime: number) => steer({ currentTime }),
    handleVolumeChange: (volume: number) => steer({ volume, muted: volume === 0 }),
    handleMuteToggle: () => steer({ muted: !state.muted }),
    handleRateChange: (playbackRate: number) => steer({ playbackRate }),
  }
}
