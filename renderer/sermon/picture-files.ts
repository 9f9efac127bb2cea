import type { Node } from '@tiptap/pm/model'
import { bringPicture, isElsewhere, locatePicture } from '../manuscript/pictures'
import { type SermonState, useSermon } from './sermon-document'
import type { Pages } from './sermon-pages'

/** Pictures of the web that lie on this computer by now, by their addresses. */
const fetched = new Map<string, string>()

/** Where a picture of the manuscript can be shown from; the address itself while that isn't known. */
export function findPicture(
  address: string,
  { manuscriptFilePath, picturesBeside = manuscriptFilePath }: SermonState = useSermon.getState(),
): string {
  return fetched.get(address) ?? locatePicture(address, picturesBeside)
}

/**
 * Pictures that came with a text from elsewhere. Whoever serves them would hear that somebody reads it, so they wait
 * until the preacher wants to see them. What is put in here is wanted.
 */
const held = new Set<string>()

export const isHeld = (address: string) => held.has(address)

export function holdPictures(text: Node): void {
  text.descendants(({ type, attrs }) => {
    if (type.name === 'image' && isElsewhere(attrs.src ?? '')) held.add(attrs.src)
  })
}

export const releasePictures = () => held.clear()
/** Somebody has typed its address. */
export const releasePicture = (address: string) => held.delete(address)

/** Brings a picture from the web here, when it is one. Answers whether it had to come from there. */
export async function fetchPicture(address: string): Promise<boolean> {
  if (fetched.has(address)) return false
  const isAsked = !isHeld(address)
  const place = await bringPicture(address, '', isAsked)
  if (place === address) return false
  fetched.set(address, place)
  return isAsked
}

/** The screens get pictures that they can show. */
export const locatePictures = (pages: Pages, sermon: SermonState): Pages =>
  pages.map((page) => (page.imagePath ? { ...page, imagePath: findPicture(page.imagePath, sermon) } : page))
