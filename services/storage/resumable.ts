import { createHash, randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { ReadableStream } from 'node:stream/web'
import { Server } from '@tus/server'
import type { RequestHandler } from 'express'
import { codeOf } from '../../bridge/platform/failures'
import { takeRoom } from '../files/room'
import { diskFull, isDiskFull, Refusal } from '../http'
import type { Platform } from '../platform'
import { type Permission, RESUMABLE, readPermission } from './addresses'
import { forgetIncoming, hearOf } from './incoming'
import { findObject, type ObjectName, storeObject } from './objects'
import { StorageRefusal } from './refusal'

/** A client that comes back has given its earlier request up, so that one gets no time to end by itself. */
const EARLIER_REQUEST_MS = 50

type AnyRequest = Parameters<NonNullable<Server['options']['onIncomingRequest']>>[0]

/** An upload's name says what it is for: without the permission for that object nobody gets at it. */
const nameFor = ({ bucket, path }: ObjectName) =>
  createHash('sha256').update(`${bucket}/${path}`).digest('hex').slice(0, 32)

export const newObjectId = (object: ObjectName) => `${nameFor(object)}-${randomUUID()}`

export const alreadyExists = () =>
  new StorageRefusal(409, 'Duplicate', 'The resource already exists', 'already-stored')

/** Uploads that go on where they were cut off: the open protocol tus 1.0, for any client that speaks it. */
export function resumableUploads(platform: Platform): RequestHandler {
  const { store } = platform

  /** The creation was permitted. How long sending takes depends on the line, so the token may run out meanwhile. */
  const permissionOf = (request: AnyRequest): Permission =>
    readPermission(platform, 'upload', request.headers.get('x-signature'), {
      maybeExpired: request.method !== 'POST',
    })

  const server = new Server({
    path: RESUMABLE,
    datastore: store,
    lockDrainTimeout: EARLIER_REQUEST_MS,
    // A whole one may be part of a file's history by now. Whoever sent it can't take it back from everybody.
    disableTerminationForFinishedUploads: true,
    namingFunction: (request) => newObjectId(permissionOf(request)),
    generateUrl: (_request, { id }) => `${platform.url}${RESUMABLE}/${id}`,
    maxSize: (request) => permissionOf(request).maxBytes,
    async onIncomingRequest(request, id) {
      const object = permissionOf(request)
      if (!id.startsWith(nameFor(object)))
        throw new StorageRefusal(404, 'Not found', 'The upload was not found')
      if (request.method === 'POST' && findObject(platform, object)?.isSealed) throw alreadyExists()
      // The last bytes may have come just before the services ended.
      if (request.method === 'HEAD') await finish(id, object)
    },
    async onUploadCreate(request, { id, size, metadata }) {
      const permission = permissionOf(request)
      await takeRoom(platform, permission, id, size ?? permission.maxBytes)
      return {
        metadata: {
          contentType: metadata?.contentType || 'application/octet-stream',
          objectName: permission.path,
        },
      }
    },
    async onUploadFinish(request, { id }) {
      await finish(id, permissionOf(request))
      return {}
    },
    onResponseError(_request, error) {
      const { status, message, details } = error instanceof Refusal ? error : explain(error)
      return {
        status_code: status,
        body: JSON.stringify({ error: message, code: codeOf(status, details), ...details }),
      }
    },
  })

  /** With its last byte an upload becomes an object. */
  async function finish(id: string, object: ObjectName): Promise<void> {
    const upload = await store.getUpload(id).catch(() => undefined)
    if (!upload || upload.size === undefined || upload.offset !== upload.size) return
    const contentType = upload.metadata?.contentType ?? 'application/octet-stream'
    await storeObject(platform, object, { id, size: upload.size, contentType })
    forgetIncoming(platform, id)
  }

  return async (request, response) => {
    // For clients behind something that lets only GET and POST pass.
    const method = (request.get('x-http-method-override') ?? request.method).toUpperCase()
    const sent = {
      method,
      headers: request.headers,
      ...(['POST', 'PATCH'].includes(method) && { body: bytesOf(request), duplex: 'half' }),
    }
    const address = new URL(request.originalUrl, platform.url)
    const id = address.pathname.slice(RESUMABLE.length + 1)
    const answer = await hearOf(platform, id, () =>
      server.handleWeb(new Request(address, sent as RequestInit)),
    )
    if (method === 'DELETE' && answer.ok) forgetIncoming(platform, id)
    response
      .status(answer.status)
      .setHeaders(answer.headers)
      .end(await answer.text())
  }
}

/** As it comes. The engine's own way from one kind of stream to the other copies every packet. */
const bytesOf = (request: IncomingMessage) =>
  ReadableStream.from(request.iterator({ destroyOnReturn: false }))

/** The engine's own failures are records with a status and a text. */
function explain(error: Error | { readonly status_code: number; readonly body: string }): Refusal {
  if ('status_code' in error)
    return new StorageRefusal(error.status_code, 'Upload refused', error.body.trim())
  if (isDiskFull(error)) return diskFull()
  console.error('[services] an upload failed:', error)
  return new StorageRefusal(500, 'Internal error', 'The upload failed')
}
