import { bringPicture, locatePicture } from '../manuscript/pictures'
import { useSermon } from './sermon-document'
import type { Pages } from './sermon-pages'

/** Pictures of the web that lie on this computer by now, by their addresses. */
const fetched = new Map<string, string>()

/** Where a picture of the manuscript can be shown from; the address itself while that isn't known. */
export function findPicture(
  address: string,
  manuscriptPath = useSermon.getState().manuscriptFilePath,
): string {
  return fetched.get(address) ?? locatePicture(address, manuscriptPath)
}

/** Brings a picture from the web here, when it is one. */
export async function fetchPicture(address: string): Promise<void> {
  if (fetched.has(address)) return
  const place = await bringPicture(address, '')
  if (place !== address) fetched.set(address, place)
}

/** The screens get pictures that they can show. */
export const locatePictures = (pages: Pages, manuscriptPath: string): Pages =>
  pages.map((page) =>
    page.imagePath ? { ...page, imagePath: findPicture(page.imagePath, manuscriptPath) } : page,
  )
