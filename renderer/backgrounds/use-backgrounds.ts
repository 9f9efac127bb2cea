import { startTransition, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { messageOf } from '../../bridge/message-of'
import type {
  BackgroundFilter,
  BackgroundResource,
  BackgroundSort,
  DownloadProgress,
  ResourceType,
} from '../../bridge/records'
import { getVideoThumbnailPath } from '../../bridge/resource-paths'
import { say } from '../../bridge/say'
import { without } from '../program/plain-data'
import { fileNameOf } from '../system/file-name'
import { resourcesAPI } from '../system/resources'
import { failureOf } from '../texts/from-main'
import { useNewest } from '../ui/use-newest'
import { isInCloud } from './is-in-cloud'

interface BackgroundsOptions {
  readonly initialFilter?: BackgroundFilter
  readonly initialSort?: BackgroundSort
  /** Loads at once and again whenever filter or sort change. */
  readonly autoLoad?: boolean
}

export type BackgroundLibrary = ReturnType<typeof useBackgrounds>

/** Downloads often end close together; one new list is enough for them. */
const RELOAD_PAUSE_MS = 100

/** The library of backgrounds, as long as something on screen shows it. */
export function useBackgrounds({
  initialFilter = {},
  initialSort = 'score-desc',
  autoLoad = true,
}: BackgroundsOptions = {}) {
  const [resources, setResources] = useState<readonly BackgroundResource[]>([])
  const [loading, setLoading] = useState(true)
  const [error, setError] = useState<string | null>(null)
  const [filter, setFilter] = useState(initialFilter)
  const [sort, setSort] = useState(initialSort)
  const hasLoaded = useRef(false)
  const newestLoad = useRef(0)

  const reload = useCallback(async () => {
    const load = ++newestLoad.current
    const isNewest = () => load === newestLoad.current
    if (!hasLoaded.current) setLoading(true)
    setError(null)
    try {
      const list = await resourcesAPI.getBackgrounds(filter, sort)
      if (!isNewest()) return
      // What a later load brings is drawn when there is time, as the operator may be scrolling.
      if (hasLoaded.current) startTransition(() => setResources(list))
      else setResources(list)
      hasLoaded.current = true
    } catch (reason) {
      console.error('Failed to load background resources:', reason)
      const shipped = await listShippedBackgrounds().catch(() => undefined)
      if (!isNewest()) return
      if (shipped) setResources(shipped)
      else setError(messageOf(reason, '加载资源失败'))
    }
    setLoading(false)
  }, [filter, sort])

  useEffect(() => {
    if (autoLoad) void reload()
  }, [autoLoad, reload])

  // After a sign-in the catalogue fills by itself, and other windows and dialogs change it, too.
  const reloadSoon = useSoon(reload)
  useEffect(() => resourcesAPI.onSyncCatalogUpdated(reloadSoon), [reloadSoon])

  const change = useCallback((id: string, fields: Partial<BackgroundResource>) => {
    setResources((list) =>
      list.map((resource) => (resource.id === id ? { ...resource, ...fields } : resource)),
    )
  }, [])

  const setResourceFavorite = useCallback(
    async (id: string, isFavorite: boolean) => {
      change(id, { isFavorite })
      const isStored = await resourcesAPI.setFavorite(id, isFavorite).catch(() => false)
      if (isStored) return
      change(id, { isFavorite: !isFavorite })
      throw failureOf(say('favourite-not-kept'))
    },
    [change],
  )

  const markCloudResourceDeleted = useCallback(
    (id: string) => change(id, { downloadStatus: 'available', localPath: '' }),
    [change],
  )

  const downloads = useDownloads(resources, reloadSoon)
  const byType = useMemo(() => {
    const ofType = (type: ResourceType) => resources.filter((resource) => resource.type === type)
    const [images, videos] = [ofType('image'), ofType('video')]
    return { images, videos, imagePaths: pathsOf(images), videoPaths: pathsOf(videos) }
  }, [resources])

  // The same object while nothing changes: the tiles needn't be drawn again for each touch of a slider beside them.
  return useMemo(
    () => ({
      resources,
      ...byType,
      loading,
      /** why the last load showed nothing new */
      error,
      filter,
      /** replaces the whole filter */
      setFilter,
      sort,
      setSort,
      reload,
      setResourceFavorite,
      markCloudResourceDeleted,
      ...downloads,
    }),
    [
      resources,
      byType,
      loading,
      error,
      filter,
      sort,
      reload,
      setResourceFavorite,
      markCloudResourceDeleted,
      downloads,
    ],
  )
}

/** Runs once for several calls that come close together. */
function useSoon(run: () => void): () => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const newest = useNewest(run)
  useEffect(() => () => clearTimeout(timer.current), [])
  return useCallback(() => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => newest.current(), RELOAD_PAUSE_MS)
  }, [newest])
}

