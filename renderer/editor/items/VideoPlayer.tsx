/*
 * Plays a film in the form, with controls for position, sound and speed. Whether it plays and
 * where it stands is read from the video element's events. Volume, muting and speed belong to the
 * caller instead: a control reports its change, and the new value comes back as a prop and is
 * written to the element after the render. Sound already heard in the room mutes the element
 * without touching these settings.
 */
import { CaretRightFilled, MutedOutlined, PauseOutlined, SoundOutlined } from '@ant-design/icons'
import { Button, Select, Slider } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { formatPlayingTime, PLAYBACK_RATES } from '../../program/playback'
import { useFileUrl } from '../../system/resource-folders'
import { Notice } from '../../ui/Notice'
import { usePopup } from '../../ui/use-popup'
import { useRoomSound } from '../outputs/films-on-air'
import styles from './VideoEditor.module.css'

export interface PlaybackSettings {
  /** 0 to 1 */
  readonly volume: number
  /**
   * Kept apart from the volume, so that unmuting restores the level: at 0.7 the slider drops to 0
   * while muted and returns to 0.7 afterwards.
   */
  readonly muted: boolean
  readonly playbackRate: number
}

interface VideoPlayerProps {
  readonly filePath: string
  /** seconds; 0 when unknown */
  readonly duration: number
  readonly settings: PlaybackSettings
  /**
   * Called each time the metadata of a file has loaded, so the receiver must put up with the same
   * length more than once.
   */
  onDurationKnown(seconds: number): void
  onSettingsChange(changes: Partial<PlaybackSettings>): void
}

/** Plays the film for the operator alone: no projector and no phone follows it. */
export function VideoPlayer(props: VideoPlayerProps) {
  const { filePath, duration, settings, onDurationKnown, onSettingsChange } = props
  const { volume, muted, playbackRate } = settings
  const { t } = useTranslation('editor')
  const fileUrl = useFileUrl()
  const video = useRef<HTMLVideoElement>(null)
  const [isPlaying, setPlaying] = useState(false)
  // In seconds. The slider for it needs a range even while the length is unknown, so a duration of
  // 0 lets it run to 100.
  const [currentTime, setCurrentTime] = useState(0)
  // Starts as true, so no warning flashes up before the file has been read.
  const [hasPicture, setHasPicture] = useState(true)

  const isHeardInRoom = useRoomSound(({ isInRoom }) => isInRoom)
  // Writes to the element only. If the film is heard in the room while the setting is unmuted, the
  // element falls silent, yet the button still shows the operator's own choice.
  const applySettings = () => {
    if (video.current) Object.assign(video.current, { volume, muted: muted || isHeardInRoom, playbackRate })
  }
  // Has no dependency list on purpose: it runs after every render, so a change in the settings or
  // in the room's sound reaches the element at once. Writing the same values again does no harm.
  useEffect(applySettings)

  // Doesn't set the state itself. The element's play and pause events do, so the button stays
  // right when playback stops for some other reason.
  const togglePlay = () => {
    if (isPlaying) video.current?.pause()
    // A file that can't be played stays as it is; the picture's place shows that.
    else video.current?.play().catch(() => {})
  }
  const seek = (seconds: number) => {
    // Moves the film first; the state is then set as well, so the slider follows the hand without
    // waiting for the element's next time event.
    if (video.current) video.current.currentTime = seconds
    setCurrentTime(seconds)
  }

  return (
    <div className={styles.player}>
      <video
        ref={video}
        src={fileUrl(filePath) || undefined}
        onClick={togglePlay}
        onTimeUpdate={(event) => setCurrentTime(event.currentTarget.currentTime)}
        onLoadedMetadata={(event) => {
          // A new file starts at normal speed again.
          applySettings()
          // A recording that was cut off has no length.
          const { duration: length, videoWidth } = event.currentTarget
          // Infinity or NaN would be of no use to the slider and the time display, so the caller's
          // length stays in force.
          if (Number.isFinite(length)) onDurationKnown(length)
          // Of an unknown coding, often only the sound can be played.
          setHasPicture(videoWidth > 0)
        }}
        onError={() => setHasPicture(false)}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => setPlaying(false)}
        // Another film has come under the same name.
        onEmptied={() => setPlaying(false)}
      />
      {!hasPicture && (
        <div className={styles.noPicture}>
          <Notice tone="warning" title={t('video.cannotShow')}>
            <p>{t('video.cannotShowReason')}</p>
          </Notice>
        </div>
      )}
      <div className={styles.controls}>
        <Button
          type="text"
          size="small"
          icon={isPlaying ? <PauseOutlined /> : <CaretRightFilled />}
          aria-label={t(isPlaying ? 'video.pause' : 'video.play')}
          onClick={togglePlay}
        />
        <Slider
          className={styles.seek}
          min={0}
          max={duration || 100}
          step={0.1}
          value={currentTime}
          onChange={seek}
          tooltip={{ formatter: (seconds = 0) => formatPlayingTime(seconds) }}
          ariaLabelForHandle={t('video.position')}
        />
        <span className={styles.time}>
          {formatPlayingTime(currentTime)} / {formatPlayingTime(duration)}
        </span>
      </div>
      <div className={styles.controls}>
        <Button
          type="text"
          size="small"
          icon={muted ? <MutedOutlined /> : <SoundOutlined />}
          aria-label={t('video.mute')}
          aria-pressed={muted}
          onClick={() => onSettingsChange({ muted: !muted })}
        />
        <Slider
          className={styles.volume}
          min={0}
          max={1}
          step={0.1}
          value={muted ? 0 : volume}
          onChange={(value) => onSettingsChange({ volume: value })}
          tooltip={{ formatter: (value = 0) => `${Math.round(value * 100)}%` }}
          ariaLabelForHandle={t('video.volume')}
        />
        <RateChoice rate={playbackRate} onChange={(rate) => onSettingsChange({ playbackRate: rate })} />
      </div>
    </div>
  )
}

/**
 * The rates are widened to plain numbers to fit the type of the chosen value, which may be any
 * number.
 */
const rates = PLAYBACK_RATES.map((rate) => ({ value: rate as number, label: `${rate}x` }))

function RateChoice({ rate, onChange }: { readonly rate: number; onChange(rate: number): void }) {
  const { t } = useTranslation('editor')
  // Spread last onto the select, so its properties win over those of the same name written before
  // it.
  const list = usePopup()
  return (
    <Select
      size="small"
      className={styles.rate}
      aria-label={t('video.speed')}
      options={rates}
      value={rate}
      onChange={onChange}
      {...list}
    />
  )
}
