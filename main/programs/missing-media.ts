import { access } from 'node:fs/promises'
import { isAbsolute, join, win32 } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { isFromAfar, isMediaBackground } from '../../bridge/program-media'
import type { ProgramDocument, Slide } from '../../bridge/records'
import { isCloudRefPath } from '../../bridge/resource-paths'
import { getCustomFonts, getGoogleFonts, getSystemFonts } from '../fonts/font-service'
import { isOfSomeSystem } from '../fonts/font-tables'
import { toAbsolutePath } from '../resources/resource-paths'

const isThere = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )

/** A drive of the network may take minutes to say that it isn't there. */
const LONGEST_LOOK_MS = 1000

/**
 * The programme with the films that somebody has taken along with its file: they lie beside it here, and not where they lay
 * on the other computer.
 */
export async function findFilmsBeside(programme: ProgramDocument, folder: string): Promise<ProgramDocument> {
  const find = async (item: Slide): Promise<Slide> => {
    if (item.type !== 'video' || !item.filePath || isFromAfar(item.filePath)) return item
    // It may have been another system's path.
    const beside = join(folder, win32.basename(item.filePath))
    if (!(await isThere(beside))) return item
    const isInPlace = await Promise.race([isThere(item.filePath), wait(LONGEST_LOOK_MS, false)])
    return isInPlace ? item : { ...item, filePath: beside }
  }
  return { ...programme, program: await Promise.all(programme.program.map(find)) }
}

/** Where the pictures and films should lie that an opened programme shows from this computer, and that aren't there. */
export async function findMissingMedia(programme: ProgramDocument): Promise<string[]> {
  const places = new Set([...listMedia(programme)].map(locate))
  const found = await Promise.all(
    [...places].map(async (place) => (place && !(await isThere(place)) ? place : undefined)),
  )
  return found.filter((path) => path !== undefined)
}

/**
 * The fonts of an opened programme that somebody brought to another computer. Those that systems have by themselves, each
 * its own, are replaced by one like them without a word.
 */
export async function findMissingFonts(programme: ProgramDocument): Promise<string[]> {
  const families = new Set<string>()
  JSON.stringify(programme, (key, value) => {
    if (key === 'fontFamily' && typeof value === 'string') families.add(value)
    return value
  })
  const wanted = [...families].filter((family) => !isOfSomeSystem(family))
  if (wanted.length === 0) return []
  const here = [...(await getSystemFonts()), ...getCustomFonts(), ...getGoogleFonts()]
  const available = new Set(here.filter((font) => font.available).map(({ family }) => family.toLowerCase()))
  return wanted.filter((family) => !available.has(family.toLowerCase()))
}

/** Wherever they stand: backgrounds are on every level of the styles. */
function listMedia(programme: ProgramDocument): Set<string> {
  const paths = new Set<string>()
  JSON.stringify(programme, function (this: Record<string, unknown>, key, value) {
    const isShown =
      key === 'imageUrl' ||
      key === 'imagePath' ||
      (key === 'filePath' && this.type === 'video') ||
      (key === 'path' && isMediaBackground(this))
    if (isShown && typeof value === 'string') paths.add(value)
    return value
  })
  return paths
}

/** Nothing for what comes from the cloud or the web, or stands in the programme itself. */
function locate(path: string): string | undefined {
  if (isCloudRefPath(path) || /^(https?|data|blob):/i.test(path) || !path) return undefined
  try {
    const place = path.startsWith('file:') ? fileURLToPath(path) : toAbsolutePath(path)
    return isAbsolute(place) ? place : undefined
  } catch {
    return undefined
  }
}
