import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { DamagedProgram } from '../../bridge/checks/damaged-program'
import { SHOWN_PIXELS } from '../../bridge/checks/limits'
import { fromHosts, onlyBrought } from '../../bridge/checks/media-sources'
import { MAX_JSON_BYTES, parseForeignJson } from '../../bridge/checks/parse-json'
import { type ReadProgram, readProgram } from '../../bridge/checks/read-program'
import { KnownFailure, say } from '../../bridge/say'
import { countDrawnPixels, measurePicture, refuseHugePicturesIn } from '../resources/measure-picture'
import { QZ_PACKAGE } from './package-format'
import { extractZip } from './zip/extract-zip'

/**
 * The files outside of its package that a programme may show: none but the backgrounds that lie here anyway, or those of
 * this computer and of these in the network.
 */
export type Reach = 'brought' | ReadonlySet<string>

interface PackageQuery {
  readonly filePath: string
  /** An empty one, for what is in it. */
  readonly folder: string
  readonly reach: Reach
}

/** A picture that would hold the screens up. */
export interface LargePicture {
  readonly path: string
  readonly pixels: number
}

interface OpenedPackage extends ReadProgram {
  /** names of entries whose content isn't what was packed */
  readonly damaged: readonly string[]
  readonly largePictures: readonly LargePicture[]
}

/** Unpacks a programme file and checks all that it holds. */
export async function openPackage(
  { filePath, folder, reach }: PackageQuery,
  onProgress: (percent: number) => void,
): Promise<OpenedPackage> {
  const damaged = await extractZip(filePath, folder, onProgress)
  const largePictures = await findLargePictures(folder)
  return { damaged, largePictures, ...checkProgram({ data: await readManifest(folder), reach }) }
}

interface ProgramQuery {
  readonly data: unknown
  readonly reach: Reach
}

export function checkProgram({ data, reach }: ProgramQuery): ReadProgram {
  const read = readProgram(data, reach === 'brought' ? onlyBrought : fromHosts(reach))
  refuseHugePicturesIn(JSON.stringify(read.document))
  return read
}

async function findLargePictures(folder: string): Promise<LargePicture[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const large: LargePicture[] = []
  for (const { parentPath, name } of entries.filter((entry) => entry.isFile())) {
    const path = join(parentPath, name)
    const pixels = countDrawnPixels(await measurePicture(path))
    if (pixels > SHOWN_PIXELS) large.push({ path, pixels })
  }
  return large
}

async function readManifest(folder: string): Promise<unknown> {
  const path = join(folder, QZ_PACKAGE.MANIFEST_FILE)
  const { size } = await stat(path).catch((cause) => {
    throw new KnownFailure(say('no-manifest'), { cause })
  })
  if (size > MAX_JSON_BYTES) throw new DamagedProgram(say('program-too-large'))
  return parseForeignJson(await readFile(path, 'utf8'))
}
