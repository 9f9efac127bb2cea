/*
 * Draws a film page as one layer: header, video element and overlay text. The playback state goes
 * to the player hook together with a start time on the local clock, and the hook reaches the
 * element through a ref. Load and seek events come back from the element and set the flag that the
 * layer carries as an attribute.
 */
import {
  type CSSProperties,
  type SyntheticEvent,
  type TransitionEventHandler,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { ProjectionData } from '../../../bridge/records/payload'
import { measureWay } from '../../../bridge/running-film'
import { SlideHeader } from '../SlideHeader'
import { VideoOverlayText } from '../VideoOverlayText'
import { videoPath } from './display-state'
import { useFilmPlayer } from './use-film-player'
import { useFilmSound } from './use-film-sound'

interface VideoLayerProps {
  readonly data: ProjectionData
  readonly className: string
  readonly style?: CSSProperties
  /** The page before it is still there, and stays until this one has a picture. */
  readonly isAwaited?: boolean
  /** whatever the film is set to */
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
  // Data can load while a seek is still under way. The flag then waits for `seeked`, so a frame
  // from the wrong position doesn't count. Once set, it stays for the life of the layer.
  const notePicture = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) => {
    if (!currentTarget.seeking) setHasPicture(true)
  }

  // The clock of a phone may be another.
  const film = useMemo(() => {
    // Dates the state back: with a way of 40 and a clock at 1000, `since` is 960. The memo hangs
    // on the state object, so a corrected title alone doesn't date it anew.
    const way = videoState && !isSilent ? measureWay(videoState) : 0
    return videoState && { state: videoState, since: performance.now() - way }
  }, [videoState, isSilent])
  useFilmPlayer(playerRef, film, isSilent)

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
        onLoadedData={(event) => {
          notePicture(event)
          console.log('[SlideDisplay] Video loaded:', source)
        }}
        onSeeked={notePicture}
        onError={() => console.error('[SlideDisplay] Video error:', source)}
      />
      <VideoOverlayText overlay={videoOverlay} />
    </div>
  )
}
