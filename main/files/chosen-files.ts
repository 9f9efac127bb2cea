import { realpath } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { hostOf } from '../../bridge/checks/media-sources'
import { getResourcePath, getUserDataPath } from '../own-folders'
import { forgetReplacedMedia } from '../programs/lost-media'
import { getCloudCachePath, getUserResourcePath } from '../resources/resource-paths'
import { isWithin } from './is-within'
import { readStoredJson, writeStoredJson } from './stored-json'

/** Enough for the pictures of some years; the ones chosen last stay. */
const MAX_REMEMBERED = 5000

const listPath = () => join(getUserDataPath(), 'chosen-files.json')

/** Read once for each data folder. */
let remembered: { readonly list: string; readonly paths: Set<string> } | undefined

function chosenFiles(): Set<string> {
  const list = listPath()
  if (remembered?.list !== list) {
    const stored = readStoredJson(list)
    remembered = {
      list,
      paths: new Set(Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []),
    }
  }
  return remembered.paths
}

/**
 * Notes the files that the user has picked in a dialog or dropped on a window, and answers them. Programmes come from
 * many hands and can name any file of this computer: only noted ones may travel on in a saved programme.
 */
export function noteChosenFiles<Paths extends readonly string[]>(paths: Paths): Paths {
  const chosen = chosenFiles()
  for (const path of paths.map((one) => resolve(one))) {
    chosen.delete(path)
    chosen.add(path)
  }
  for (const oldest of chosen) {
    if (chosen.size <= MAX_REMEMBERED) break
    chosen.delete(oldest)
  }
  forgetReplacedMedia(paths)
  try {
    if (paths.length > 0) writeStoredJson(listPath(), [...chosen])
  } catch (error) {
    console.warn('A chosen file could not be noted:', error)
  }
  return paths
}

/**
 * The computers of the network that the user has had to do with: files were chosen there, or the program keeps its own
 * there. Programmes may name media on them, and on no others.
 */
export function getKnownHosts(): Set<string> {
  const places = [...chosenFiles(), getUserDataPath(), getResourcePath()]
  return new Set(places.flatMap((path) => hostOf(path) ?? []))
}

/** Where the program itself puts media. Its other files, sign-in and settings among them, are nobody's pictures. */
const mediaFolders = () => [
  getResourcePath(),
  getUserResourcePath(),
  getCloudCachePath(),
  ...['downloads', 'qz-packages', 'ppt-cache', 'pdf-cache', 'video-cache'].map((name) =>
    join(getUserDataPath(), name),
  ),
]

/**
 * Whether a file may leave this computer with a programme, packed into it or shown on phones. `realPath` is the same
 * file with every link followed.
 */
export async function mayTravel(path: string, realPath: string): Promise<boolean> {
  if (chosenFiles().has(resolve(path))) return true
  for (const folder of mediaFolders()) {
    if (isWithin(await realpath(folder).catch(() => folder), realPath)) return true
  }
  return false
}
