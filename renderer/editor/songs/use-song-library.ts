import { App } from 'antd'
import { useEffect, useState } from 'react'
import { messageOf } from '../../../bridge/message-of'
import type { SongAuthor, SongMode } from '../../../bridge/records'
import { hasOfflineAISearch, useSongStatus } from '../../settings/songs/use-song-status'
import { songAPI } from '../../system/song'

/** Which catalogue is searched, what it can do, and who wrote its songs. */
export function useSongLibrary(isOpen: boolean) {
  const { message } = App.useApp()
  const [mode, setMode] = useState<SongMode>('offline')
  const [isSwitching, setSwitching] = useState(false)
  const { status, failure, isSyncing, isEmpty, progressText, setProgressText, refresh } =
    useSongStatus(isOpen)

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
      message.error(messageOf(error))
    }
    setSwitching(false)
  }

  // While only search data is fetched, the songs are all there.
  const isSyncingOffline = mode === 'offline' && isSyncing && status?.syncingTarget !== 'embeddings'
  return {
    mode,
    isSwitching,
    switchMode,
    status,
    /** empty while all is well */
    statusError: failure === undefined ? '' : messageOf(failure),
    /** Nothing can be searched until it is over. */
    isSyncing: isSyncingOffline,
    /** The first songs come a moment after the program's first start. */
    isEmpty: mode === 'offline' && isEmpty,
    progressText,
    canSearchByMeaning: mode === 'online' || hasOfflineAISearch(status),
    authors: useSongAuthors(isOpen, mode, isSyncingOffline, isEmpty),
  }
}

export type SongLibrary = ReturnType<typeof useSongLibrary>

interface AuthorList {
  readonly names: readonly SongAuthor[]
  readonly isLoading: boolean
  readonly failure?: unknown
}

/** Read anew for each catalogue, and when a sync has ended or brought the first songs. */
function useSongAuthors(isOpen: boolean, mode: SongMode, isSyncing: boolean, isEmpty: boolean) {
  const [authors, setAuthors] = useState<AuthorList>({ names: [], isLoading: false })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the mode and what it holds decide whose authors they are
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
  }, [isOpen, mode, isSyncing, isEmpty])
  const { names, isLoading, failure } = authors
  return { names, isLoading, error: failure === undefined ? '' : messageOf(failure) }
}
