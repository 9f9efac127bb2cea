import { create } from 'zustand'
import type { UpdateInfo } from '../../bridge/records'
import { putIntoWords } from '../texts/from-main'

interface UpdateState {
  readonly checking: boolean
  readonly available: boolean
  readonly downloading: boolean
  readonly downloaded: boolean
  /** whole per cent */
  readonly progress: number
  readonly newVersion: string
  /** why the last attempt failed */
  readonly error: string | null
}

const nothing: UpdateState = {
  checking: false,
  available: false,
  downloading: false,
  downloaded: false,
  progress: 0,
  newVersion: '',
  error: null,
}

/** How far the next version of the program has come, for every screen that speaks of it. */
export const useUpdateState = create<UpdateState>()(() => nothing)

/** What a screen says about an event besides showing the state. */
interface UpdateListener {
  readonly onNotAvailable?: () => void
  readonly onProgress?: (percent: number) => void
  readonly onDownloaded?: (update: UpdateInfo) => void
  readonly onError?: (error: string) => void
}

/** Keeps the state up to date until the function it returns is called. Several screens may do so at once. */
export function followUpdates(listener: UpdateListener): () => void {
  const { updater } = globalThis
  if (!updater) return () => {}
  const change = (changes: Partial<UpdateState>) => useUpdateState.setState(changes)
  const stops = [
    updater.onCheckingForUpdate(() => change({ checking: true, error: null })),
    updater.onUpdateAvailable(({ version }) =>
      change({ checking: false, available: true, downloaded: false, newVersion: version, error: null }),
    ),
    updater.onUpdateNotAvailable(() => {
      const { error, newVersion } = useUpdateState.getState()
      change({ ...nothing, newVersion, error })
      listener.onNotAvailable?.()
    }),
    updater.onDownloadProgress(({ percent }) => {
      const progress = Math.min(100, Math.max(0, Math.round(percent)))
      const now = { checking: false, available: true, downloading: true, downloaded: false, error: null }
      change({ ...now, progress })
      listener.onProgress?.(progress)
    }),
    updater.onUpdateDownloaded((update) => {
      const now = { checking: false, available: true, downloading: false, downloaded: true, error: null }
      change({ ...now, progress: 100, newVersion: update.version })
      listener.onDownloaded?.(update)
    }),
    updater.onUpdateError((message, said) => {
      const error = putIntoWords({ message, said })
      change({ checking: false, downloading: false, error })
      listener.onError?.(error)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
