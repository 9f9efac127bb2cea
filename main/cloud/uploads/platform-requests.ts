import { files } from '../../../bridge/platform/files'
import type { PlaceOf, ReplyOf, Route, Sending } from '../../../bridge/platform/route'
import { say } from '../../../bridge/say'
import { getAccessToken } from '../auth'
import { PlatformFailure, readRefusal } from '../platform-failure'
import { askPlatform } from '../platform-request'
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
  await ask('当前登录状态已失效，无法确认云端版本', files.addVersion, { spaceId, fileId }, body)
}

/** Reserves a new version of the file, with a new place in the storage and new credentials for it. */
export async function requestCredentials(task: UploadTask): Promise<Credentials> {
  const { spaceId, fileName: name, fileType: type, size, fileId } = task
  const body = { name, type, size, fileId }
  const place = await ask('当前登录状态已失效，无法刷新上传凭证', files.reserve, { spaceId }, body)
  const { version, storagePath, signedUrl, token, resumableEndpoint } = place
  return { version, storagePath, signedUrl, token, resumableEndpoint }
}

async function ask<R extends Route>(
  withoutSignIn: string,
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R>> {
  const token = await getAccessToken()
  // Without a network there may be none, though somebody is signed in: that passes.
  if (!token) throw new Error(withoutSignIn)
  const answer = await askPlatform({ token }, route, place, ...body)
  if (!answer.ok) throw await readRefusal(answer)
  // A guest network's log-in page answers in the platform's place, and says that all is well.
  return answer.json().catch((cause) => {
    throw new PlatformFailure(say('platform-silent'), 'no-answer', undefined, { cause })
  })
}
