import { readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import type { SlidePage } from '../../bridge/records'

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
