import { type CSSProperties, type TransitionEventHandler, useEffect, useRef, useState } from 'react'
import type { ProjectionData } from '../../../bridge/records/payload'
import type { VideoPlaybackState } from '../../../bridge/records/program'
import { SlideHeader } from '../SlideHeader'
import { VideoOverlayText } from '../VideoOverlayText'
import { videoPath } from './display-state'
import { useFilmSound } from './use-film-sound'

/** A player may drift this far from the operator's, in seconds, before a jump disturbs less than the difference. */
const DRIFT = 1
/** On phones nobody hears the jump. */
const SILENT_DRIFT = 0.5

interface VideoLayerProps {
  readonly data: ProjectionData
  readonly className: string
  readonly style?: CSSProperties
  /** The page before it is still there, and stays until this one has a picture. */
  readonly isAwaited?: boolean
  /** whatever the operator's player does */
  readonly isSilent?: boolean
  readonly toUrl: (path: string) => string
  readonly onTransitionEnd?: TransitionEventHandler<HTMLElement>
}

export function VideoLayer({
  data,
  className,
  style,
  isAwaited = false,
  isSilent = false,
  toUrl,
  onTransitionEnd,
}: VideoLayerProps) {
  const { title, videoState, videoOverlay } = data
  const playerRef = useRef<HTMLVideoElement>(null)
  const isHeard = useFilmSound(isSilent)
  const path = videoPath(data)
  const source = path ? toUrl(path) : undefined
  const [hasPicture, setHasPicture] = useState(false)

  useEffect(() => {
    if (playerRef.current && videoState) follow(playerRef.current, videoState, isSilent)
  }, [videoState, isSilent])

  return (
    <div
      className={`slide-content-layer video-layer ${className}`}
      data-has-picture={hasPicture}
      data-awaited={isAwaited}
      style={style}
      onTransitionEnd={onTransitionEnd}
    >
      <SlideHeader title={title} />
      <video
        ref={playerRef}
        src={source}
        preload="auto"
        autoPlay={videoState?.isPlaying ?? false}
        muted={isSilent || !isHeard || (videoState?.muted ?? true)}
        playsInline
        onLoadedData={() => {
          setHasPicture(true)
          console.log('[SlideDisplay] Video loaded:', source)
        }}
        onError={() => console.error('[SlideDisplay] Video error:', source)}
      />
      <VideoOverlayText overlay={videoOverlay} />
    </div>
  )
}

/** Whatever a state leaves out stays as it is. */
function follow(player: HTMLVideoElement, state: Partial<VideoPlaybackState>, isSilent: boolean): void {
  const { volume, playbackRate, currentTime, isPlaying } = state
  if (volume !== undefined && !isSilent) player.volume = Math.min(1, Math.max(0, volume))
  if (playbackRate) player.playbackRate = playbackRate
  if (
    currentTime !== undefined &&
    Math.abs(player.currentTime - currentTime) > (isSilent ? SILENT_DRIFT : DRIFT)
  ) {
    player.currentTime = currentTime
  }
  if (isPlaying && player.paused) {
    // Refused while the file loads or is missing: it then starts by itself, or shows black.
    player.play().catch(() => undefined)
  }
  if (isPlaying === false && !player.paused) player.pause()
}
