/*
 * Brings pictures and videos from the disk or the clipboard into the user's library, and takes
 * them out again. An import copies the file under a name made partly from its hash, measures the
 * copy and builds a record from both; backgrounds then get a row in the database, while show
 * pictures are just returned. Pasted bytes are written to a temporary file and then follow the
 * picture path. The row comes last, so a copy that fails leaves no entry behind. Deletion starts
 * from the row, which tells which files belong to it.
 */
import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { lookup } from 'mime-types'
import type {
  BackgroundImportProgress,
  ClipboardImage,
  ImportedBackground,
  ResourceType,
} from '../../bridge/records'
import { getVideoThumbnailPath } from '../../bridge/resource-paths'
import { KnownFailure, say } from '../../bridge/say'
import { checkIsFile, checkIsFilm } from '../files/check-file'
import { explainFileError } from '../files/file-errors'
import { calculateFileHash } from '../files/file-hash'
import { replaceSafely } from '../files/replace-safely'
import { isShownInProgram } from '../unsaved/open-program'
import { isShownInSetAside } from '../unsaved/set-aside'
import {
  generateVideoThumbnail,
  getImageDimensions,
  getVideoMetadata,
  refuseHugePicture,
} from './media-facts'
import { getUserResourcePath, toAbsolutePath } from './resource-paths'
import { deleteLater, isNamedByFile, type SHOW_FOLDER } from './spared-pictures'
import { ensureUserResourceDb, type ResourceRow, readUserDb, writeUserDb } from './user-db'

/**
 * Percent never falls during an import, and 100 is reported only after everything has worked.
 */
type Report = (progress: BackgroundImportProgress) => void

/**
 * lookup gives false for an ending it doesn't know, hence the general type.
 */
export const getUserResourceMimeType = (filename: string) => lookup(filename) || 'application/octet-stream'

/** Two files of one name get different ones here, and the same file always the same. */
export function generateUniqueFilename(filename: string, hash: string): string {
  // With a hash that starts with 3fa9c1d2, lake.jpg becomes lake_3fa9c1d2.jpg.
  const { name, ext } = parse(filename)
  return `${name}_${hash.slice(0, 8)}${ext}`
}

/** A picture for a photo show is only copied: it is no background, and nobody has to tidy it up. */
export async function importBackgroundImage(
  filePath: string,
  report: Report,
  isForShow = false,
): Promise<ImportedBackground> {
  // First of all, because an upgrade script can throw here, and then nothing has been copied yet.
  ensureUserResourceDb()
  report({ stage: 'start', ...say('importing-picture'), percent: 0 })
  // Before the copy, so that a refused picture leaves no file in the library.
  await refuseHugePicture(filePath)
  const copied = await copyIntoLibrary(isForShow ? 'show' : 'image', filePath, () =>
    report({ stage: 'copy', ...say('copying'), percent: 30 }),
  )
  report({ stage: 'analyze', ...say('looking-at-picture'), percent: 60 })
  // A picture that can't be measured counts as 1920 by 1080 and is imported all the same.
  const dimensions = await getImageDimensions(copied.filePath)
  // The picture is its own thumbnail. Show pictures get the type image, too; only their path says
  // show.
  const resource = await describe('image', copied, { thumbnailPath: copied.localPath, ...dimensions })
  if (!isForShow) addToLibrary(resource)
  report({ stage: 'done', ...say('imported'), percent: 100 })
  return resource
}

export async function importBackgroundVideo(filePath: string, report: Report): Promise<ImportedBackground> {
  ensureUserResourceDb()
  report({ stage: 'start', ...say('opening-video'), percent: 0 })
  const copied = await copyIntoLibrary('video', filePath, () =>
    report({ stage: 'copy', ...say('copying'), percent: 20 }),
  )
  report({ stage: 'analyze', ...say('looking-at-video'), percent: 40 })
  // This doesn't fail without the tool: the size is then 1920 by 1080 and the duration 0.
  const metadata = await getVideoMetadata(copied.filePath)

  report({ stage: 'thumbnail', ...say('drawing-small-picture'), percent: 50 })
  const thumbnailPath = thumbnailPathOf(copied.localPath)
  // A frame that can't be drawn gives false here instead of an error, so it doesn't stop the
  // import.
  await generateVideoThumbnail(copied.filePath, toAbsolutePath(thumbnailPath))
  const resource = await describe('video', copied, { thumbnailPath, ...metadata })
  addToLibrary(resource)
  report({ stage: 'done', ...say('imported'), percent: 100 })
  return resource
}

