/*
 * Shows the lyrics of one song with a button that copies them, and below them similar songs, whose
 * clicks are handed to the parent. What is shown comes from the preview object; nothing is fetched
 * or stored here. Three cases are tried in order: a spinner while loading, a placeholder without a
 * song, and then the lyrics.
 */
import { CopyOutlined } from '@ant-design/icons'
import { App, Button, Empty, Spin, Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import type { SongInfo } from '../../../bridge/records'
import styles from './SongPreviewPane.module.css'
import { lyricsOf, type SongPreview } from './use-song-preview'

interface SongPreviewPaneProps {
  readonly preview: SongPreview
  /**
   * When false, the section of similar songs is left out, whatever the preview holds.
   */
  readonly canFindSimilar: boolean
  onCompare(song: SongInfo): void
}

/** The words of the song that was clicked, and others like it. */
export function SongPreviewPane({ preview, canFindSimilar, onCompare }: SongPreviewPaneProps) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const { song, similar } = preview
  // Asked before the song, so that one the preview may still hold isn't drawn while another is
  // loading.
  if (preview.isLoading) return <Spin className={styles.nothing} />
  if (!song) {
    return (
      <div className={`${styles.empty} qz-lamplight`}>
        <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={t('songSelector.selectToPreview')} />
      </div>
    )
  }
  // Copies the same text that is displayed, as both come from lyricsOf. If the clipboard refuses,
  // no message appears.
  const copy = () =>
    navigator.clipboard.writeText(lyricsOf(song)).then(
      () => message.success(t('songSelector.lyricsCopied')),
      () => {},
    )
  return (
    <>
      <header className={styles.header}>
        <h3>
          {song.title} {song.artistName && <small>{song.artistName}</small>}
        </h3>
        <Button size="small" icon={<CopyOutlined aria-hidden />} onClick={copy}>
          {t('songSelector.copyLyrics')}
        </Button>
      </header>
      <section className={styles.lyrics} aria-label={song.title}>
        {lyricsOf(song)}
      </section>
      {canFindSimilar && (preview.isLoadingSimilar || similar.length > 0) && (
        <section className={styles.similar} aria-label={t('songSelector.similarSongs')}>
          <h4>{t('songSelector.similarSongs')}</h4>
          {preview.isLoadingSimilar ? (
            <Spin size="small" />
          ) : (
            similar.map((other) => (
              <SimilarSong key={other.id} song={other} onClick={() => onCompare(other)} />
            ))
          )}
        </section>
      )}
    </>
  )
}

interface SimilarSongProps {
  readonly song: SongInfo
  onClick(): void
}

function SimilarSong({ song, onClick }: SimilarSongProps) {
  const { t } = useTranslation('editor')
  const { title, finalScore, similarReason, artistName } = song
  // The filter drops what is false, null or empty, so the tooltip has lines just for what is
  // known. A finalScore of 0.876 is told as 88. A score of 0 still gets its line, because the type
  // is tested and not the truthiness.
  const facts = [
    typeof finalScore === 'number' &&
      t('songSelector.similarityScore', { score: Math.round(finalScore * 100) }),
    similarReason,
    artistName,
  ].filter(Boolean)
  return (
    <Tooltip
      placement="left"
      title={
        <>
          <b>{title}</b>
          {facts.map((fact) => (
            <div key={String(fact)}>{fact}</div>
          ))}
        </>
      }
    >
      <button type="button" onClick={onClick}>
        <b>{title}</b>
        {artistName && <small>{artistName}</small>}
        {similarReason && <p>{similarReason}</p>}
      </button>
    </Tooltip>
  )
}
