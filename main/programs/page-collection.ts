import { mkdir, mkdtemp, readdir, rename, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createLanes } from '../../bridge/lanes'
import type { SlidePage } from '../../bridge/records'
import { explainFullDisk } from '../files/file-errors'
import { getUserDataPath } from '../own-folders'

/** Phones ask for page images by these names, the id of the file and the name of the image. */
type PageCacheName = 'ppt-cache' | 'pdf-cache'

export const getCacheDir = (cache: PageCacheName) => path.join(getUserDataPath(), cache)

/** The same for a file as long as it stays unchanged. */
export async function generatePageCacheId(filePath: string): Promise<string> {
  const status = await stat(filePath).catch(() => undefined)
  return hashKey(status ? `${filePath}|${status.size}|${status.mtimeMs}` : filePath)
}

export function hashKey(key: string): string {
  let hash = 0
  for (let index = 0; index < key.length; index++) hash = (hash * 31 + key.charCodeAt(index)) | 0
  return Math.abs(hash).toString(36)
}

/** Removes the page images of one file. The id comes from a page: it may only name a folder of the cache itself. */
export async function removePageFolder(cache: PageCacheName, id: string): Promise<void> {
  if (!id || id === '.' || id === '..' || /[\\/]/.test(id)) return
  await rm(path.join(getCacheDir(cache), id), { recursive: true, force: true })
}

const WORK_FOLDER = '.import-'

/** By the folder of a file's page images: nothing else happens to them meanwhile. */
export const whenNotImporting = createLanes()

/**
 * Runs an import in a fresh folder beside the file's page images, so that only whole pages ever stand among
 * them. Two imports of one file take turns.
 */
export const importInto = <T>(pageFolder: string, work: (workFolder: string) => Promise<T>): Promise<T> =>
  whenNotImporting(pageFolder, async () => {
    await mkdir(pageFolder, { recursive: true })
    const leftovers = (await readdir(pageFolder)).filter((name) => name.startsWith(WORK_FOLDER))
    await Promise.all(leftovers.map((name) => removeFolder(path.join(pageFolder, name))))
    const workFolder = await mkdtemp(path.join(pageFolder, WORK_FOLDER))
    try {
      return await work(workFolder)
    } catch (error) {
      throw await explainFullDisk(error, [pageFolder, tmpdir()])
    } finally {
      await removeFolder(workFolder)
    }
  })

const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true }).catch(() => {})

/** Gives finished pages the names under which programmes and phones find them. */
export async function placePages(pages: readonly SlidePage[], pageFolder: string): Promise<SlidePage[]> {
  const placed: SlidePage[] = []
  for (const { index, imageUrl } of pages) {
    const image = path.join(pageFolder, `page-${index}.png`)
    await rename(imageUrl, image)
    placed.push({ index, imageUrl: image, thumbnailUrl: image })
  }
  return placed
}
