/*
 * Takes in and hands out the bytes of files for whoever holds a signed token. A plain upload or
 * download first has its token matched with the address. An upload then takes room, writes to the
 * store and becomes an object, while a download looks the object up and streams it. Resumable
 * uploads go through a handler of their own but end in the same objects table.
 */
import { Readable } from 'node:stream'
import { Upload } from '@tus/server'
import { type Request, Router } from 'express'
import { reachesSpace } from '../access'
import { takeRoom } from '../files/room'
import type { Domain, Platform } from '../platform'
import { type Permission, permissionEnded, RESUMABLE, readPermission, STORAGE } from './addresses'
import { uploadsSchema } from './folder-store'
import { forgetIncoming, hearOf, incomingSchema } from './incoming'
import { findObject, objectsSchema, storeObject, sumsOfObjects } from './objects'
import { StorageRefusal } from './refusal'
import { alreadyExists, newObjectId, resumableUploads } from './resumable'

/** Whoever has a signed address may use it; nobody signs in here. */
function openRoutes(platform: Platform): Router {
  const router = Router()
  router.use(RESUMABLE, resumableUploads(platform))

  router.put(`${STORAGE}/object/upload/sign/:bucket/*path`, async (request, response) => {
    const permission = permissionFor(platform, 'upload', request)
    // This spares sending bytes in vain. `storeObject` looks again afterwards, because the object
    // may be sealed while they come.
    if (findObject(platform, permission)?.isSealed) throw alreadyExists()
    await receive(platform, permission, request)
    response.json({ Key: permission.address })
  })

  router.get(`${STORAGE}/object/sign/:bucket/*path`, async (request, response) => {
    const permission = permissionFor(platform, 'download', request)
    // The token alone isn't enough: reach is checked at each request, so losing access to the
    // space counts before the hour is over.
    if (!reachesSpace(platform, permission.deviceId, permission.spaceId)) throw permissionEnded()
    const object = findObject(platform, permission)
    if (!object) throw new StorageRefusal(404, 'not_found', 'Object not found')
    // `attachment` also sets a content type from the name's ending, so the stored type has to be
    // set after it.
    response.attachment(permission.fileName)
    response.set('Content-Type', object.contentType).set('X-Content-Type-Options', 'nosniff')
    await platform.store.send(object.id, response)
  })
  return router
}

/** What the token of an address permits; refused when the address names something else. */
function permissionFor(platform: Platform, use: 'upload' | 'download', request: Request): Permission {
  const permission = readPermission(platform, use, request.query.token)
  const { bucket, path } = request.params
  // The wildcard arrives as a list of segments: bucket `b` and path `['x', 'y.png']` become
  // `b/x/y.png`. It is compared with `address`, which can differ from the object's own bucket and
  // path.
  if (permission.address !== [bucket, path].flat().join('/')) {
    throw permissionEnded()
  }
  return permission
}

/** Takes a whole file at once. */
async function receive(platform: Platform, permission: Permission, request: Request): Promise<void> {
  const length = request.get('content-length')
  if (length === undefined) throw new StorageRefusal(411, 'Length required', 'Content-Length is missing')
  const size = Number(length)
  if (size > permission.maxBytes) {
    throw new StorageRefusal(413, 'Payload too large', 'The object exceeded the maximum allowed size')
  }
  const { store } = platform
  // Each attempt gets a new id, so an earlier object of this name stays readable until
  // `storeObject` puts the new one in its place.
  const id = newObjectId(permission)
  const contentType = request.get('content-type') ?? 'application/octet-stream'
  // Stands before the `try`: when room is refused, nothing has been created that would need
  // dropping.
  await takeRoom(platform, permission, id, size)
  try {
    await store.create(new Upload({ id, size, offset: 0, metadata: { contentType } }))
    // After a failure the request can still be answered.
    const bytes = Readable.from(request.iterator({ destroyOnReturn: false }))
    await hearOf(platform, id, () => store.write(bytes, id, 0))
    // Only after the write has ended, since this syncs the file to the disk before the object's
    // row names it.
    await storeObject(platform, permission, { id, size, contentType })
  } catch (error) {
    await store.drop(id)
    throw error
  } finally {
    // After a success the object's row exists by now, so the upload doesn't drop out of both
    // tables in between.
    forgetIncoming(platform, id)
  }
}

/** The bytes of all files, behind signed addresses. */
export const storage: Domain = {
  schema: objectsSchema + uploadsSchema + incomingSchema,
  addedColumns: [sumsOfObjects],
  openRoutes,
}
