import { mkdir, readdir, rename, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isHugePicture } from '../resources/media-facts'

const placeAside = (path: string) => join(dirname(path), 'whole', basename(path))

/**
 * Leaves an empty file in the place of each unpacked picture that would hold the screens up, and answers which. The
 * pictures themselves stay for the next save: a church may have no other copy.
 */
export async function setHugePicturesAside(extractDir: string): Promise<string[]> {
  const entries = await readdir(extractDir, { recursive: true, withFileTypes: true })
  const huge: string[] = []
  for (const { parentPath, name } of entries.filter((entry) => entry.isFile())) {
    const path = join(parentPath, name)
    if (await isHugePicture(path)) huge.push(path)
  }
  for (const path of huge) {
    await mkdir(dirname(placeAside(path)), { recursive: true })
    await rename(path, placeAside(path))
    await writeFile(path, '')
  }
  return huge
}

/** What a save has to take for this file. */
export async function findWholeFile(path: string): Promise<string> {
  const sizeOf = (file: string) =>
    stat(file).then(
      ({ size }) => size,
      () => undefined,
    )
  const isSetAside = (await sizeOf(path)) === 0 && (await sizeOf(placeAside(path))) !== undefined
  return isSetAside ? placeAside(path) : path
}
