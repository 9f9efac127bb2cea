import type { TFunction } from 'i18next'
import { createLane } from '../../../../bridge/lanes'
import { files } from '../../../../bridge/platform/files'
import type { UploadFileType } from '../../../../bridge/records'
import { askWithToken } from '../../../cloud/ask-platform'
import { platformAddress } from '../../../cloud/platform-address'
import { cloudAPI } from '../../../system/cloud'
import { getPathForFile } from '../../../system/given-file'
import { UploadError } from './error-texts'
import type { useUploadRows } from './use-upload-rows'

/** Where a picked file goes, and whose words tell of it. */
interface Destination {
  readonly spaceId: string
  readonly token: string
  readonly t: TFunction<'common'>
}

/**
 * Smaller files are copied before they are sent, so that the memory stick they came from may go. Larger ones are read
 * where they lie: nobody has room for them twice.
 */
const READ_IN_PLACE_FROM = 64 * 1024 * 1024

/** Files are read and handed over one after the other: a hundred photos at once would hold up the window. */
const inLine = createLane(1)

/** Answers when the queue has everything it needs, or has refused it. */
function untilQueued(taskId: string, upload: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      unsubscribe()
      resolve()
    }
    const unsubscribe = cloudAPI.onUploadProgress((progress) => progress.taskId === taskId && finish())
    upload.then(finish, finish)
  })
}

/** Its content, or where it lies. */
async function readFile(file: File, t: Destination['t']): Promise<Uint8Array | string> {
  const path = file.size >= READ_IN_PLACE_FROM ? await getPathForFile(file) : null
  if (path) return path
  const data = new Uint8Array(await file.arrayBuffer())
  if (data.length === file.size) return data
  throw new Error(t('fileList.readFileFailed', { expected: file.size, actual: data.length }))
}

type UploadRows = Pick<ReturnType<typeof useUploadRows>, 'unread' | 'putRow' | 'dropRows'>

/** Hands a file over to the queue and waits for its end. `onQueued`: it stays there, should it fail from here on. */
export async function sendFile(
  file: File,
  fileType: UploadFileType,
  { spaceId, token, t }: Destination,
  { unread, putRow, dropRows }: UploadRows,
  onQueued: () => void,
): Promise<void> {
  const { name, size } = file
  const place = await askWithToken(token, files.reserve, { spaceId }, { name, type: fileType, size })
  const { fileId, version } = place
  putRow({
    localOnly: true,
    id: fileId,
    taskId: fileId,
    name,
    type: fileType,
    current_version: version,
    size_bytes: size,
    created_by: '',
    updated_at: new Date().toISOString(),
    uploadState: 'queued',
    uploadProgress: 0,
    uploadedBytes: 0,
    targetBytes: size,
    retryCount: 0,
  })
  unread.add(fileId)
  const { upload } = await inLine(async () => {
    if (!unread.delete(fileId)) throw new UploadError('', 'cancelled')
    const data = await readFile(file, t).catch((error) => {
      dropRows(fileId)
      throw error
    })
    onQueued()
    const upload = cloudAPI.uploadToSignedUrl({
      uploadId: fileId,
      spaceId,
      fileName: name,
      fileType,
      size,
      data,
      contentType: file.type || 'application/octet-stream',
      fileId,
      version,
      storagePath: place.storagePath,
      signedUrl: place.signedUrl,
      token: place.token,
      resumableEndpoint: place.resumableEndpoint,
    })
    await untilQueued(fileId, upload)
    return { upload }
  })
  const { ok, error, code, debug } = await upload
  if (!ok) throw new UploadError([error || t('fileList.uploadFailed'), ...debug].join('\n'), code)
  dropRows(fileId)
}

/** A programme goes as its text; its media are placed in the space one by one. `tell` says how far it is. */
export async function sendProgramme(
  file: File,
  { spaceId, token, t }: Destination,
  tell: (progress: string) => void,
): Promise<void> {
  const { name } = file
  tell(t('fileList.parsingOptimizing', { fileName: name }))
  const program = await cloudAPI.loadFromBuffer(new Uint8Array(await file.arrayBuffer()), name)
  if (!program) throw new Error(t('fileList.parseQzFailed'))
  const prepared = await cloudAPI.prepareCloudProgram(program, {
    cloudRefs: { enabled: true, spaceId, authToken: token, platformUrl: platformAddress() },
  })
  if (!prepared || 'error' in prepared) {
    const detail = prepared?.error || t('unknownError')
    throw new UploadError(t('fileList.convertQzFailed', { detail }), prepared?.code)
  }

  tell(t('fileList.uploadingOptimized', { fileName: name }))
  const { content, meta, refs, size, portableSize } = prepared
  const wanted = { name, type: 'qz', size, portableSize } as const
  const { fileId, version } = await askWithToken(token, files.reserve, { spaceId }, wanted)
  const written = { version, content, meta, refs, size, portableSize }
  await askWithToken(token, files.addVersion, { spaceId, fileId }, written)
}
