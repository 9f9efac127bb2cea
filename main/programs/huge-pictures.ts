import { copyFile, mkdir, rename, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { AT_ONCE_PIXELS, PICTURE_PIXELS } from '../../bridge/checks/limits'
import { isWithin } from '../files/is-within'
import { findCopyForScreens } from '../resources/small-pictures'
import type { LargePicture } from './open-package'
import { getUnpackedFolder } from './unpacked-copies'

const placeAside = (path: string) => join(dirname(path), 'whole', basename(path))

/**
 * Puts a smaller copy in the place of each unpacked picture that would hold the screens up, and an empty file where none
 * can be drawn, and answers which those are. The pictures themselves stay for the next save: a church may have no other
 * copy.
 */
export async function setHugePicturesAside(pictures: readonly LargePicture[]): Promise<string[]> {
  const unseen: string[] = []
  for (const { path, pixels } of pictures) {
    if (pixels > PICTURE_PIXELS) {
      await setAside(path)
      await writeFile(path, '')
      unseen.push(path)
      continue
    }
    // Until the copy is there, and where none can be drawn, the picture itself is shown as far as a screen can read it.
    const copy = await findCopyForScreens(path, pixels > AT_ONCE_PIXELS).catch(() => undefined)
    if (!copy) continue
    const aside = await setAside(path)
    await copyFile(copy, path).catch(() => rename(aside, path))
  }
  return unseen
}

async function setAside(path: string): Promise<string> {
  const aside = placeAside(path)
  await mkdir(dirname(aside), { recursive: true })
  await rename(path, aside)
  return aside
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
