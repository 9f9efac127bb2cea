import { untilProgramEnds } from '../../files/replace-safely'
import { getAccessToken } from '../auth'
import { buildUrl } from '../platform'
import { PlatformFailure } from './failures'
import type { UploadTask } from './task'

type Credentials = Pick<UploadTask, 'version' | 'storagePath' | 'signedUrl' | 'token' | 'resumableEndpoint'>

/** Makes the uploaded object a version of its file. */
export async function confirmVersion(task: UploadTask): Promise<void> {
  const { version, storagePath, size, comment, portableSize } = task
  await post(
    `/api/spaces/${encodeURIComponent(task.spaceId)}/files/${encodeURIComponent(task.fileId)}/versions`,
    {
      version,
      storagePath,
      size,
      ...(comment && { comment }),
      ...(portableSize && { portableSize }),
    },
    '当前登录状态已失效，无法确认云端版本',
  )
}

/** Reserves a new version of the file, with a new place in the storage and new credentials for it. */
export async function requestCredentials(task: UploadTask): Promise<Credentials> {
  const { fileName: name, fileType: type, size, fileId } = task
  const reply = await post(
    `/api/spaces/${encodeURIComponent(task.spaceId)}/files/upload-url`,
    { name, type, size, fileId },
    '当前登录状态已失效，无法刷新上传凭证',
  )
  const { version, storagePath, signedUrl, token, resumableEndpoint } = (await reply.json()) as Credentials
  return { version, storagePath, signedUrl, token, resumableEndpoint }
}

async function post(path: string, body: object, withoutSignIn: string): Promise<Response> {
  const accessToken = await getAccessToken()
  if (!accessToken) throw new Error(withoutSignIn)
  const response = await fetch(buildUrl(path), {
    method: 'POST',
    headers: { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal: untilProgramEnds,
  })
  if (!response.ok) throw new PlatformFailure(await readErrorBody(response), response.status)
  // A guest network's log-in page answers in the platform's place, and says that all is well.
  if (response.headers.get('content-type')?.includes('text/html')) throw new Error('云端服务没有应答')
  return response
}

/** What a refusal says, as far as it says anything. */
export async function readErrorBody(response: Response): Promise<string> {
  const text = await response.text().catch(() => '')
  if (!text) return `HTTP ${response.status}`
  try {
    const { error, message } = JSON.parse(text)
    return String(error || message || text)
  } catch {
    return text
  }
}
