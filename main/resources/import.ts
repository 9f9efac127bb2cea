import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { extname, join, parse } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type {
  BackgroundImportProgress,
  ClipboardImage,
  ImportedBackground,
  ResourceType,
} from '../../bridge/records'
import { getVideoThumbnailPath, stripUserPrefix } from '../../bridge/resource-paths'
import { explainFileError } from '../files/file-errors'
import { replaceSafely } from '../files/replace-safely'
import { generateVideoThumbnail, getImageDimensions, getVideoMetadata } from './media-facts'
import { getUserResourcePath } from './resource-paths'
import { ensureUserResourceDb, type ResourceRow, readUserDb, writeUserDb } from './user-db'

type Report = (progress: BackgroundImportProgress) => void

const MIME_TYPES: Readonly<Record<string, string>> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
}

export const getUserResourceMimeType = (filename: string) =>
  MIME_TYPES[extname(filename).toLowerCase()] ?? 'application/octet-stream'

/** The MD5 digest of the whole file. Read in pieces: a video may be larger than the memory. */
export async function calculateFileHash(filePath: string): Promise<string> {
  const hash = createHash('md5')
  await pipeline(createReadStream(filePath), hash)
  return hash.digest('hex')
}

/** Two files of one name get different ones here, and the same file always the same. */
export function generateUniqueFilename(filename: string, hash: string): string {
  const { name, ext } = parse(filename)
  return `${name}_${hash.slice(0, 8)}${ext}`
}

export async function importBackgroundImage(filePath: string, report: Report): Promise<ImportedBackground> {
  ensureUserResourceDb()
  report({ stage: 'start', message: '开始导入图片...', percent: 0 })
  const copied = await copyIntoLibrary('image', filePath, () =>
    report({ stage: 'copy', message: '正在复制文件...', percent: 30 }),
  )
  report({ stage: 'analyze', message: '正在分析图片...', percent: 60 })
  const dimensions = await getImageDimensions(copied.filePath)
  const resource = await addToLibrary('image', copied, { thumbnailPath: copied.localPath, ...dimensions })
  report({ stage: 'done', message: '导入完成', percent: 100 })
  return resource
}

export async function importBackgroundVideo(filePath: string, report: Report): Promise<ImportedBackground> {
  ensureUserResourceDb()
  report({ stage: 'start', message: '开始导入视频...', percent: 0 })
  const copied = await copyIntoLibrary('video', filePath, () =>
    report({ stage: 'copy', message: '正在复制文件...', percent: 20 }),
  )
  report({ stage: 'analyze', message: '正在分析视频...', percent: 40 })
  const metadata = await getVideoMetadata(copied.filePath)

  report({ stage: 'thumbnail', message: '正在生成缩略图...', percent: 50 })
  const thumbnailPath = thumbnailPathOf(copied.localPath)
  await generateVideoThumbnail(copied.filePath, fileOf(thumbnailPath))
  const resource = await addToLibrary('video', copied, { thumbnailPath, ...metadata })
  report({ stage: 'done', message: '导入完成', percent: 100 })
  return resource
}

export async function importClipboardImage(
  { buffer, fileName }: Pick<ClipboardImage, 'buffer' | 'fileName'>,
  report: Report,
): Promise<ImportedBackground> {
  ensureUserResourceDb()
  report({ stage: 'start', message: '开始导入剪贴板图片...', percent: 0 })
  const bytes = Buffer.from(buffer)
  // The name comes from outside and may hold the folders of another system.
  const { name, ext } = parse((fileName || 'pasted-image.png').split(/[\\/]/).at(-1) ?? '')
  const hash = createHash('md5').update(bytes).digest('hex')
  // Of its own, so that two pastes of one picture don't take each other's file away.
  const folder = join(getUserResourcePath(), 'tmp', randomUUID())
  const pasted = join(folder, generateUniqueFilename(`${name}${ext || '.png'}`, hash))
  try {
    await mkdir(folder, { recursive: true })
    await writeFile(pasted, bytes)
    return await importBackgroundImage(pasted, report)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** Takes the files and the record of an imported background away; false when there is no such record. */
export async function deleteUserResource(resourceId: string): Promise<boolean> {
  if (!resourceId.startsWith('user:')) return false
  ensureUserResourceDb()
  const row = readUserDb()
    .prepare<[string], Pick<ResourceRow, 'local_path' | 'thumbnail_path' | 'type'>>(
      'SELECT local_path, thumbnail_path, type FROM resources WHERE id = ?',
    )
    .get(resourceId)
  if (!row) return false
  await rm(fileOf(row.local_path), { force: true })
  if (row.type === 'video' && row.thumbnail_path) await rm(fileOf(row.thumbnail_path), { force: true })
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
  type: ResourceType,
  original: string,
  onCopying: () => void,
): Promise<CopiedFile> {
  try {
    const checksum = await calculateFileHash(original)
    const filename = generateUniqueFilename(parse(original).base, checksum)
    const localPath = `user:${type}/${filename}`
    const filePath = fileOf(localPath)
    onCopying()
    await replaceSafely(filePath, (copy) => writeFile(copy, createReadStream(original)))
    return { filename, localPath, filePath, checksum }
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    throw code === 'ENOENT' ? new Error(`文件不存在: ${original}`, { cause: error }) : explainFileError(error)
  }
}

type MediaFacts = Required<Pick<ImportedBackground, 'thumbnailPath' | 'width' | 'height'>> &
  Pick<ImportedBackground, 'duration'>

/** A picture or video that is in the library already starts anew: its old record goes, with its metadata. */
async function addToLibrary(
  type: ResourceType,
  { filename, localPath, filePath, checksum }: CopiedFile,
  { thumbnailPath, width, height, duration }: MediaFacts,
): Promise<ImportedBackground> {
  const now = Date.now()
  const resource: ImportedBackground = {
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
  writeUserDb()
    .prepare(
      `INSERT OR REPLACE INTO resources (id, package_id, filename, type, local_path, thumbnail_path, mime_type, size,
         checksum, width, height, duration, created_at, updated_at, metadata_source)
       VALUES (@id, @packageId, @filename, @type, @localPath, @thumbnailPath, @mimeType, @size,
         @checksum, @width, @height, @duration, @createdAt, @updatedAt, 'none')`,
    )
    .run({ ...resource, isUserResource: undefined, duration: duration ?? null })
  return resource
}

const fileOf = (userPath: string) => join(getUserResourcePath(), stripUserPrefix(userPath))

/** Videos of rarer kinds come through the drop area; their thumbnail must not be written over them. */
function thumbnailPathOf(videoPath: string): string {
  const path = getVideoThumbnailPath(videoPath)
  return path === videoPath ? `${videoPath}.png` : path
}
