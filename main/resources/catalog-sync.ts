/*
 * Keeps the local rows of two remote catalogues, the published backgrounds and the Bible versions,
 * in step with the web side. The version last stored for each catalogue is the cursor of its sync
 * state. A run compares it with the version on offer, writes the rows and only then moves the
 * cursor, so a run that breaks off in between does the work again. The first run, the timer and
 * the sign-in all go through syncResources, which turns trouble with either catalogue into a flag
 * or a log line instead of an exception.
 */
import { joinAddress } from '../../bridge/join-address'
import { ask, unlessRefused } from '../../bridge/platform/ask'
import { bibles, type PublishedBackground, publishedBackgrounds } from '../../bridge/platform/catalogues'
import type { ReplyOf } from '../../bridge/platform/route'
import type { ResourceSyncResult } from '../../bridge/records'
import { webServiceUrl } from '../cloud/platform'
import { inNameOf } from '../cloud/platform-request'
import { askWebService } from '../library/web-service'
import { logDetail } from '../log-detail'
import { downloadVideoThumbnails, resetBrokenDownloads } from './catalog-downloads'
import {
  type CatalogueRow,
  deleteCloudResources,
  ensureCloudResourcesTable,
  getCloudResources,
  getSyncState,
  updateSyncState,
  upsertCloudResources,
} from './cloud-rows'
import { syncAllSpaceBackgrounds } from './space-backgrounds'

const RESOURCE_SYNC_INTERVAL_MS = 6 * 60 * 60 * 1000

type TokenGetter = () => Promise<string | null>

/** Brings the copies of both catalogues up to date: the Bible versions, and with a token the published backgrounds. */
export async function syncResources(accessToken: string | null): Promise<ResourceSyncResult> {
  ensureCloudResourcesTable()
  let [backgroundsUpdated, bibleUpdated] = [false, false]
  // Begins as a failure when there is a token, so that an exception in syncPublishedBackgrounds is
  // still reported. With null nothing was tried, and the flag stays false.
  let backgroundsFailed = accessToken !== null
  try {
    if (accessToken) {
      const outcome = await syncPublishedBackgrounds(accessToken)
      backgroundsUpdated = outcome === 'updated'
      backgroundsFailed = outcome === 'refused'
    }
    // A refusal of the backgrounds is a return value, so the Bibles still get their turn. An
    // exception there skips them until the next run.
    bibleUpdated = await syncBibles()
  } catch (error) {
    console.error('[ResourceSync] Sync failed:', error)
  }
  // Spreading false adds nothing: the key is present only when the backgrounds failed.
  return { backgroundsUpdated, bibleUpdated, ...(backgroundsFailed && { backgroundsFailed }) }
}

async function syncPublishedBackgrounds(token: string): Promise<'updated' | 'unchanged' | 'refused'> {
  const reply = await unlessRefused(ask(inNameOf(token), publishedBackgrounds.list, {}))
  const { version, catalog }: Partial<ReplyOf<typeof publishedBackgrounds.list>> = reply ?? {}
  // Whatever isn't a catalogue mustn't empty ours, and with it what the user has written about the backgrounds.
  if (typeof version !== 'number' || !Array.isArray(catalog)) {
    console.error('[ResourceSync] 拉取 platform 已发布背景失败')
    return 'refused'
  }
  const offered = new Set(catalog.map(({ id }) => id))
  const known = new Set(getPublishedCloudResourceIds())
  // With a, b and c stored and a, b and d offered, c is gone, and d makes the every() below fail.
  const gone = [...known].filter((id) => !offered.has(id))
  if (gone.length > 0) {
    deleteCloudResources(gone)
    logDetail(`[ResourceSync] 清理 ${gone.length} 条失效的 published 背景缓存`)
  }
  const isNewer = version > storedVersion('backgrounds')
  // The test for unknown ids brings rows back that were deleted here while the stored version is
  // still the current one.
  if (!isNewer && gone.length === 0 && catalog.every(({ id }) => known.has(id))) return 'unchanged'

  upsertCloudResources(catalog.map((entry) => toRow(entry, version)))
  updateSyncState('backgrounds', null, String(version))
  logDetail(`[ResourceSync] Backgrounds catalog synced (platform): ${catalog.length} entries`)
  return 'updated'
}

