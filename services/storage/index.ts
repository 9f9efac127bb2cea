import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Router } from 'express'
import type { Domain, Platform } from '../platform'
import { RESUMABLE, readPermission, STORAGE } from './addresses'
import { findObject, storageFolder, storeObject } from './objects'
import { receiveBytes } from './receive'
import { StorageRefusal } from './refusal'
import { alreadyExists, resumableUploads } from './resumable'

const schema = `
  CREATE TABLE IF NOT EXISTS objects (
    bucket TEXT NOT NULL,
    path TEXT NOT NULL,
    file_name TEXT NOT NULL UNIQUE,
    size INTEGER NOT NULL,
    content_type TEXT NOT NULL,
    stored_at INTEGER NOT NULL,
    is_sealed INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (bucket, path)
  );
  CREATE TABLE IF NOT EXISTS resumable_uploads (
    id TEXT PRIMARY KEY,
    bucket TEXT NOT NULL,
    path TEXT NOT NULL,
    length INTEGER NOT NULL,
    content_type TEXT NOT NULL,
    metadata TEXT NOT NULL,
    expires_at INTEGER NOT NULL
  );
`

/** A token that is for another object than the address names. */
const wrongObject = () => new StorageRefusal(403, 'Unauthorized', 'invalid signature')

/** Whoever has a signed address may use it; nobody signs in here. */
function openRoutes(platform: Platform): Router {
  const router = Router()
  router.use(RESUMABLE, resumableUploads(platform))

  router.put(`${STORAGE}/object/upload/sign/:bucket/*path`, async (request, response) => {
    const permission = readPermission(platform, 'upload', request.query.token)
    const { bucket, path } = readName(request.params)
    if (permission.bucket !== bucket || permission.path !== path) throw wrongObject()
    if (findObject(platform, { bucket, path })?.isSealed) {
      if (request.get('x-upsert') !== 'true') throw alreadyExists()
      // It is what the caller would store there: objects that may be replaced are named after their content.
      request.resume()
      response.json({ Key: `${bucket}/${path}` })
      return
    }
    const arriving = join(storageFolder(platform, 'unfinished'), randomUUID())
    try {
      await receiveBytes(request, arriving, permission.maxBytes)
      const contentType = request.get('content-type') ?? 'application/octet-stream'
      await storeObject(platform, { bucket, path }, arriving, contentType)
    } finally {
      await rm(arriving, { force: true })
    }
    response.json({ Key: `${bucket}/${path}` })
  })

  router.get(`${STORAGE}/object/sign/:bucket/*path`, (request, response) => {
    const permission = readPermission(platform, 'download', request.query.token)
    const { bucket, path } = readName(request.params)
    if (permission.bucket !== bucket || permission.path !== path) throw wrongObject()
    const object = findObject(platform, { bucket, path })
    if (!object) throw new StorageRefusal(404, 'not_found', 'Object not found')
    response.attachment(permission.fileName)
    response.set('Content-Type', object.contentType).set('X-Content-Type-Options', 'nosniff')
    response.sendFile(object.file, { cacheControl: false, lastModified: false })
  })
  return router
}

const readName = ({ bucket, path }: { bucket: string; path: string | string[] }) => ({
  bucket,
  path: [path].flat().join('/'),
})

/** The bytes of all files, behind signed addresses. */
export const storage: Domain = { schema, openRoutes }
