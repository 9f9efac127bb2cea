/*
 * Tells about the song library in the dialog: a badge with a caption, the choice between searching
 * by words and by meaning, and a hint that opens the settings at their sync tab. These parts keep
 * no state and draw what the library object and their props say. The hint writes to the settings
 * store when it is pressed.
 */
import { LoadingOutlined, RightOutlined } from '@ant-design/icons'
import { Segmented, Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import { hasOfflineAISearch } from '../../settings/songs/use-song-status'
import { useSettingsStore } from '../../settings/store/settings'
import styles from './SongSelector.module.css'
import type { SongLibrary } from './use-song-library'
import type { SearchKind } from './use-song-search'

interface LibraryProps {
  readonly library: SongLibrary
}

/** Which catalogue is searched, and what it can do. */
export function LibraryState({ library: { mode, isSyncing, canSearchByMeaning } }: LibraryProps) {
  const { t } = useTranslation('editor')
  // Syncing outranks the mode, so the badge names neither catalogue until it is over.
  const state = isSyncing ? 'syncing' : mode
  // Offline with search by meaning leads to the caption offlineComplete, offline without it to the
  // plain offline one. Online and syncing keep their own, whatever can be searched.
  const abilities = state === 'offline' && canSearchByMeaning ? 'offlineComplete' : state
  const names = { online: 'onlineSwitch', offline: 'offlineSwitch', syncing: 'syncingBadge' } as const
  return (
    <>
      <span className={styles.badge} data-state={state}>
        {isSyncing && <LoadingOutlined aria-hidden />}
        {t(`songSelector.${names[state]}`)}
      </span>
      <span className={styles.caption}>{t(`songSelector.${abilities}Caption`)}</span>
    </>
  )
}

interface SearchKindChoiceProps {
  readonly kind: SearchKind
  readonly canSearchByMeaning: boolean
  onChange(kind: SearchKind): void
}

/**
 * The ai option stays visible but disabled when it can't be used, and the tooltip gives the
 * reason. With an empty title antd shows no tooltip.
 */
export function SearchKindChoice({ kind, canSearchByMeaning, onChange }: SearchKindChoiceProps) {
  const { t } = useTranslation('editor')
  return (
    <Tooltip title={canSearchByMeaning ? '' : t('songSelector.aiSearchUnavailableTooltip')}>
      <Segmented<SearchKind>
        className={styles.kind}
        value={kind}
        onChange={onChange}
        options={[
          { value: 'keyword', label: t('songSelector.keywordMode') },
          { value: 'ai', label: t('songSelector.aiSearchMode'), disabled: !canSearchByMeaning },
        ]}
      />
    </Tooltip>
  )
}

/** What is missing from the songs on this computer; a press leads to where it can be fetched. */
export function SyncHint({ library }: LibraryProps) {
  const { t } = useTranslation('editor')
  const hint = useHint(library)
  if (!hint) return null
  // Reads the store at the moment of the press, so the hint needn't subscribe to it. The tab is
  // chosen before the settings open, so that they appear on it at once.
  const openSyncSettings = () => {
    const { setActiveTab, setSettingsOpen } = useSettingsStore.getState()
    setActiveTab('sync')
    setSettingsOpen(true)
  }
  return (
    <button type="button" className={styles.hint} data-tone={hint.tone} onClick={openSyncSettings}>
      {hint.tone === 'progress' && <LoadingOutlined aria-hidden />}
      <em>{hint.text}</em>
      <b>
        {t(hint.tone === 'progress' ? 'songSelector.viewDetails' : 'songSelector.goToSettings')}{' '}
        <RightOutlined aria-hidden />
      </b>
    </button>
  )
}

/**
 * Gives one hint at most, the first that applies: progress, then an error, then AI data that isn't
 * there. Online there is none, as it is about the offline songs. While the status is unknown and
 * no error is told, there is none either, so nothing is called missing too early.
 */
function useHint({ mode, status, statusError, progressText }: SongLibrary) {
  const { t } = useTranslation('editor')
  if (mode === 'online') return null
  if (status?.syncing) {
    // The general wording, used as long as progressText is empty.
    const running = status.syncingTarget === 'embeddings' ? 'downloadingAIData' : 'syncingSongDB'
    return { tone: 'progress', text: progressText || t(`songSelector.${running}`) }
  }
  if (statusError) return { tone: 'error', text: statusError }
  if (status && !hasOfflineAISearch(status))
    return { tone: 'info', text: t('songSelector.aiDataNotDownloaded') }
  return null
}