function toRow(entry: PublishedBackground, version: number): CatalogueRow {
  // The address column is NOT NULL, hence the empty string. The thumbnail's address travels inside
  // the metadata JSON, and an empty list of presets is stored as null.
  const { id, type, filename, downloadUrl = '', checksum, size, metadata, thumbnailUrl, stylePresets } = entry
  return {
    id,
    resourceType: type === 'image' ? 'background-image' : 'background-video',
    filename,
    downloadUrl,
    checksum: checksum ?? null,
    size: size ?? null,
    metadataJson: metadata ? JSON.stringify({ ...metadata, ...(thumbnailUrl && { thumbnailUrl }) }) : null,
    stylePresetsJson: stylePresets?.length ? JSON.stringify(stylePresets) : null,
    catalogVersion: version,
    spaceId: null,
  }
}

async function syncBibles(): Promise<boolean> {
  const { bible } = await askWebService(bibles.manifest, {})
  const version = bible?.catalogVersion ?? 0
  // A manifest without a Bible part counts as version 0, which isn't above a stored 0, so the list
  // isn't asked for.
  if (version <= storedVersion('bible')) return false
  const offered = await askWebService(bibles.list, {})
  upsertCloudResources(
    offered.catalog.map(({ code, filename, downloadUrl, checksum, size, ...more }) => ({
      id: `bible-${code}`,
      resourceType: 'bible',
      filename,
      downloadUrl: onWebService(downloadUrl),
      checksum: checksum ?? null,
      size: size ?? null,
      metadataJson: JSON.stringify({
        code,
        chineseName: more.chineseName,
        englishName: more.englishName,
        language: more.language,
        scope: more.scope,
        bookCount: more.bookCount,
      }),
      stylePresetsJson: null,
      catalogVersion: offered.version,
      spaceId: null,
    })),
  )
  // The manifest's version is stored, because that is what the next run compares. The rows carry
  // the version of the list.
  updateSyncState('bible', null, String(version))
  logDetail(`[ResourceSync] Bible catalog synced: ${offered.catalog.length} entries`)
  return true
}

const onWebService = (path: string) => joinAddress(webServiceUrl(), path)

/**
 * A missing cursor gives 0 and an unreadable one NaN, which becomes 0 too, so every positive
 * version is newer.
 */
const storedVersion = (catalogue: 'backgrounds' | 'bible') => Number(getSyncState(catalogue).cursor) || 0

/**
 * Rows with a spaceId belong to a space. If they were included, the sync would delete them as no
 * longer offered.
 */
const getPublishedCloudResourceIds = () =>
  (['background-image', 'background-video'] as const)
    .flatMap((type) => getCloudResources(type))
    .filter(({ spaceId }) => spaceId === null)
    .map(({ id }) => id)

let repeatedSync: NodeJS.Timeout | undefined

/** Syncs now and every few hours. `onUpdated` hears when the first run has found something new. */
export async function initResourceSync(getToken: TokenGetter, onUpdated: () => void): Promise<void> {
  const run = async () => {
    try {
      // A token that can't be had counts as signed out, so the Bibles are synced all the same.
      return await syncResources(await getToken().catch(() => null))
    } finally {
      downloadVideoThumbnails()
    }
  }
  // A second call replaces the timer instead of adding another.
  clearInterval(repeatedSync)
  repeatedSync = setInterval(() => {
    run().catch((error) => console.error('[ResourceSync] Periodic sync failed:', error))
  }, RESOURCE_SYNC_INTERVAL_MS)
  // Never the reason why the program doesn't end.
  repeatedSync.unref()
  try {
    resetBrokenDownloads()
    // The timer is set already, so after a failed first run the next attempt comes six hours after
    // the start.
    if (hasNews(await run())) onUpdated()
  } catch (error) {
    console.error('[ResourceSync] Initial sync failed:', error)
  }
}

export function stopResourceSync(): void {
  clearInterval(repeatedSync)
}

/** Fetches what only a signed-in person sees. */
export async function syncAfterSignIn(token: string, onUpdated: () => void): Promise<void> {
  // Not awaited: the spaces are synced beside the catalogues, and onUpdated doesn't wait for them.
  void syncAllSpaceBackgrounds(token).catch((error) =>
    console.error('[ResourceSync] Space backgrounds failed:', error),
  )
  try {
    const result = await syncResources(token)
    if (result.backgroundsUpdated) downloadVideoThumbnails()
    if (hasNews(result)) onUpdated()
  } catch (error) {
    console.error('[ResourceSync] Auth-triggered sync failed:', error)
  }
}

const hasNews = ({ backgroundsUpdated, bibleUpdated }: ResourceSyncResult) =>
  backgroundsUpdated || bibleUpdated
