import { type Asker, ask } from '../../../bridge/platform/ask'
import { files } from '../../../bridge/platform/files'
import { KnownFailure, say } from '../../../bridge/say'
import { getAccessToken } from '../auth'
import { inNameOf } from '../platform-request'
import type { UploadTask } from './task'

type Credentials = Pick<UploadTask, 'version' | 'storagePath' | 'signedUrl' | 'token' | 'resumableEndpoint'>

/** Makes the uploaded object a version of its file. */
export async function confirmVersion(task: UploadTask): Promise<void> {
  const { spaceId, fileId, version, storagePath, size, comment, portableSize } = task
  const body = {
    version,
    storagePath,
    size,
    ...(comment && { comment }),
    ...(portableSize && { portableSize }),
  }
  await ask(await signedIn('version-needs-sign-in'), files.addVersion, { spaceId, fileId }, body)
}

/** Reserves a new version of the file, with a new place in the storage and new credentials for it. */
export async function requestCredentials(task: UploadTask): Promise<Credentials> {
  const { spaceId, fileName: name, fileType: type, size, fileId } = task
  const body = { name, type, size, fileId }
  const place = await ask(await signedIn('upload-needs-sign-in'), files.reserve, { spaceId }, body)
  const { version, storagePath, signedUrl, token, resumableEndpoint } = place
  return { version, storagePath, signedUrl, token, resumableEndpoint }
}

async function signedIn(otherwise: 'version-needs-sign-in' | 'upload-needs-sign-in'): Promise<Asker> {
  const token = await getAccessToken()
  // Without a network there may be none, though somebody is signed in: that passes.
  if (!token) throw new KnownFailure(say(otherwise))
  return inNameOf(token)
}
