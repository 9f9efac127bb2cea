import { parseAnswer, wordsOf } from '../../bridge/platform/ask'
import { codeOf, type RequestFailure } from '../../bridge/platform/failures'
import { describe, type Refused, type Said } from '../../bridge/say'

const SIGNED_UPLOAD_PATH = '/object/upload/sign/'
const DEFAULT_TIMEOUT_MS = 30_000
/** Bytes in a millisecond: what a poor line carries. */
const SLOW_LINE = 50

interface SignedUpload {
  /** from the platform: it names the storage and the bucket */
  readonly signedUrl: string
  /** the object's place in the bucket */
  readonly storagePath: string
  readonly token: string
  readonly fileBody: Blob
  readonly contentType?: string
  /** seconds for which others may keep a copy */
  readonly cacheControl?: string
  /** replace an object that is there already */
  readonly upsert?: boolean
  /** beside what the bytes take on a poor line */
  readonly timeoutMs?: number
  /** gives the upload up */
  readonly signal?: AbortSignal
}

export interface SignedUploadResult extends Partial<Refused> {
  readonly ok: boolean
  readonly uploadedBytes: number
  readonly code?: RequestFailure
  /** for finding out what went wrong; people send these lines away, so they hold no credentials */
  readonly debug: readonly string[]
}

/** Puts a whole file into the object storage with the permission that the platform gave. Never fails. */
export async function uploadToSupabaseSignedUrl(upload: SignedUpload): Promise<SignedUploadResult> {
  const { signedUrl, storagePath, token, fileBody, contentType } = upload
  const debug: string[] = []
  const note = (line: string) => void debug.push(withoutSecrets(line, token))
  const fail = ({ message, said }: Said, code?: RequestFailure) => ({
    ok: false,
    code,
    uploadedBytes: 0,
    error: withoutSecrets(message, token),
    said,
    debug,
  })
  try {
    const { baseUrl, bucket } = resolveSignedUploadTarget(signedUrl)
    note(`signedUrl=${signedUrl}`)
    note(`baseUrl=${baseUrl}`)
    note(`bucket=${bucket}`)
    note(`storagePath=${storagePath}`)
    note(`fileSize=${fileBody.size}`)
    note(`contentType=${contentType ?? 'unknown'}`)
    note('bodyKind=bytes')
    note('storageClient=created')

    const object = [bucket, ...storagePath.split('/')].map(encodeURIComponent).join('/')
    const response = await sendInTime(`${baseUrl}${SIGNED_UPLOAD_PATH}${object}`, upload, note)
    if (!response.ok) {
      const text = await response.text().catch(() => '')
      const body = parseAnswer(text)
      note(`upload=error status=${response.status} code=${body?.statusCode ?? ''}`)
      return fail(wordsOf(response.status, text), codeOf(response.status, body))
    }
    note('upload=ok')
    return { ok: true, uploadedBytes: fileBody.size, debug }
  } catch (error) {
    const told = describe(error, 'upload-in-one-failed')
    note(`exception=${told.message}`)
    return fail(told, error instanceof NoAnswer ? 'no-answer' : undefined)
  }
}

class NoAnswer extends Error {}

export interface SignedUploadTarget {
  readonly baseUrl: string
  readonly bucket: string
}

export function resolveSignedUploadTarget(signedUrl: string): SignedUploadTarget {
  const { origin, pathname } = URL.canParse(signedUrl) ? new URL(signedUrl) : { origin: '', pathname: '' }
  const marker = pathname.indexOf(SIGNED_UPLOAD_PATH)
  if (marker < 0) throw new Error('无效的 Supabase signed upload URL')
  const object = pathname.slice(marker + SIGNED_UPLOAD_PATH.length)
  const slash = object.indexOf('/')
  if (slash < 0) throw new Error('无法从 signed upload URL 解析 bucket')
  return { baseUrl: origin + pathname.slice(0, marker), bucket: decodeURIComponent(object.slice(0, slash)) }
}

async function sendInTime(
  address: string,
  { token, fileBody, contentType, cacheControl, upsert = false, timeoutMs, signal }: SignedUpload,
  note: (line: string) => void,
): Promise<Response> {
  const limit = (timeoutMs ?? DEFAULT_TIMEOUT_MS) + Math.round(fileBody.size / SLOW_LINE)
  note(`upload=start timeout=${limit}`)
  const timeout = AbortSignal.timeout(limit)
  try {
    return await fetch(`${address}?token=${encodeURIComponent(token)}`, {
      method: 'PUT',
      headers: {
        'content-type': contentType ?? 'application/octet-stream',
        'x-upsert': String(upsert),
        ...(cacheControl && { 'cache-control': `max-age=${cacheControl}` }),
      },
      body: fileBody,
      signal: signal ? AbortSignal.any([timeout, signal]) : timeout,
    })
  } catch (cause) {
    const reason = timeout.aborted ? `上传超时（>${limit}ms）` : (cause as Error).message
    throw new NoAnswer(reason, { cause })
  }
}

/** What follows the question mark of an address is the permission itself. */
export function withoutSecrets(text: string, token: string): string {
  const plain = text.replace(/(https?:\/\/[^\s?]+)\?\S*/g, '$1')
  return token ? plain.replaceAll(token, '…') : plain
}
