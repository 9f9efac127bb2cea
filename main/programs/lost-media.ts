import { statSync } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { generateId } from '../../bridge/generate-id'
import type { CloudResourceRef, ProgramDocument, ProgramMark, Slide } from '../../bridge/records'
import { formatCloudRefPath } from '../../bridge/resource-paths'
import { isWithin } from '../files/is-within'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getResourcePath, getUserDataPath } from '../own-folders'
import { getOpenProgram } from '../unsaved/open-program'
import { getUnpackedFolder } from './unpacked-copies'
import { extractOne, type PackedFile } from './zip/extract-zip'

/** Where the content of a file can be had since it was last saved. */
interface Kept {
  readonly packed?: PackedFile
  readonly placed?: CloudResourceRef
  /** Next week another picture may come under the same name. */
  readonly version?: string
}

/** Some services' worth of pictures; the ones saved last stay. */
const MAX_REMEMBERED = 5000

const listPath = () => join(getUserDataPath(), 'saved-media.json')

/** Read once for each data folder. It outlives a crash, as the unsaved work does that names the same files. */
let remembered: { readonly list: string; readonly files: Map<string, Kept> } | undefined

/** Each programme has its own: what another one has saved may be another file of that name. */
const keyOf = (path: string, mark = '') => `${mark} ${path}`

function savedFiles(): Map<string, Kept> {
  const list = listPath()
  if (remembered?.list !== list) {
    remembered = { list, files: new Map(Object.entries(readStoredJson(list) ?? {})) }
  }
  return remembered.files
}

function readVersion(path: string): string | undefined {
  try {
    const { size, mtimeMs } = statSync(path)
    return `${size} ${mtimeMs}`
  } catch {
    return undefined
  }
}

/** Notes where a save has put files. The program's own folders don't go away as a memory stick does. */
export function noteSavedMedia(
  saved: readonly (readonly [path: string, kept: Kept])[],
  mark?: ProgramMark,
): void {
  const foreign = saved.filter(
    ([path]) => ![getUserDataPath(), getResourcePath()].some((folder) => isWithin(folder, path)),
  )
  if (foreign.length === 0) return
  const files = savedFiles()
  for (const [path, kept] of foreign) {
    const key = keyOf(path, mark)
    const version = readVersion(path)
    const others = files.get(key)
    files.delete(key)
    files.set(key, { ...(others?.version === version && others), ...kept, version })
  }
  for (const oldest of files.keys()) {
    if (files.size <= MAX_REMEMBERED) break
    files.delete(oldest)
  }
  writeList()
}

function writeList(): void {
  try {
    writeStoredJson(listPath(), Object.fromEntries(savedFiles()))
  } catch (error) {
    console.warn('Saved pictures could not be noted:', error)
  }
}

/** Somebody has chosen these for the open programme. Where one has changed since a save, that has kept another file. */
export function forgetReplacedMedia(paths: readonly string[]): void {
  const files = savedFiles()
  const replaced = paths.filter((path) => {
    const key = keyOf(path, getOpenProgram()?.mark)
    const kept = files.get(key)
    return kept !== undefined && kept.version !== readVersion(path) && files.delete(key)
  })
  if (replaced.length > 0) writeList()
}

/**
 * The programme with what a save needs in place of pictures and documents that have gone since the last one: a stick
 * was pulled, and the new file would no longer hold what the old one does. `spaceId` is the cloud space it goes to.
 */
export async function replaceLostMedia(
  programme: ProgramDocument,
  includeOriginals: boolean,
  mark?: ProgramMark,
  spaceId?: string,
): Promise<ProgramDocument> {
  const program: Slide[] = []
  for (const item of programme.program) {
    if (item.type === 'image') {
      const pages = []
      for (const page of item.pages ?? []) {
        const found = await findAgain(page.imageUrl, mark, spaceId)
        pages.push(found ? { ...page, imageUrl: found.path, cloudRef: found.cloudRef } : page)
      }
      program.push({ ...item, pages })
    } else if (includeOriginals && (item.type === 'ppt' || item.type === 'pdf')) {
      const found = await findAgain(item.filePath, mark, spaceId)
      program.push(found ? { ...item, filePath: found.path, fileCloudRef: found.cloudRef } : item)
    } else {
      program.push(item)
    }
  }
  return { ...programme, program }
}

interface Found {
  readonly path: string
  readonly cloudRef?: CloudResourceRef
}

/** What has been taken out of saved programmes again, by its checksum and the lost file's path. */
const copies = new Map<string, string>()

/** Nothing while the file is where it was, or when no save has kept it. */
async function findAgain(path: string, mark?: ProgramMark, spaceId?: string): Promise<Found | undefined> {
  const kept = savedFiles().get(keyOf(path, mark))
  if (!kept || (await canBeRead(path))) return undefined
  const { packed, placed } = kept
  if (placed && placed.spaceId === spaceId) return { path: formatCloudRefPath(placed), cloudRef: placed }
  if (!packed) return undefined
  const name = `${packed.checksum} ${path}`
  const copy = copies.get(name)
  if (copy && (await canBeRead(copy))) return { path: copy }
  const folder = join(getUnpackedFolder(), generateId())
  const target = join(folder, basename(path))
  try {
    await mkdir(folder, { recursive: true })
    if (!(await extractOne(packed, target))) return undefined
  } catch (error) {
    // The programme that held it may have gone, too. The save names what it leaves out.
    console.warn('Pictures could not be fetched back from the saved programme:', error)
    return undefined
  }
  copies.set(name, target)
  return { path: target }
}

/** The system may list the files of a stick for some time after it was pulled. */
async function canBeRead(path: string): Promise<boolean> {
  try {
    const file = await open(path)
    await file.read(Buffer.alloc(1), 0, 1, 0).finally(() => file.close())
    return true
  } catch {
    return false
  }
}
