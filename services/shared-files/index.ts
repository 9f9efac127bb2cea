import { Router } from 'express'
import { sharedFiles as rows } from '../../bridge/platform/shared-files'
import { accessSpace, signedInPerson } from '../access'
import { requireRoomToSend } from '../files/room'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { permitUpload } from '../storage/addresses'
import { arrivingObject, contentInReach, placeContent } from './contents'

function routes(platform: Platform): Router {
  const router = Router()

  const isFile = platform.database.prepare('SELECT 1 FROM files WHERE id = ?')

  serve(router, rows.resolve, async ({ body: { checksums, fileIds } }, response) => {
    const { userId } = signedInPerson(response)
    const known = await Promise.all(
      [...new Set(checksums)].map(
        async (checksum) => [checksum, await contentInReach(platform, userId, checksum)] as const,
      ),
    )
    return {
      resolved: Object.fromEntries(
        known.flatMap(([checksum, object]) =>
          object ? [[checksum, { bucket: object.bucket, path: object.path }]] : [],
        ),
      ),
      missing: known.filter(([, object]) => !object).map(([checksum]) => checksum),
      gone: fileIds.filter((id) => !isFile.get(id)),
    }
  })

  serve(router, rows.announce, async ({ body: { spaceId, checksum, ext, size } }, response) => {
    const space = accessSpace(platform, response, spaceId, 'editor')
    const { userId } = signedInPerson(response)
    if (await contentInReach(platform, userId, checksum)) return { action: 'exists' as const }
    const place = arrivingObject(userId, checksum)
    await requireRoomToSend(platform, space, size, place)
    const address = `space-resources/${checksum.slice(0, 2)}/${checksum}${ext}`
    return {
      action: 'upload' as const,
      ...permitUpload(platform, place, size, address),
    }
  })

  serve(router, rows.place, async ({ body: { spaceId, checksum, resourceName: name } }, response) => {
    const space = accessSpace(platform, response, spaceId, 'editor')
    const { userId } = signedInPerson(response)
    return { fileId: await placeContent(platform, userId, space, { checksum, name, isShared: true }) }
  })
  return router
}

/** Media that programmes and backgrounds bring into a space, by their content. */
export const sharedFiles: Domain = { routes }
