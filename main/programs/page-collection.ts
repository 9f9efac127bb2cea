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

/** The page images of a folder in page order, whatever the renderer named them and wherever it began to count. */
export async function collectPngPagesFromDir(folder: string, pageCount: number): Promise<SlidePage[]> {
  if (pageCount <= 0) return []
  const files = (await listGeneratedPngNames(folder)).map((name) => ({
    name,
    number: Number(name.match(/(\d+)\.png$/i)?.[1] ?? Number.POSITIVE_INFINITY),
  }))
  const numbers = files.map(({ number }) => number).filter(Number.isFinite)
  const toPage = (index: number, name: string): SlidePage => {
    const image = path.join(folder, name)
    return { index, imageUrl: image, thumbnailUrl: image }
  }

  const pages: SlidePage[] = []
  if (numbers.length > 0) {
    const isOneBased = Math.min(...numbers) >= 1 && Math.max(...numbers) <= pageCount
    for (let index = 0; index < pageCount; index++) {
      const file = files.find(({ number }) => number === index + Number(isOneBased))
      if (file) pages.push(toPage(index, file.name))
    }
    if (pages.length === pageCount) return pages
  }

  const sorted = files.toSorted((a, b) => a.number - b.number || (a.name < b.name ? -1 : 1))
  if (sorted.length >= pageCount)
    pages.push(...sorted.slice(0, pageCount).map(({ name }, index) => toPage(index, name)))
  return pages
}

/** Empty when the folder can't be listed. */
export async function listGeneratedPngNames(folder: string): Promise<string[]> {
  return (await readdir(folder).catch(() => [])).filter((name) => /\.png$/i.test(name))
}

/** Removes page images and single-page PDF files; what can't be removed stays. */
export async function cleanupGeneratedFiles(folder: string, keep: readonly string[] = []): Promise<void> {
  const generated = (await readdir(folder).catch(() => [])).filter(
    (name) => /\.png$|^page-.*\.pdf$/i.test(name) && !keep.includes(path.join(folder, name)),
  )
  await Promise.all(generated.map((name) => rm(path.join(folder, name), { force: true }).catch(() => {})))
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
