import { readClaims, signClaims } from '../accounts/tokens'
import type { Platform } from '../platform'
import type { ObjectName } from './objects'
import { StorageRefusal } from './refusal'

export const STORAGE = '/storage/v1'
export const RESUMABLE = `${STORAGE}/upload/resumable/sign`

/** An upload may wait in a queue over night. */
const UPLOAD_SECONDS = 24 * 60 * 60
const DOWNLOAD_SECONDS = 60 * 60

export interface UploadPermission {
  /** takes the whole file with one PUT */
  readonly signedUrl: string
  /** the permission itself, for the resumable way */
  readonly token: string
  readonly resumableEndpoint: string
}

const pathOf = ({ bucket, path }: ObjectName) =>
  [bucket, ...path.split('/')].map(encodeURIComponent).join('/')

/** Lets whoever has the answer store this object, at most so large. */
export function permitUpload(platform: Platform, object: ObjectName, maxBytes: number): UploadPermission {
  const { bucket, path } = object
  const token = signClaims(platform, { use: 'upload', bucket, path, maxBytes }, UPLOAD_SECONDS)
  return {
    token,
    signedUrl: `${platform.url}${STORAGE}/object/upload/sign/${pathOf(object)}?token=${token}`,
    resumableEndpoint: platform.url + RESUMABLE,
  }
}

/** An address that anybody can read the object from for an hour. `fileName` is what a browser saves it as. */
export function downloadAddress(platform: Platform, object: ObjectName, fileName: string): string {
  const { bucket, path } = object
  const token = signClaims(platform, { use: 'download', bucket, path, fileName }, DOWNLOAD_SECONDS)
  return `${platform.url}${STORAGE}/object/sign/${pathOf(object)}?token=${token}`
}

export interface Permission extends ObjectName {
  readonly maxBytes: number
  readonly fileName: string
}

/** What a token permits; refused when it is for something else or, unless `maybeExpired`, when its time is over. */
export function readPermission(
  platform: Platform,
  use: 'upload' | 'download',
  token: unknown,
  { maybeExpired = false } = {},
): Permission {
  if (typeof token !== 'string' || !token) throw new StorageRefusal(400, 'InvalidJWT', 'jwt must be provided')
  const read = readClaims(platform, token)
  if (read?.claims.use !== use) throw new StorageRefusal(403, 'Unauthorized', 'invalid signature')
  if (read.hasExpired && !maybeExpired) throw new StorageRefusal(400, 'InvalidJWT', 'jwt expired')
  return read.claims as unknown as Permission
}
