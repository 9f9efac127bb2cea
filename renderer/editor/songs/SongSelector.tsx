/*
 * Runs the dialog in which a song is searched, previewed and taken, with a second tab for
 * requesting a whole arrangement. It holds the state the parts share and wires the hooks together:
 * the library says which kinds of search are possible, the search fills the panel, and a click
 * there loads the preview. The advisor takes the preview's place while it is active. Confirming
 * hands the previewed song to the caller, then resets and closes.
 */
import { BulbOutlined } from '@ant-design/icons'
import { Button, Modal, Tabs, Tooltip } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ArrangementRequest, SongInfo } from '../../../bridge/records'
import { getAIProviderForFeature } from '../../settings/ai/providers'
import { useSettingsStore } from '../../settings/store/settings'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { getUnansweredRequest } from './arrange-songs'
import { SongAdvisor } from './SongAdvisor'
import { EMPTY_FORM, SongArrangementTab } from './SongArrangementTab'
import { SongCompareModal } from './SongCompareModal'
import { SongPreviewPane } from './SongPreviewPane'
import { SongSearchPanel } from './SongSearchPanel'
import styles from './SongSelector.module.css'
import { LibraryState, SearchKindChoice, SyncHint } from './SongToolbar'
import { MAX_SELECT } from './song-selection'
import { useSongAdvice } from './use-song-advice'
import { useSongLibrary } from './use-song-library'
import { lyricsOf, useSongComparison, useSongPreview } from './use-song-preview'
import { type SearchKind, useSongSearch } from './use-song-search'

interface SongSelectorProps {
  readonly open: boolean
  onClose(): void
  /** The dialog has faded away. */
  onClosed?(): void
  /**
   * Gets the title and lyrics of the previewed song, before onClose is called.
   */
  onSelect(song: { readonly title: string; readonly lyrics: string }): void
  /** Takes the request for a whole service's songs; the dialog closes then. */
  onStartArrangement?(request: ArrangementRequest): void
}

type SelectorTab = 'search' | 'arrangement'

/**
 * One shared array, so that resetting a filter that already holds it is no change for React.
 */
const NO_AUTHORS: readonly string[] = []

