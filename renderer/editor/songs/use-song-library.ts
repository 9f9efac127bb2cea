import { App } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SongAuthor, SongMode } from '../../../bridge/records'
import { friendlySyncError } from '../../settings/songs/sync-failure'
import { hasOfflineAISearch, useSongStatus } from '../../settings/songs/use-song-status'
import { songAPI } from '../../system/song'

/** Which catalogue is searched, what it can do, and who wrote its songs. */
export function useSongLibrary(isOpen: boolean) {
  const explain = useFailureText()
  const { message } = App.useApp()
  const [mode, setMode] = useState<SongMode>('offline')
  const [isSwitching, setSwitching] = useState(false)
  const { status, failure, isSyncing, progressText, setProgressText, refresh } = useSongStatus(isOpen)

  useEffect(() => {
    if (!isOpen) return
    setProgressText('')
    songAPI.getMode().then(setMode, () => {})
  }, [isOpen, setProgressText])

  const switchMode = async (target: SongMode) => {
    if (target === mode || isSwitching) return
    setSwitching(true)
    try {
      await songAPI.setMode(target)
      setMode(target)
      setProgressText('')
      await refresh()
    } catch (error) {
      message.error(explain(error))
    }
    setSwitching(false)
  }

  const isSyncingOffline = mode === 'offline' && isSyncing
  return {
    mode,
    isSwitching,
    switchMode,
    status,
    /** empty while all is well */
    statusError: failure === undefined ? '' : explain(failure),
    /** Nothing can be searched until it is over. */
    isSyncing: isSyncingOffline,
    progressText,
    canSearchByMeaning: mode === 'online' || hasOfflineAISearch(status),
    authors: useSongAuthors(isOpen, mode, isSyncingOffline),
  }
}

export type SongLibrary = ReturnType<typeof useSongLibrary>

/** A failure of the song service in the operator's words. */
function useFailureText() {
  const { t } = useTranslation('editor')
  return (failure: unknown) => friendlySyncError(failure, (kind) => t(`songSelector.${kind}Error`))
}

interface AuthorList {
  readonly names: readonly SongAuthor[]
  readonly isLoading: boolean
  readonly failure?: unknown
}

/** Read anew for each catalogue, and when a sync has ended. */
function useSongAuthors(isOpen: boolean, mode: SongMode, isSyncing: boolean) {
  const explain = useFailureText()
  const [authors, setAuthors] = useState<AuthorList>({ names: [], isLoading: false })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the mode decides whose authors they are
  useEffect(() => {
    if (!isOpen || isSyncing) return
    let isCurrent = true
    const take = (list: AuthorList) => isCurrent && setAuthors(list)
    setAuthors(({ names }) => ({ names, isLoading: true }))
    songAPI.getAuthors().then(
      (names) => take({ names, isLoading: false }),
      (failure) => take({ names: [], isLoading: false, failure }),
    )
    return () => {
      isCurrent = false
    }
  }, [isOpen, mode, isSyncing])
  const { names, isLoading, failure } = authors
  return { names, isLoading, error: failure === undefined ? '' : explain(failure) }
}
