import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { Router } from 'express'
import { accessSpace, type SpaceAccess, signedInPerson } from '../access'
import { addVersion, createFile, reserveVersion, reuseMedium } from '../files/records'
import { requireRoom } from '../files/room'
import { Refusal, requiredText } from '../http'
import type { Domain, Platform } from '../platform'
import { permitUpload } from '../storage/addresses'
import { findObject, type ObjectName, type StoredObject, sealObject } from '../storage/objects'

/** Files that spaces share are stored once, under their content. */
function objectOf(checksum: string, ext: string): ObjectName {
  if (!/^[0-9a-f]{32}$/.test(checksum) || !/^(\.[a-z0-9]{1,10})?$/i.test(ext)) {
    throw new Refusal(400, '文件校验值或扩展名不正确')
  }
  return { bucket: 'space-resources', path: `${checksum.slice(0, 2)}/${checksum}${ext}` }
}

function findShared({ database }: Platform, checksum: string): ObjectName | undefined {
  return database
    .prepare(`SELECT bucket, path FROM objects WHERE bucket = 'space-resources' AND path GLOB ? LIMIT 1`)
    .get(`${objectOf(checksum, '').path}*`) as ObjectName | undefined
}

/**
 * Gives a space a file that nobody sees in its list, over bytes that have arrived. They are read through first: what
 * lies here under a checksum is handed to everybody who asks for that checksum.
 */
export async function placeSharedFile(
  platform: Platform,
  userId: string,
  space: SpaceAccess,
  { checksum, name }: { readonly checksum: string; readonly name: string },
): Promise<{ fileId: string; object: StoredObject }> {
  const shared = findShared(platform, checksum)
  const object = shared && findObject(platform, shared)
  if (!object) throw new Refusal(400, '文件尚未上传')
  if (!object.isSealed) {
    const hash = createHash('md5')
    await pipeline(createReadStream(object.file), hash)
    if (hash.digest('hex') !== checksum) throw new Refusal(400, '文件没有完整送达，请重新上传')
  }
  requireRoom(platform, space, object.size)
  const kind = /^(image|video)\//.exec(object.contentType)?.[1] as 'image' | 'video' | undefined
  const fileId = createFile(platform, userId, {
    spaceId: space.id,
    name,
    type: kind ?? 'other',
    isListed: false,
  })
  addVersion(platform, userId, {
    fileId,
    version: reserveVersion(platform, fileId),
    size: object.size,
    object,
  })
  sealObject(platform, object)
  return { fileId, object }
}

function routes(platform: Platform): Router {
  const router = Router()

  router.post('/api/resources/resolve', (request, response) => {
    const { checksums } = request.body
    if (!Array.isArray(checksums)) throw new Refusal(400, '缺少参数：checksums')
    const known = checksums.map((checksum) => [checksum, findShared(platform, String(checksum))] as const)
    response.json({
      resolved: Object.fromEntries(known.filter(([, object]) => object)),
      missing: known.filter(([, object]) => !object).map(([checksum]) => checksum),
    })
  })

  router.post('/api/resources/upload-shared', (request, response) => {
    const { body } = request
    const space = accessSpace(platform, response, requiredText(body, 'spaceId'), 'editor')
    const object = objectOf(requiredText(body, 'checksum'), String(body.ext ?? ''))
    if (!Number.isSafeInteger(body.size) || body.size < 0) throw new Refusal(400, '缺少参数：size')
    if (!reuseMedium(platform, space.id, object)) requireRoom(platform, space, body.size)
    if (findObject(platform, object)?.isSealed) response.json({ action: 'exists' })
    else response.json({ action: 'upload', ...permitUpload(platform, object, body.size) })
  })

  router.post('/api/resources/confirm-upload', async (request, response) => {
    const { body } = request
    const space = accessSpace(platform, response, requiredText(body, 'spaceId'), 'editor')
    const checksum = requiredText(body, 'checksum')
    const name = requiredText(body, 'resourceName')
    const shared = findShared(platform, checksum)
    // Programmes of one space share their media, or each save would fill it a little more.
    const known = shared && reuseMedium(platform, space.id, shared)
    if (known) return void response.json({ fileId: known })
    const { userId } = signedInPerson(response)
    const { fileId } = await placeSharedFile(platform, userId, space, { checksum, name })
    response.json({ fileId })
  })
  return router
}

/** Media that programmes and backgrounds bring into a space, by their content. */
export const sharedFiles: Domain = { routes }
