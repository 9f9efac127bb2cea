import type { UploadPermission } from '../../bridge/platform/files'
import { readClaims, signClaims } from '../accounts/tokens'
import type { Platform } from '../platform'
import type { ObjectName } from './objects'
import { StorageRefusal } from './refusal'

export const STORAGE = '/storage/v1'
export const RESUMABLE = `${STORAGE}/upload/resumable/sign`

/** An upload may wait in a queue over night. */
const UPLOAD_SECONDS = 24 * 60 * 60
const DOWNLOAD_SECONDS = 60 * 60

const addressOf = ({ bucket, path }: ObjectName) => `${bucket}/${path}`
const encoded = (address: string) => address.split('/').map(encodeURIComponent).join('/')

/**
 * Lets whoever has the answer store this object, at most so large. Clients put together the address of a file that is
 * named after its content, so there `address` says what it looks like. It takes the room of the space in its path, unless
 * another one is named.
 */
export function permitUpload(
  platform: Platform,
  object: ObjectName,
  maxBytes: number,
  { address = addressOf(object), spaceId = object.path.split('/')[0] } = {},
): UploadPermission {
  const { bucket, path } = object
  const claims = { use: 'upload', bucket, path, address, maxBytes, spaceId }
  const token = signClaims(platform, claims, UPLOAD_SECONDS)
  return {
    token,
    signedUrl: `${platform.url}${STORAGE}/object/upload/sign/${encoded(address)}?token=${token}`,
    resumableEndpoint: platform.url + RESUMABLE,
  }
}

/**
 * An address that the object can be read from for an hour, as long as the device that asked for it gets at the space.
 * `fileName` is what a browser saves it as.
 */
export function downloadAddress(
  platform: Platform,
  object: ObjectName,
  reader: { readonly deviceId: string; readonly spaceId: string; readonly fileName: string },
): string {
  const { bucket, path } = object
  const address = addressOf(object)
  const token = signClaims(platform, { use: 'download', bucket, path, address, ...reader }, DOWNLOAD_SECONDS)
  return `${platform.url}${STORAGE}/object/sign/${encoded(address)}?token=${token}`
}

export interface Permission extends ObjectName {
  /** bucket and path as they stand in the address */
  readonly address: string
  readonly maxBytes: number
  /** whose room it takes, or where it is read */
  readonly spaceId: string
  /** of whoever reads */
  readonly deviceId?: string
  readonly fileName: string
}

export const permissionEnded = () =>
  new StorageRefusal(403, 'Unauthorized', 'invalid signature', 'permission-ended')

/** What a token permits; refused when it is for something else or, unless `maybeExpired`, when its time is over. */
export function readPermission(
  platform: Platform,
  use: 'upload' | 'download',
  token: unknown,
  { maybeExpired = false } = {},
): Permission {
  if (typeof token !== 'string' || !token) {
    throw new StorageRefusal(400, 'InvalidJWT', 'jwt must be provided', 'permission-ended')
  }
  const read = readClaims(platform, token)
  if (read?.claims.use !== use) {
    throw permissionEnded()
  }
  if (read.hasExpired && !maybeExpired) {
    throw new StorageRefusal(400, 'InvalidJWT', 'jwt expired', 'permission-ended')
  }
  return read.claims as unknown as Permission
}
