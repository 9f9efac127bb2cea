import { openAsBlob } from 'node:fs'
import { basename, extname } from 'node:path'
import { joinAddress } from '../../bridge/join-address'
import type { CloudResourceRef } from '../../bridge/records'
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

/** What this run has placed, by space and content: each space knows the same file by an id of its own. */
const placed = new Map<string, CloudResourceRef>()

/** Puts a local file into a space by its content. Bytes that the platform holds already are not sent again. */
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

  const filename = basename(absolutePath)
  const ext = plainExtension(filename)
  const mimeType = DOCUMENT_TYPES[ext.toLowerCase()] ?? getUserResourceMimeType(filename)
  const file = await openAsBlob(absolutePath)
  const { size } = file
  const ask = (path: string, body: object, refusal: string) =>
    askPlatform(joinAddress(platformUrl, path), token, body, refusal)

  const permission = await ask(
    '/api/resources/upload-shared',
    { checksum, ext, size, mimeType, spaceId },
    'upload-shared 失败',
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
    if (!ok) throw new Error([`上传资源失败: ${error}`, ...debug].join('\n'))
  }
  const confirmation = await ask(
    '/api/resources/confirm-upload',
    { checksum, spaceId, resourceName: filename },
    '确认上传失败',
  )

  const fileId = String(confirmation.fileId)
  const ref = { bucket: 'space-resources', checksum, ext, fileId, spaceId, size, filename }
  placed.set(key, ref)
  return ref
}

async function askPlatform(
  address: string,
  token: string,
  body: object,
  refusal: string,
): Promise<Readonly<Record<string, unknown>>> {
  const answer = await fetch(address, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal: untilProgramEnds,
  })
  if (!answer.ok) throw new Error(`${refusal}: ${answer.status} ${await answer.text()}`)
  return (await answer.json()) as Record<string, unknown>
}

/** Whoever opens the programme looks for the file by this ending, and takes none but plain ones. */
function plainExtension(filename: string): string {
  const ext = extname(filename)
  return /^\.[a-z0-9]+$/i.test(ext) ? ext : ''
}
