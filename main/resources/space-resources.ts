import { openAsBlob } from 'node:fs'
import { basename, extname } from 'node:path'
import type { CloudResourceRef } from '../../bridge/records'
import { askPlatform } from '../cloud/platform-request'
import { uploadToSupabaseSignedUrl } from '../cloud/signed-upload'
import { untilProgramEnds } from '../files/replace-safely'
import type { EnsureResourceInSpace } from '../programs/asset-collection'
import { calculateFileHash, getUserResourceMimeType } from './import'

const UPLOAD_TIMEOUT_MS = 120_000

const DOCUMENT_TYPES: Readonly<Record<string, string>> = {
  '.pdf': 'application/pdf',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
}

/** Where a file is sent, and in whose name. */
interface Space {
  readonly spaceId: string
  readonly token: string
  /** the platform's own address when absent */
  readonly platformUrl?: string
}

/** What this run has placed, by space and content: each space knows the same file by an id of its own. */
const placed = new Map<string, CloudResourceRef>()

/** Puts a local file into a space by its content. */
export const ensureResourceInSpace: EnsureResourceInSpace = async (
  absolutePath,
  spaceId,
  _resourceType,
  token,
  platformUrl,
) => {
  const checksum = await calculateFileHash(absolutePath)
  const key = `${spaceId}/${checksum}`
  const known = placed.get(key)
  if (known) return known

  const space = { spaceId, token, platformUrl }
  const { ext, size } = await sendContent(absolutePath, checksum, space, {
    refused: 'upload-shared 失败',
    broken: (error, debug) => [`上传资源失败: ${error}`, ...debug].join('\n'),
  })
  const filename = basename(absolutePath)
  const confirmation = await post(
    space,
    '/api/resources/confirm-upload',
    { checksum, spaceId, resourceName: filename },
    '确认上传失败',
  )

  const fileId = String(confirmation.fileId)
  const ref = { bucket: 'space-resources', checksum, ext, fileId, spaceId, size, filename }
  placed.set(key, ref)
  return ref
}

interface FailureTexts {
  readonly refused: string
  broken(error: string | undefined, debug: readonly string[]): string
}

/** Sees to it that the platform holds a file's bytes. Those that it has already are not sent again. */
export async function sendContent(
  path: string,
  checksum: string,
  space: Space,
  texts: FailureTexts,
): Promise<{ ext: string; size: number }> {
  const ext = plainExtension(path)
  const mimeType = DOCUMENT_TYPES[ext.toLowerCase()] ?? getUserResourceMimeType(path)
  const file = await openAsBlob(path)
  const { size } = file
  const permission = await post(
    space,
    '/api/resources/upload-shared',
    { checksum, ext, size, mimeType, spaceId: space.spaceId },
    texts.refused,
  )
  if (permission.action === 'upload') {
    const { ok, error, debug } = await uploadToSupabaseSignedUrl({
      signedUrl: String(permission.signedUrl),
      storagePath: `${checksum.slice(0, 2)}/${checksum}${ext}`,
      token: String(permission.token ?? ''),
      fileBody: file,
      contentType: mimeType,
      cacheControl: '3600',
      upsert: true,
      timeoutMs: UPLOAD_TIMEOUT_MS,
      signal: untilProgramEnds,
    })
    if (!ok) throw new Error(texts.broken(error, debug))
  }
  return { ext, size }
}

/** Fails with `refusal` and what the platform said when it says no. */
export async function post(
  { token, platformUrl }: Space,
  path: string,
  body: object,
  refusal: string,
): Promise<Readonly<Record<string, unknown>>> {
  const answer = await askPlatform(token, 'POST', path, body, platformUrl)
  if (!answer.ok) throw new Error(`${refusal}: ${answer.status} ${await answer.text()}`)
  return (await answer.json()) as Record<string, unknown>
}

/** Whoever opens the programme looks for the file by this ending, and takes none but plain ones. */
function plainExtension(path: string): string {
  const ext = extname(path)
  return /^\.[a-z0-9]+$/i.test(ext) ? ext : ''
}
