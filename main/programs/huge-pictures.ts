import { mkdir, readdir, rename, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { PICTURE_PIXELS, SHOWN_PIXELS } from '../../bridge/checks/limits'
import { isWithin } from '../files/is-within'
import { countPixels } from '../resources/media-facts'
import { drawForScreens } from '../resources/small-pictures'
import { getUnpackedFolder } from './unpacked-copies'

const placeAside = (path: string) => join(dirname(path), 'whole', basename(path))

/**
 * Puts a smaller copy in the place of each unpacked picture that would hold the screens up, and an empty file where none
 * can be drawn, and answers which those are. The pictures themselves stay for the next save: a church may have no other
 * copy.
 */
export async function setHugePicturesAside(extractDir: string): Promise<string[]> {
  const entries = await readdir(extractDir, { recursive: true, withFileTypes: true })
  const unseen: string[] = []
  for (const { parentPath, name } of entries.filter((entry) => entry.isFile())) {
    const path = join(parentPath, name)
    const pixels = await countPixels(path)
    if (pixels <= SHOWN_PIXELS) continue
    const aside = placeAside(path)
    await mkdir(dirname(aside), { recursive: true })
    await rename(path, aside)
    if (pixels > PICTURE_PIXELS) {
      await writeFile(path, '')
      unseen.push(path)
    } else {
      // What can't be read for a copy is shown as far as a screen can read it.
      await drawForScreens(aside, path).catch(() => rename(aside, path))
    }
  }
  return unseen
}

/** What a save has to take for this file. */
export async function findWholeFile(path: string): Promise<string> {
  // Elsewhere a folder of that name is somebody's own.
  if (!isWithin(getUnpackedFolder(), path)) return path
  const isSetAside = await stat(placeAside(path)).then(
    (aside) => aside.isFile(),
    () => false,
  )
  return isSetAside ? placeAside(path) : path
}
