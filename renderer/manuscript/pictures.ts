import { toFileUrl } from '../../bridge/file-url'
import { isAbsoluteFilePath } from '../../bridge/resource-paths'

const WEB_ADDRESS = /^[a-z][a-z\d+.-]+:/i

/** A manuscript names its pictures as they lie beside it; the screens know nothing of that folder. */
export function locatePicture(address: string, manuscriptPath: string): string {
  if (!address || WEB_ADDRESS.test(address)) return address
  const path = decodeAddress(address)
  if (isAbsoluteFilePath(path)) return toFileUrl(path)
  return manuscriptPath ? toFileUrl(manuscriptPath.replace(/[^\\/]*$/, '') + path) : address
}

const isOnTheWeb = (address: string) => /^https?:/i.test(address)

/** The same, for a picture of the web as a copy on this computer: the screens load none from elsewhere. */
export async function bringPicture(address: string, manuscriptPath: string): Promise<string> {
  const copy = isOnTheWeb(address) && (await sermonDesk.fetchPicture(address))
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
