/*
 * Draws the search side of the song dialog: the text field, the online switch, the author filter,
 * tags for the ticked songs and the results. What is typed, chosen, ticked or found is held by the
 * parent and arrives as props; actions go back through callbacks, and the new props redraw the
 * panel. The results area shows one state at a time, picked in a fixed order.
 */
import { DisconnectOutlined, SearchOutlined, TeamOutlined } from '@ant-design/icons'
import { Button, Empty, Input, type InputRef, Select, Spin, Switch, Tag } from 'antd'
import { useEffect, useId, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import { toPlainWords } from '../../../bridge/plain-words'
import type { SongInfo, SongMode } from '../../../bridge/records'
import { isTold } from '../../../bridge/say'
import { Tick } from '../../ui/Tick'
import { usePopup } from '../../ui/use-popup'
import styles from './SongSearchPanel.module.css'
import { MAX_SELECT } from './song-selection'
import type { SongLibrary } from './use-song-library'
import type { SearchKind, useSongSearch } from './use-song-search'

/** After the dialog's own movement, which would scroll the field into view with a jerk. */
const FOCUS_DELAY_MS = 100

interface SongSearchPanelProps {
  readonly library: SongLibrary
  readonly kind: SearchKind
  readonly text: string
  onType(text: string): void
  readonly authors: readonly string[]
  onChooseAuthors(names: readonly string[]): void
  readonly search: ReturnType<typeof useSongSearch>
  readonly ticked: readonly SongInfo[]
  onTick(song: SongInfo): void
  /**
   * The id of the song in the preview, undefined when there is none. Its row is marked as pressed.
   */
  readonly shownId?: number
  onShow(song: SongInfo): void
  onSwitchMode(mode: SongMode): void
}

/** What is looked for, in which catalogue and by whom, and what was found. */
export function SongSearchPanel(props: SongSearchPanelProps) {
  const { library, kind, text, onType, authors, onChooseAuthors, ticked, onTick, onShow } = props
  const { t } = useTranslation('editor')
  const { mode, isSyncing, isSwitching } = library

  const switchId = useId()
  const field = useRef<InputRef>(null)
  // Runs once per mount. Clearing the timer keeps a panel that is gone within those 100 ms from
  // reaching for its field afterwards.
  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])

  // Becomes a translation key under songSelector and serves as placeholder and accessible name
  // alike. Syncing is asked first, because the field is disabled then, whatever the kind of
  // search.
  const placeholder = isSyncing
    ? 'syncingSearchDisabled'
    : kind === 'ai'
      ? 'aiSearchPlaceholder'
      : 'keywordSearchPlaceholder'
  return (
    <section className={styles.panel} aria-label={t('songSelector.searchTab')}>
      <Input
        ref={field}
        size="large"
        allowClear
        prefix={<SearchOutlined aria-hidden />}
        disabled={isSyncing}
        aria-label={t(`songSelector.${placeholder}`)}
        placeholder={t(`songSelector.${placeholder}`)}
        value={text}
        onChange={(event) => onType(event.target.value)}
      />
      <div className={styles.filters}>
        <div className={styles.mode}>
          <label htmlFor={switchId}>{t('songSelector.online')}</label>
          <Switch
            id={switchId}
            checked={mode === 'online'}
            loading={isSwitching}
            checkedChildren={t('songSelector.onlineSwitch')}
            unCheckedChildren={t('songSelector.offlineSwitch')}
            onChange={(isOnline) => props.onSwitchMode(isOnline ? 'online' : 'offline')}
          />
        </div>
        <AuthorFilter library={library} chosen={authors} onChange={onChooseAuthors} />
        {authors.length > 0 && (
          <small>{t('songSelector.selectedAuthorsCount', { count: authors.length })}</small>
        )}
      </div>
      {ticked.length > 0 && (
        <div className={styles.ticked}>
          <span>{t('songSelector.selectedCount', { count: ticked.length })}</span>
          {ticked.map((song) => (
            <Tag
              key={song.id}
              closable
              onClose={(event) => {
                // Left alone, antd would hide the closed tag by itself. The tags are to follow the
                // ticked list, so the default is stopped and onTick, which works as a toggle,
                // takes the song out.
                event.preventDefault()
                onTick(song)
              }}
            >
              <button type="button" onClick={() => onShow(song)}>
                {song.title}
              </button>
            </Tag>
          ))}
        </div>
      )}
      <div className={styles.results}>
        <Results {...props} />
      </div>
    </section>
  )
}

/**
 * The order of the checks matters: a running search comes first, then syncing, then a failure. An
 * empty list is told as no results after these, so it isn't taken for an answer before there is
 * one. Without any text the list just stays blank, as no words were looked for.
 */
