/*
 * Shows a video slide in the editor with a start button over the picture, and a row of controls
 * while the slide is the current one and nothing is being edited or created. Commands go to the
 * player from useVideoPlayer and come back as its state, from which picture, button and controls
 * are drawn. The component itself keeps only the address in use and the address that failed.
 */
import {
  CaretRightFilled,
  MutedOutlined,
  PauseOutlined,
  SoundOutlined,
  WarningOutlined,
} from '@ant-design/icons'
import { Button, Select, Slider } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { VideoSlide } from '../../../bridge/records/program'
import { formatPlayingTime, PLAYBACK_RATES } from '../../program/playback'
import { useProgramStore } from '../../program/store'
import { fileNameOf } from '../../system/file-name'
import { useFileUrl } from '../../system/resource-folders'
import { useRoomSound } from '../outputs/films-on-air'
import card from './card.module.css'
import { useSelectOnce } from './use-select-once'
import { useVideoPlayer } from './use-video-player'
import styles from './VideoPreview.module.css'

/** The operator's own player of a video: what is done here happens on the screens too. */
export function VideoPreview({ slide }: { readonly slide: VideoSlide }) {
  const { t } = useTranslation('editor')
  const player = useVideoPlayer(slide)
  const { isPlaying, muted } = player.state
  // Silences the element while the sound is in the room, but leaves the player's own muted flag
  // alone, so the mute button keeps showing what was chosen there.
  const isHeardInRoom = useRoomSound(({ isInRoom }) => isInRoom)
  const newestUrl = useFileUrl()(slide.filePath)
  // Holds the address in use apart from the newest one. Setting it during rendering makes React
  // render again at once, and the comparison ends that as soon as both are equal; without it the
  // component would render without end.
  const [url, setUrl] = useState(newestUrl)
  // One that runs stays what the screens show, also when its file is replaced meanwhile.
  if (url !== newestUrl && !isPlaying) setUrl(newestUrl)
  // Keeps the address that failed, not a mere flag: when another address comes into use the two
  // differ, and the failure notice goes without being reset.
  const [failedUrl, setFailedUrl] = useState<string>()
  // Gives a plain boolean, so changes in the store that leave the answer the same don't render the
  // player again through this selector.
  const isCurrent = useProgramStore(
    (state) =>
      state.program[state.currentIndex]?.id === slide.id && !state.editingSlideId && !state.creationDraft,
  )
  return (
    <>
      <header className={card.heading}>
        <strong className={card.title}>{slide.title}</strong>
      </header>
      <div className={styles.room}>
        <div className={styles.screen}>
          <video
            ref={player.player}
            src={url || undefined}
            muted={muted || isHeardInRoom}
            playsInline
            onClick={player.handlePlayPause}
            onEnded={player.handleEnded}
            onLoadedMetadata={player.handleLoadedMetadata}
            onError={() => setFailedUrl(url)}
          />
          {url && failedUrl === url ? (
            <LoadFailure filePath={slide.filePath} />
          ) : (
            !isPlaying && (
              <button
                type="button"
                className={styles.start}
                aria-label={t('widget.countdownStart')}
                onClick={player.handlePlayPause}
              >
                <CaretRightFilled />
              </button>
            )
          )}
        </div>
      </div>
      {isCurrent && <VideoControls title={slide.title} player={player} />}
      {slide.overlay?.enabled && (
        <p
          className={styles.overlayText}
        >{`${t('preview.overlayText')} ${slide.overlay.content.slice(0, 30)}...`}</p>
      )}
    </>
  )
}

function LoadFailure({ filePath }: { readonly filePath: string }) {
  const { t } = useTranslation('common')
  return (
    <div className={styles.failure} role="alert">
      <WarningOutlined />
      <span>{t('fileList.loadFailedShort')}</span>
      <small title={filePath}>{fileNameOf(filePath)}</small>
    </div>
  )
}

interface VideoControlsProps {
  readonly title: string
  /**
   * Typed by what the hook returns, so a change there is checked here too.
   */
  readonly player: ReturnType<typeof useVideoPlayer>
}

function VideoControls({ title, player }: VideoControlsProps) {
  const { t } = useTranslation('editor')
  const { isPlaying, currentTime, duration, volume, muted, playbackRate } = player.state
  const speed = useSelectOnce()
  // Until a duration is known the position slider runs to 100, since a range from 0 to 0 would
  // have no length. The volume slider stands at 0 while muted, though the state still holds its
  // number: a volume of 0.35 reads 0% when muted and 35% when not.
  return (
    <div className={styles.controls}>
      <div className={styles.row}>
        <span>{formatPlayingTime(currentTime)}</span>
        <Slider
          className={styles.position}
          ariaLabelForHandle={title}
          min={0}
          max={duration || 100}
          step={0.1}
          value={currentTime}
          tooltip={{ formatter: (value) => formatPlayingTime(value ?? 0) }}
          onChange={player.handleSeek}
        />
        <span>{formatPlayingTime(duration)}</span>
      </div>
      <div className={styles.row}>
        <Button
          type="text"
          size="small"
          icon={isPlaying ? <PauseOutlined /> : <CaretRightFilled />}
          aria-label={t(isPlaying ? 'widget.countdownPause' : 'widget.countdownStart')}
          onClick={player.handlePlayPause}
        />
        <Button
          type="text"
          size="small"
          icon={muted ? <MutedOutlined /> : <SoundOutlined />}
          aria-label="🔇"
          aria-pressed={muted}
          onClick={player.handleMuteToggle}
        />
        <Slider
          className={styles.volume}
          ariaLabelForHandle="🔊"
          min={0}
          max={1}
          step={0.01}
          value={muted ? 0 : volume}
          tooltip={{ formatter: (value = 0) => `${Math.round(value * 100)}%` }}
          onChange={player.handleVolumeChange}
        />
        <Select
          {...speed}
          className={styles.speed}
          size="small"
          aria-label={t('widget.marqueeSpeed')}
          value={playbackRate}
          options={PLAYBACK_RATES.map((rate) => ({ value: rate, label: `${rate}x` }))}
          onChange={player.handleRateChange}
        />
      </div>
    </div>
  )
}
