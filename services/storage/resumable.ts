import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { rm, stat, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Request, type Response, Router } from 'express'
import { isDiskFull } from '../http'
import type { Platform } from '../platform'
import { RESUMABLE, readPermission } from './addresses'
import { findObject, storageFolder, storeObject } from './objects'
import { receiveBytes } from './receive'
import { StorageRefusal } from './refusal'

const VERSION = '1.0.0'
const EXTENSIONS = 'creation,creation-with-upload,termination,expiration'
const CHUNK_TYPE = 'application/offset+octet-stream'
const WEEK_MS = 7 * 24 * 60 * 60 * 1000

interface Upload {
  readonly id: string
  readonly bucket: string
  readonly path: string
  readonly length: number
  readonly contentType: string
  readonly metadata: string
  readonly expiresAt: number
}

/** Uploads that go on where they were cut off: the open protocol tus 1.0, for any client that speaks it. */
export function resumableUploads(platform: Platform): Router {
  const { database } = platform
  const folder = storageFolder(platform, 'unfinished')
  const fileOf = ({ id }: Upload) => join(folder, id)
  /** Requests that are writing right now. A client that comes back has given its earlier one up. */
  const writing = new Map<string, { readonly request: Request; readonly ended: Promise<unknown> }>()

  function find(request: Request): Upload {
    // The creation was permitted. How long sending takes depends on the line, so the token may run out meanwhile.
    const { bucket, path } = readPermission(platform, 'upload', request.get('x-signature'), {
      maybeExpired: true,
    })
    const upload = database
      .prepare(
        `SELECT id, bucket, path, length, content_type AS contentType, metadata, expires_at AS expiresAt
         FROM resumable_uploads WHERE id = ? AND expires_at > ?`,
      )
      .get(request.params.id, Date.now()) as Upload | undefined
    if (!upload || upload.bucket !== bucket || upload.path !== path) {
      throw notFound()
    }
    return upload
  }

  async function takeOver({ id }: Upload): Promise<void> {
    const earlier = writing.get(id)
    earlier?.request.destroy()
    await earlier?.ended.catch(() => {})
  }

  async function offsetOf(upload: Upload): Promise<number> {
    if (existsSync(fileOf(upload))) return (await stat(fileOf(upload))).size
    if (findObject(platform, upload)) return upload.length
    throw notFound()
  }

  async function append(upload: Upload, offset: number, request: Request): Promise<void> {
    const ended = receiveBytes(request, fileOf(upload), upload.length - offset)
    const entry = { request, ended }
    writing.set(upload.id, entry)
    try {
      await ended
    } catch (error) {
      // A piece that doesn't fit makes room again, or nothing else could be saved either.
      if (isDiskFull(error as { code?: string })) await truncate(fileOf(upload), offset)
      throw error
    } finally {
      if (writing.get(upload.id) === entry) writing.delete(upload.id)
    }
  }

  /** Answers how much is there. With the last byte the file becomes an object. */
  async function settle(upload: Upload, response: Response): Promise<void> {
    const offset = await offsetOf(upload)
    if (offset === upload.length && existsSync(fileOf(upload))) {
      await storeObject(platform, upload, fileOf(upload), upload.contentType)
    }
    const expiresAt = Date.now() + WEEK_MS
    database.prepare('UPDATE resumable_uploads SET expires_at = ? WHERE id = ?').run(expiresAt, upload.id)
    response.set('Upload-Offset', String(offset)).set('Upload-Expires', new Date(expiresAt).toUTCString())
  }

  async function dropExpired(): Promise<void> {
    const ids = database
      .prepare('DELETE FROM resumable_uploads WHERE expires_at <= ? RETURNING id')
      .pluck()
      .all(Date.now()) as string[]
    await Promise.all(ids.map((id) => rm(join(folder, id), { force: true })))
  }

  const router = Router()
  router.use((request, response, next) => {
    // For clients behind something that lets only GET and POST pass.
    const method = request.get('x-http-method-override')
    if (method) request.method = method.toUpperCase()
    response.set('Tus-Resumable', VERSION).set('Cache-Control', 'no-store')
    if (request.method === 'OPTIONS' || request.get('tus-resumable') === VERSION) return next()
    response.set('Tus-Version', VERSION).status(412).end()
  })
  router.options('{/:id}', (_request, response) => {
    response.set('Tus-Version', VERSION).set('Tus-Extension', EXTENSIONS).status(204).end()
  })

  router.post('/', async (request, response) => {
    const { bucket, path, maxBytes } = readPermission(platform, 'upload', request.get('x-signature'))
    const length = readCount(request.get('upload-length'), 'Upload-Length')
    if (length > maxBytes) throw new StorageRefusal(413, 'Payload too large', 'Maximum size exceeded')
    if (findObject(platform, { bucket, path })?.isSealed) throw alreadyExists()
    await dropExpired()

    const metadata = request.get('upload-metadata') ?? ''
    const upload: Upload = {
      id: randomUUID(),
      bucket,
      path,
      length,
      metadata,
      contentType: readMetadata(metadata).contentType || 'application/octet-stream',
      expiresAt: Date.now() + WEEK_MS,
    }
    await writeFile(fileOf(upload), '')
    database
      .prepare(
        `INSERT INTO resumable_uploads (id, bucket, path, length, content_type, metadata, expires_at)
         VALUES (:id, :bucket, :path, :length, :contentType, :metadata, :expiresAt)`,
      )
      .run(upload)
    response.set('Location', `${platform.url}${RESUMABLE}/${upload.id}`)
    if (request.get('content-type') === CHUNK_TYPE) await append(upload, 0, request)
    await settle(upload, response)
    response.status(201).end()
  })

  router.head('/:id', async (request, response) => {
    const upload = find(request)
    await takeOver(upload)
    await settle(upload, response)
    response.set('Upload-Length', String(upload.length))
    if (upload.metadata) response.set('Upload-Metadata', upload.metadata)
    response.status(200).end()
  })

  router.patch('/:id', async (request, response) => {
    if (request.get('content-type') !== CHUNK_TYPE) {
      throw new StorageRefusal(415, 'Invalid content type', `Content-Type has to be ${CHUNK_TYPE}`)
    }
    const upload = find(request)
    await takeOver(upload)
    const offset = await offsetOf(upload)
    if (readCount(request.get('upload-offset'), 'Upload-Offset') !== offset) {
      throw new StorageRefusal(409, 'Conflict', 'Upload-Offset does not match')
    }
    if (offset < upload.length) await append(upload, offset, request)
    await settle(upload, response)
    response.status(204).end()
  })

  router.delete('/:id', async (request, response) => {
    const upload = find(request)
    await takeOver(upload)
    database.prepare('DELETE FROM resumable_uploads WHERE id = ?').run(upload.id)
    await rm(fileOf(upload), { force: true })
    response.status(204).end()
  })
  return router
}

const notFound = () => new StorageRefusal(404, 'Not found', 'The upload was not found')

export const alreadyExists = () => new StorageRefusal(409, 'Duplicate', 'The resource already exists')

function readCount(text: string | undefined, name: string): number {
  if (!text || !/^\d{1,15}$/.test(text))
    throw new StorageRefusal(400, 'Invalid header', `${name} is not valid`)
  return Number(text)
}

/** "name base64,name base64" */
function readMetadata(header: string): Readonly<Record<string, string | undefined>> {
  const pairs = header.split(',').map((pair) => pair.trim().split(' '))
  return Object.fromEntries(
    pairs.map(([name, value = '']) => [name, Buffer.from(value, 'base64').toString()]),
  )
}