function Results({ library, text, search, ticked, onTick, shownId, onShow }: SongSearchPanelProps) {
  const { t } = useTranslation('editor')
  if (search.isSearching) return <Spin className={styles.waiting} />
  if (library.isSyncing) return <Nothing text={t('songSelector.syncingSearchLater')} />
  if (search.failure) return <NotSearched failure={search.failure} onRetry={search.retry} />
  if (text && search.results.length === 0) return <Nothing text={t('songSelector.noResults')} />
  // Compared by id and not by object, since a song ticked in an earlier search can come back as a
  // new object in the next.
  const tickedIds = new Set(ticked.map(({ id }) => id))
  const rows = search.results.map((song) => {
    // At the limit of 10 the rows that aren't ticked are locked, while a ticked one can still be
    // taken off: with 10 ticked, its disabled is false.
    const isTicked = tickedIds.has(song.id)
    // A false flag is turned into undefined, so React leaves the data attribute out. Written as
    // the word false, it would still match a style selector that just asks whether the attribute
    // is there.
    return (
      <li
        key={song.id}
        className={styles.row}
        data-ticked={isTicked || undefined}
        data-shown={song.id === shownId || undefined}
      >
        <Tick
          aria-label={song.title}
          checked={isTicked}
          disabled={!isTicked && ticked.length >= MAX_SELECT}
          onChange={() => onTick(song)}
        />
        <button type="button" aria-pressed={song.id === shownId} onClick={() => onShow(song)}>
          <b>{song.title}</b>
          {song.artistName && <small>{song.artistName}</small>}
        </button>
      </li>
    )
  })
  return <ul className={styles.rows}>{rows}</ul>
}

interface NotSearchedProps {
  readonly failure: unknown
  onRetry(): void
}

/** Nobody knows whether there are such songs. */
function NotSearched({ failure, onRetry }: NotSearchedProps) {
  // The retry label and the fallback reason come from the common namespace. Keys without a prefix
  // are looked up in editor, the first one.
  const { t } = useTranslation(['editor', 'common'])
  // The words of a library are for the log.
  const reason = isTold(failure) ? messageOf(failure) : t('common:unknownError')
  return (
    <Empty
      className={styles.waiting}
      image={<DisconnectOutlined aria-hidden className={styles.disconnected} />}
      description={<span role="alert">{t('songSelector.searchFailed', { reason })}</span>}
    >
      <Button onClick={onRetry}>{t('common:retry')}</Button>
    </Empty>
  )
}

const Nothing = ({ text }: { readonly text: string }) => (
  <Empty className={styles.waiting} image={Empty.PRESENTED_IMAGE_SIMPLE} description={text} />
)

interface AuthorFilterProps {
  readonly library: SongLibrary
  readonly chosen: readonly string[]
  onChange(names: readonly string[]): void
}

/**
 * The value of an option is the bare name, which the chosen tags show and the callback gets. The
 * label adds the number of songs in brackets if there is one, so 12 gives (12) after the name, and
 * 0 gives the name alone. Blank names are left out.
 */
function AuthorFilter({ library: { authors, isSyncing }, chosen, onChange }: AuthorFilterProps) {
  const { t } = useTranslation('editor')
  const list = usePopup()
  // Stands in the dropdown when no option matches: a spinner while the authors load, then their
  // error text, or else the empty picture. It also appears when there are authors but the typed
  // letters fit none of them.
  const nothing = authors.isLoading ? (
    <Spin size="small" />
  ) : (
    authors.error || <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={t('songSelector.noAuthors')} />
  )
  return (
    <Select<readonly string[], { readonly value: string; readonly label: string }>
      {...list}
      className={styles.authors}
      mode="multiple"
      allowClear
      disabled={isSyncing}
      aria-label={t('songSelector.filterByAuthor')}
      placeholder={
        <>
          <TeamOutlined aria-hidden /> {t('songSelector.filterByAuthor')}
        </>
      }
      maxTagCount={3}
      maxTagTextLength={6}
      showSearch={{
        // Looks in the name and not in the label, so a typed digit doesn't hit the song count.
        // Both sides go through toPlainWords, so that they are compared in the same form.
        filterOption: (typed, author) => toPlainWords(author?.value ?? '').includes(toPlainWords(typed)),
      }}
      optionLabelProp="value"
      notFoundContent={nothing}
      value={chosen}
      onChange={onChange}
      options={authors.names
        .filter(({ name }) => name.trim())
        .map(({ name, songCount }) => ({ value: name, label: songCount ? `${name} (${songCount})` : name }))}
    />
  )
}
