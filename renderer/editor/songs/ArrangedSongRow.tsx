/*
 * Shows one song of a proposal and, where the caller allows it, lets the operator swap it for
 * another from the song library. The row keeps only what is unfolded; the proposal itself lives in
 * the program store. A search fills a short list of hits, and a click on one loads its details and
 * hands them to the store under the slot and the old song's id. The changed song then has to come
 * back through the props, as nothing here keeps a copy of it.
 */
import { SwapOutlined } from '@ant-design/icons'
import { App, Button, Input } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ArrangedSong, SongInfo } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { songAPI } from '../../system/song'
import { IconButton } from '../../ui/IconButton'
import styles from './ArrangementResultView.module.css'

/**
 * Caps the hits on show: of 25 songs found the first 10 appear, of 4 all 4.
 */
const MOST_REPLACEMENTS = 10

interface ArrangedSongRowProps {
  readonly song: ArrangedSong
  readonly slotId: string
  /**
   * Left out, it counts as false, and the row has no button for replacing.
   */
  readonly canReplace?: boolean
}

/** A proposed song with the reason for it, its words, and a way to another one. */
export function ArrangedSongRow({ song, slotId, canReplace }: ArrangedSongRowProps) {
  const { t } = useTranslation('editor')
  const [isReading, setReading] = useState(false)
  const [isReplacing, setReplacing] = useState(false)
  return (
    <article className={styles.song}>
      <header>
        <h3>
          {song.title} {song.authorName && <small>{song.authorName}</small>}
        </h3>
        {song.lyricsContent && (
          <Button type="text" size="small" aria-expanded={isReading} onClick={() => setReading(!isReading)}>
            {t(isReading ? 'arrangement.collapse' : 'arrangement.lyrics')}
          </Button>
        )}
        {canReplace && (
          <IconButton
            label={t('arrangement.replaceThisSong')}
            icon={<SwapOutlined aria-hidden />}
            aria-pressed={isReplacing}
            onClick={() => setReplacing(!isReplacing)}
          />
        )}
      </header>
      {song.reason && <p title={song.reason}>{song.reason}</p>}
      {isReading && <pre>{song.lyricsContent}</pre>}
      {isReplacing && <Replacement song={song} slotId={slotId} onClose={() => setReplacing(false)} />}
    </article>
  )
}

/** The songs found may lie below the edge of the list. */
const showWhole = (hits: HTMLElement | null) => hits?.scrollIntoView({ block: 'nearest' })

interface ReplacementProps {
  readonly song: ArrangedSong
  readonly slotId: string
  onClose(): void
}

function Replacement({ song, slotId, onClose }: ReplacementProps) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  // An empty list renders no box at all. React calls showWhole when the box is mounted, so the
  // scrolling happens as the list goes from empty to filled, not when one set of hits follows
  // another.
  const [hits, setHits] = useState<readonly SongInfo[]>([])
  const [isSearching, setSearching] = useState(false)

  const search = async (text: string) => {
    const keyword = text.trim()
    // Blank input ends here, before the spinner starts, and the earlier hits stay.
    if (!keyword) return
    setSearching(true)
    // A failure leaves the list as it was.
    await songAPI.search(keyword).then(
      (found) => setHits(found.slice(0, MOST_REPLACEMENTS)),
      () => {},
    )
    // Reached after a failure too, since the rejection is swallowed above; otherwise the field
    // would go on spinning.
    setSearching(false)
  }
  // A hit has too little for the proposal, so the details are loaded first. A rejected call and an
  // empty answer both become the error message, and the search stays open for another choice.
  const replace = async ({ id }: SongInfo) => {
    const detail = await songAPI.getDetail(id).catch(() => null)
    if (!detail) return message.error(t('arrangement.songDetailFailed'))
    useProgramStore.getState().replaceArrangementSong(slotId, song.songId, {
      songId: detail.id,
      title: detail.title,
      authorName: detail.artistName ?? undefined,
      reason: t('arrangement.manualReplace'),
      confidence: 1,
      lyricsContent: detail.lyrics,
    })
    // This unmounts the component. The message still appears because it belongs to the surrounding
    // App, not to this one.
    onClose()
    message.success(t('arrangement.replaced'))
  }
  return (
    <div className={styles.replacement}>
      <Input.Search
        autoFocus
        aria-label={t('arrangement.searchReplacePlaceholder')}
        placeholder={t('arrangement.searchReplacePlaceholder')}
        loading={isSearching}
        onSearch={search}
      />
      {hits.length > 0 && (
        <div className={styles.hits} ref={showWhole}>
          {hits.map((hit) => (
            <button key={hit.id} type="button" onClick={() => replace(hit)}>
              {hit.title}
              {hit.artistName && ` — ${hit.artistName}`}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
