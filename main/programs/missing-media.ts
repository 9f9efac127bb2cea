import { access } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isMediaBackground } from '../../bridge/program-media'
import type { ProgramDocument } from '../../bridge/records'
import { isCloudRefPath } from '../../bridge/resource-paths'
import { getCustomFonts, getGoogleFonts, getSystemFonts } from '../fonts/font-service'
import { isOfSomeSystem } from '../fonts/font-tables'
import { toAbsolutePath } from '../resources/resource-paths'

/** Where the pictures and films should lie that an opened programme shows from this computer, and that aren't there. */
export async function findMissingMedia(programme: ProgramDocument): Promise<string[]> {
  const places = new Set([...listMedia(programme)].map(locate))
  const found = await Promise.all(
    [...places].map(
      (place) =>
        place &&
        access(place).then(
          () => undefined,
          () => place,
        ),
    ),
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