const pathsOf = (resources: readonly BackgroundResource[]) =>
  resources.map(({ localPath }) => localPath).filter(Boolean)

/** Follows what is being fetched from the cloud, and fetches missing pictures unasked: each once, videos never. */
function useDownloads(resources: readonly BackgroundResource[], reloadSoon: () => void) {
  const [downloadProgress, setDownloadProgress] = useState<Readonly<Record<string, number>>>({})
  const [downloadFailures, setDownloadFailures] = useState<Readonly<Record<string, string>>>({})
  const fetched = useRef(new Set<string>())

  const forget = useCallback((id: string) => {
    setDownloadProgress(({ [id]: _ended, ...others }) => others)
  }, [])

  useEffect(
    () =>
      resourcesAPI.onSyncDownloadProgress(({ taskId, status, progress, error }: DownloadProgress) => {
        if (status === 'downloading' || status === 'verifying') {
          setDownloadProgress((table) =>
            table[taskId] === progress ? table : { ...table, [taskId]: progress },
          )
        } else if (status !== 'pending') forget(taskId)
        if (status === 'error') setDownloadFailures((table) => ({ ...table, [taskId]: error ?? '' }))
        if (status === 'done') reloadSoon()
      }),
    [reloadSoon, forget],
  )

  const downloadResource = useCallback(
    async (id: string) => {
      setDownloadProgress((table) => ({ [id]: 0, ...table }))
      setDownloadFailures((table) => without(table, id))
      try {
        const task = await resourcesAPI.syncDownload(id)
        if (task === null) forget(id)
        // It may be here already, and then nothing more is heard of it.
        reloadSoon()
      } catch (error) {
        forget(id)
        throw error
      }
    },
    [forget, reloadSoon],
  )

  useEffect(() => {
    // One that has left the library is a new one when it comes back.
    const listed = new Set(resources.map(({ id }) => id))
    for (const id of fetched.current) if (!listed.has(id)) fetched.current.delete(id)
    for (const { id, type, source, downloadStatus } of resources) {
      if (type !== 'image' || source !== 'cloud' || downloadStatus !== 'available') continue
      if (fetched.current.has(id)) continue
      fetched.current.add(id)
      downloadResource(id).catch((error) => console.warn(`Background ${id} was not fetched:`, error))
    }
    // What is here or gone has nothing running any more, whatever was heard of it.
    const here = new Set(resources.filter((resource) => !isInCloud(resource)).map(({ id }) => id))
    setDownloadProgress((table) => {
      const ended = Object.keys(table).filter((id) => here.has(id) || !listed.has(id))
      return ended.length > 0 ? without(table, ...ended) : table
    })
  }, [resources, downloadResource])

  return useMemo(
    () => ({
      downloadResource,
      downloadProgress,
      /** why the last try has failed, by id */
      downloadFailures,
      isDownloading: (id: string) => id in downloadProgress,
    }),
    [downloadResource, downloadProgress, downloadFailures],
  )
}

/** When the library can't be read, the files that ship with the program can still be used. */
async function listShippedBackgrounds(): Promise<BackgroundResource[]> {
  const [images, videos] = await Promise.all([
    resourcesAPI.getBackgroundImages(),
    resourcesAPI.getBackgroundVideos(),
  ])
  return [
    ...images.map((path) => shippedFile(path, 'image')),
    ...videos.map((path) => shippedFile(path, 'video')),
  ]
}

function shippedFile(localPath: string, type: ResourceType): BackgroundResource {
  const now = Date.now()
  return {
    id: `legacy:${localPath}`,
    packageId: 'builtin',
    filename: fileNameOf(localPath),
    type,
    localPath,
    thumbnailPath: type === 'video' ? getVideoThumbnailPath(localPath) : localPath,
    createdAt: now,
    updatedAt: now,
    isUserResource: false,
    isFavorite: false,
    source: 'builtin',
  }
}