/** Finds a song in the catalogue by its words, its meaning or its author, and looks at it before it is taken. */
export function SongSelector({ open, onClose, onClosed, onSelect, onStartArrangement }: SongSelectorProps) {
  const { t } = useTranslation(['editor', 'common'])
  const [tab, setTab] = useState<SelectorTab>('search')
  const [text, setText] = useState('')
  // What was picked last, which the present library may not be able to do. The kind derived below
  // is the one that applies.
  const [wantedKind, setKind] = useState<SearchKind>('keyword')
  const [authors, setAuthors] = useState(NO_AUTHORS)
  const [ticked, setTicked] = useState<readonly SongInfo[]>([])
  const [isAdvising, setAdvising] = useState(false)
  // The initializer runs once, at mount: a request still held as unanswered fills the form,
  // otherwise it begins empty. As long as the selector stays mounted, later openings keep what the
  // form contains.
  const [arrangementForm, setArrangementForm] = useState(() => getUnansweredRequest() ?? EMPTY_FORM)

  const library = useSongLibrary(open)
  const { mode, canSearchByMeaning } = library
  // Falls back to keywords without forgetting the choice: with ai wanted, the kind is keyword
  // while searching by meaning is impossible, and ai again once it becomes possible in the same
  // opening and mode.
  const kind = canSearchByMeaning ? wantedKind : 'keyword'
  const search = useSongSearch({
    text,
    kind,
    authors,
    mode,
    isBlocked: library.isSyncing || library.isSwitching,
    isEmpty: library.isEmpty,
  })
  const preview = useSongPreview(canSearchByMeaning)
  const comparison = useSongComparison()
  const advice = useSongAdvice(ticked)
  // The store runs this selector again after its changes. As it yields a boolean and not the
  // provider, the dialog redraws for it when the availability flips, and not for other edits of
  // the settings.
  const hasAdvisor = useSettingsStore(() => getAIProviderForFeature('sermon') !== null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening and each catalogue begins with words
  useEffect(() => setKind('keyword'), [open, mode])

  // Resets what belongs to one visit before the parent is told, because this component and its
  // state can outlive the hidden dialog. Abandoning the advice also keeps a late answer of the
  // model from filling the next visit.
  const close = () => {
    setText('')
    setAuthors(NO_AUTHORS)
    setTicked([])
    setAdvising(false)
    preview.clear()
    comparison.close()
    advice.abandon()
    onClose()
  }
  useEscapeToClose(open, close, ESCAPE_PRIORITY.MODAL)
  // Before the dialog itself: one press closes one thing.
  useEscapeToClose(open && comparison.isOpen, comparison.close, ESCAPE_PRIORITY.MODAL - 1)

  // The advisor stands where the preview would, so it has to go first or the clicked song would
  // stay hidden.
  const showSong = (song: SongInfo) => {
    setAdvising(false)
    void preview.show(song)
  }
  const tick = (song: SongInfo) => {
    // The only one that is chosen is meant to be taken, and is looked at for that.
    if (ticked.length === 0) showSong(song)
    // If filtering by id made the list shorter, the song was ticked and is taken off: from 1, 2, 3
    // a tick of 2 leaves 1, 3. Otherwise it goes to the end, unless 10 are there already; then the
    // same array is returned and nothing changes. The updater form starts from the latest list
    // even when two ticks come before a redraw.
    setTicked((songs) => {
      const others = songs.filter(({ id }) => id !== song.id)
      if (others.length < songs.length) return others
      return songs.length < MAX_SELECT ? [...songs, song] : songs
    })
  }
  // Takes the song in the preview, whatever is ticked.
  const confirm = () => {
    if (preview.song) onSelect({ title: preview.song.title, lyrics: lyricsOf(preview.song) })
    close()
  }

  const isSearching = tab === 'search'
  // Nobody puts a song on the screens that they don't see.
  const canSelect = isSearching && !isAdvising && !preview.isLoading && preview.song !== null
  const footer = (
    <div className={styles.footer}>
      {!isAdvising && preview.song && (
        <Button
          type="link"
          className={styles.back}
          onClick={() => {
            // Without a previewed song canSelect is false too, so the primary button is disabled
            // until another one is shown.
            preview.clear()
            setTab('search')
          }}
        >
          {t('songSelector.backToList')}
        </Button>
      )}
      <span />
      {ticked.length > 1 && (
        <Tooltip title={hasAdvisor ? '' : t('songSelector.aiConfigMissing')}>
          <Button
            icon={<BulbOutlined aria-hidden />}
            disabled={!hasAdvisor}
            onClick={() => {
              // Otherwise the answer to an earlier question would still stand there when the
              // advisor opens. The tab is set as well, because this button also shows on the
              // arrangement tab, where the advisor isn't drawn.
              advice.clearText()
              setAdvising(true)
              setTab('search')
            }}
          >
            {t('songSelector.aiRecommendBtn', { count: ticked.length })}
          </Button>
        </Tooltip>
      )}
      <Button onClick={close}>{t('common:cancel')}</Button>
      <Button type="primary" disabled={!canSelect} onClick={confirm}>
        {t('songSelector.selectThisSong')}
      </Button>
    </div>
  )

  return (
    <>
      <Modal
        open={open}
        width={960}
        centered
        destroyOnHidden
        className={styles.dialog}
        title={t('songSelector.title')}
        footer={footer}
        onCancel={close}
        afterClose={onClosed}
      >
        <div className={styles.toolbar}>
          <Tabs
            activeKey={tab}
            onChange={(key) => setTab(key as SelectorTab)}
            items={[
              { key: 'search', label: t('songSelector.searchTab') },
              { key: 'arrangement', label: t('songSelector.arrangementTab') },
            ]}
          />
          {isSearching && (
            <>
              <LibraryState library={library} />
              <SearchKindChoice kind={kind} canSearchByMeaning={canSearchByMeaning} onChange={setKind} />
            </>
          )}
        </div>
        <div className={styles.body}>
          <SyncHint library={library} />
          {isSearching ? (
            <div className={styles.columns}>
              <SongSearchPanel
                library={library}
                kind={kind}
                text={text}
                onType={setText}
                authors={authors}
                onChooseAuthors={setAuthors}
                search={search}
                ticked={ticked}
                onTick={tick}
                shownId={preview.song?.id}
                onShow={showSong}
                onSwitchMode={(target) => {
                  // The song on show was found in the catalogue that is being left, so it goes
                  // before the switch begins.
                  preview.clear()
                  void library.switchMode(target)
                }}
              />
              <div className={styles.aside}>
                {isAdvising ? (
                  <SongAdvisor advice={advice} songs={ticked} onBack={() => setAdvising(false)} />
                ) : (
                  <SongPreviewPane
                    preview={preview}
                    canFindSimilar={canSearchByMeaning}
                    onCompare={comparison.open}
                  />
                )}
              </div>
            </div>
          ) : (
            <SongArrangementTab
              form={arrangementForm}
              onChange={setArrangementForm}
              onStart={(request) => {
                onStartArrangement?.(request)
                onClose()
              }}
            />
          )}
        </div>
      </Modal>
      <SongCompareModal open={open} comparison={comparison} song={preview.song} />
    </>
  )
}
