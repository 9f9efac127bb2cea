import { hostOf, isPictureItself } from '../../bridge/checks/media-sources'
import { toFileUrl } from '../../bridge/file-url'
import { isAbsoluteFilePath } from '../../bridge/resource-paths'

const WEB_ADDRESS = /^[a-z][a-z\d+.-]+:/i

/**
 * A manuscript names its pictures as they lie beside it; the screens know nothing of that folder. Empty for one on
 * another computer of the network, unless the manuscript lies there, too: it would hear who reads the manuscript.
 */
export function locatePicture(address: string, manuscriptPath: string): string {
  const path = decodeAddress(address)
  // A drawing can repeat its own parts without end, and take all memory.
  if (/^\s*data:/i.test(path) && !isPictureItself(path)) return ''
  const host = hostOf(path)
  if (host !== undefined && host !== hostOf(manuscriptPath)) return ''
  if (!address || WEB_ADDRESS.test(address)) return address
  if (isAbsoluteFilePath(path)) return toFileUrl(path)
  return manuscriptPath ? toFileUrl(folderOf(manuscriptPath) + path) : address
}

const folderOf = (path: string) => path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)

export const areNeighbours = (path: string, other: string) => folderOf(path) === folderOf(other)

/** Whether an address says only how to get there from the manuscript. */
export const isRelative = (address: string) =>
  address !== '' && !WEB_ADDRESS.test(address) && !isAbsoluteFilePath(decodeAddress(address))

export const isElsewhere = (address: string) =>
  /^https?:/i.test(address) || hostOf(decodeAddress(address)) !== undefined

/**
 * The same, for a picture of the web as a copy on this computer: the screens load none from elsewhere. Computers of the
 * network that the user works with are as good as this one. Whoever serves the picture hears of it, so it is only
 * fetched when somebody has asked for it.
 */
export async function bringPicture(
  address: string,
  manuscriptPath: string,
  isAsked = false,
): Promise<string> {
  const copy = isElsewhere(address) && (await sermonDesk.fetchPicture(address, isAsked))
  return copy ? toFileUrl(copy) : locatePicture(address, manuscriptPath)
}

/** Other editors write blanks and Chinese letters of a file name as "%20" and the like. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}
