import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { getUserDataPath } from '../../own-folders'
import { untilAppEnds } from '../../until-app-ends'
import { type SignedUploadResult, uploadToSupabaseSignedUrl, withoutSecrets } from '../signed-upload'
import { getErrorMessage, getFailureCode, isResumableRefused, judgeFailure } from './failures'
import type { SentFile } from './task'
import { startTransfer } from './transfer'
import { JsonFileUrlStorage } from './url-storage'

interface Medium {
  readonly path: string
  /** of its content; the next save finds by it what this one has sent */
  readonly checksum: string
  /** absent where the storage only takes whole files */
  readonly resumableEndpoint?: string
}

/** A medium that two saves bring at once is sent once. */
const running = new Map<string, Promise<SignedUploadResult | undefined>>()

/**
 * Puts a file that a save waits for into the storage. The line may break as often as it likes: what has arrived isn't
 * sent again, neither now nor by the next save. Never fails.
 */
export async function uploadMedium(
  { path, checksum, resumableEndpoint }: Medium,
  upload: Parameters<typeof uploadToSupabaseSignedUrl>[0],
): Promise<SignedUploadResult> {
  if (!resumableEndpoint) return uploadToSupabaseSignedUrl(upload)
  const { signedUrl, token, storagePath, fileBody, contentType = 'application/octet-stream' } = upload
  const file: SentFile = {
    taskId: checksum,
    fileName: checksum,
    fileType: 'other',
    size: fileBody.size,
    sourcePath: path,
    contentType,
    storagePath,
    signedUrl,
    token,
    resumableEndpoint,
  }
  const sending = running.get(checksum) ?? sendInPieces(file).finally(() => running.delete(checksum))
  running.set(checksum, sending)
  return (await sending) ?? uploadToSupabaseSignedUrl(upload)
}

/** Answers nothing where the storage doesn't take pieces. */
async function sendInPieces(file: SentFile): Promise<SignedUploadResult | undefined> {
  const folder = join(getUserDataPath(), 'cloud-upload')
  await mkdir(folder, { recursive: true })
  const addresses = new JsonFileUrlStorage(join(folder, 'media-uploads.json'))
  const debug: string[] = []
  let arrived = 0
  for (let retries = 0; ; retries++) {
    const transfer = startTransfer(file, addresses, {
      onAddress() {},
      onProgress(sent) {
        // A line that breaks often, and carries something each time, gets there in the end.
        if (sent > arrived) retries = 0
        arrived = Math.max(arrived, sent)
      },
    })
    const stop = () => transfer.stop(false)
    untilAppEnds.addEventListener('abort', stop)
    try {
      await transfer.ended
      return { ok: true, uploadedBytes: file.size, debug }
    } catch (error) {
      debug.push(`error=${withoutSecrets(getErrorMessage(error), file.token)}`)
      const { kind, delayMs, message, said } = judgeFailure(error, retries)
      if (kind === 'fail' && isResumableRefused(error)) return undefined
      if (kind === 'fail' || untilAppEnds.aborted) {
        return { ok: false, uploadedBytes: 0, error: message, said, code: codeOf(error), debug }
      }
      await wait(delayMs, undefined, { signal: untilAppEnds }).catch(() => {})
    } finally {
      untilAppEnds.removeEventListener('abort', stop)
    }
  }
}

/** A file that has gone is no failure of the platform's. */
function codeOf(error: unknown): SignedUploadResult['code'] {
  const code = getFailureCode(error)
  return code === 'source-lost' || code === 'cancelled' ? undefined : code
}
