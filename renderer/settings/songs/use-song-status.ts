import { useCallback, useEffect, useState } from 'react'
import type { SongSyncStatus } from '../../../bridge/records'
import { songAPI } from '../../system/song'

const LOOK_AGAIN_MS = 1000

/** Whether songs can be found by their meaning without the web service. */
export const hasOfflineAISearch = (status: SongSyncStatus | null) =>
  status !== null && status.totalEmbeddings > 0 && status.embeddingVersion > 0 && status.embeddingCursorId > 0

/** The song data on this computer and what a running sync says, followed while `isActive`. */
export function useSongStatus(isActive: boolean) {
  const [status, setStatus] = useState<SongSyncStatus | null>(null)
  const [failure, setFailure] = useState<unknown>()
  const [progressText, setProgressText] = useState('')

  const refresh = useCallback(async () => {
    try {
      setStatus(await songAPI.getSyncStatus())
      setFailure(undefined)
    } catch (error) {
      setStatus(null)
      setFailure(error)
    }
  }, [])

  useEffect(() => {
    if (!isActive) return
    void refresh()
    return songAPI.onSyncProgress(({ detail }) => {
      setProgressText(detail ?? '')
      void refresh()
    })
  }, [isActive, refresh])

  // A sync that the program begins by itself tells nobody that it has begun, how far it is, nor that it has ended.
  const isSyncing = status?.syncing ?? false
  const isEmpty = status?.totalSongs === 0
  useEffect(() => {
    if (!isActive || !(isSyncing || isEmpty)) return
    const timer = setInterval(refresh, LOOK_AGAIN_MS)
    return () => clearInterval(timer)
  }, [isActive, isSyncing, isEmpty, refresh])

  return { status, failure, isSyncing, isEmpty, progressText, setProgressText, refresh }
}