/** Pictures are pasted into photo shows only. */
export async function importClipboardImage(
  { buffer, fileName }: Pick<ClipboardImage, 'buffer' | 'fileName'>,
  report: Report,
): Promise<ImportedBackground> {
  ensureUserResourceDb()
  report({ stage: 'start', ...say('importing-pasted-picture'), percent: 0 })
  const bytes = Buffer.from(buffer)
  // The name comes from outside and may hold the folders of another system.
  const { name, ext } = parse((fileName || 'pasted-image.png').split(/[\\/]/).at(-1) ?? '')
  const hash = createHash('md5').update(bytes).digest('hex')
  // Of its own, so that two pastes of one picture don't take each other's file away.
  const folder = join(getUserResourcePath(), 'tmp', randomUUID())
  // C:\pics\cat.png has been cut down to cat.png by now, and a name without an ending gets .png.
  // The library copy carries two hash parts, since copyIntoLibrary adds its own to this name.
  const pasted = join(folder, generateUniqueFilename(`${name}${ext || '.png'}`, hash))
  try {
    await mkdir(folder, { recursive: true })
    await writeFile(pasted, bytes)
    // The await matters: without it, the folder would be removed while the picture is still being
    // copied from it.
    return await importBackgroundImage(pasted, report, true)
  } finally {
    // With force, a folder that was never made causes no second error in place of the first.
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * Takes an imported background out of the library; false when it isn't there. Its files go, too, unless the programme
 * at hand shows them, or a saved one that has no copy.
 */
export async function deleteUserResource(resourceId: string, isInUse = false): Promise<boolean> {
  // Other ids, such as builtin:image:lake.jpg, are turned away before the database is opened.
  if (!resourceId.startsWith('user:')) return false
  ensureUserResourceDb()
  const row = readUserDb()
    .prepare<[string], Pick<ResourceRow, 'local_path' | 'thumbnail_path' | 'type'>>(
      'SELECT local_path, thumbnail_path, type FROM resources WHERE id = ?',
    )
    .get(resourceId)
  if (!row) return false
  // A picture's thumbnail is the picture itself, so only videos have a second file.
  const files =
    row.type === 'video' && row.thumbnail_path ? [row.local_path, row.thumbnail_path] : [row.local_path]
  // The first yes ends the search; the later checks are awaited only while the answer is still no.
  const isShown =
    isInUse ||
    isShownInProgram(row.local_path) ||
    (await isShownInSetAside(row.local_path)) ||
    (await isNamedByFile(row.local_path))
  if (isShown) await deleteLater(files)
  else for (const path of files) await rm(toAbsolutePath(path), { force: true })
  // The row goes even if the files stay for now, so the background leaves the list at once. If
  // removing a file throws, the row is kept and the deletion can be tried again.
  return writeUserDb().prepare('DELETE FROM resources WHERE id = ?').run(resourceId).changes > 0
}

interface CopiedFile {
  readonly filename: string
  /** as the library and programmes name it */
  readonly localPath: string
  readonly filePath: string
  readonly checksum: string
}

async function copyIntoLibrary(
  folder: ResourceType | typeof SHOW_FOLDER,
  original: string,
  onCopying: () => void,
): Promise<CopiedFile> {
  try {
    await (folder === 'video' ? checkIsFilm : checkIsFile)(original)
    // The hash is taken from the original because the copy's name depends on it. The same file
    // under the same name thus lands on the same path and replaces its earlier copy.
    const checksum = await calculateFileHash(original)
    const filename = generateUniqueFilename(parse(original).base, checksum)
    const localPath = `user:${folder}/${filename}`
    const filePath = toAbsolutePath(localPath)
    await mkdir(dirname(filePath), { recursive: true })
    onCopying()
    // The stream keeps a long video from being read into memory whole.
    await replaceSafely(filePath, (copy) => writeFile(copy, createReadStream(original)))
    return { filename, localPath, filePath, checksum }
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    // A missing file is told apart so that the message can name the path the user chose.
    if (code !== 'ENOENT') throw explainFileError(error)
    throw new KnownFailure(say('file-missing', { path: original }), { cause: error })
  }
}

type MediaFacts = Required<Pick<ImportedBackground, 'thumbnailPath' | 'width' | 'height'>> &
  Pick<ImportedBackground, 'duration'>

async function describe(
  type: ResourceType,
  { filename, localPath, filePath, checksum }: CopiedFile,
  { thumbnailPath, width, height, duration }: MediaFacts,
): Promise<ImportedBackground> {
  const now = Date.now()
  // The id rests on type and content, not on the name, so addToLibrary replaces the row when the
  // same content comes again.
  return {
    id: `user:${type}:${checksum.slice(0, 16)}`,
    packageId: 'user-default',
    filename,
    type,
    localPath,
    thumbnailPath,
    mimeType: getUserResourceMimeType(filename),
    size: (await stat(filePath)).size,
    checksum,
    width,
    height,
    ...(duration !== undefined && { duration }),
    createdAt: now,
    updatedAt: now,
    isUserResource: true,
  }
}

/** A picture or video that is in the library already starts anew: its old record goes, with its metadata. */
function addToLibrary(resource: ImportedBackground): void {
  writeUserDb()
    .prepare(
      `INSERT OR REPLACE INTO resources (id, package_id, filename, type, local_path, thumbnail_path, mime_type, size,
         checksum, width, height, duration, created_at, updated_at, metadata_source)
       VALUES (@id, @packageId, @filename, @type, @localPath, @thumbnailPath, @mimeType, @size,
         @checksum, @width, @height, @duration, @createdAt, @updatedAt, 'none')`,
    )
    .run({ ...resource, isUserResource: undefined, duration: resource.duration ?? null })
}

/** Videos of rarer kinds come through the drop area; their thumbnail must not be written over them. */
function thumbnailPathOf(videoPath: string): string {
  const path = getVideoThumbnailPath(videoPath)
  return path === videoPath ? `${videoPath}.png` : path
}
