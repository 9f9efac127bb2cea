/*
 * Lets a client bring media into a space by checksum, sending only bytes the services lack. First
 * it asks which contents are within its reach, then announces one that is missing and gets a
 * signed upload address, and at last has the content placed as a file. The bytes themselves go to
 * the storage routes, not through here.
 */
import { Router } from 'express'
import { sharedFiles as rows } from '../../bridge/platform/shared-files'
import { accessSpace, signedInPerson } from '../access'
import { requireRoomToSend } from '../files/room'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { permitUpload } from '../storage/addresses'
import type { ObjectName } from '../storage/objects'
import { forEachInTurn } from '../turns'
import { arrivingObject, contentInReach, placeContent } from './contents'

/** Contents that are looked up at one go. */
const PORTION = 100

function routes(platform: Platform): Router {
  const router = Router()

  const isFile = platform.database.prepare('SELECT 1 FROM files WHERE id = ?')

  serve(router, rows.resolve, async ({ body: { checksums, fileIds }, request }, response) => {
    const { userId } = signedInPerson(response)
    const resolved: Record<string, ObjectName> = {}
    const missing: string[] = []
    const wanted = [...new Set(checksums)]
    // Only indexes divisible by the portion size yield a slice: 250 different checksums give
    // slices from 0, 100 and 200, the last with 50. An empty list gives none.
    const portions = wanted.flatMap((_, at) => (at % PORTION === 0 ? [wanted.slice(at, at + PORTION)] : []))
    await forEachInTurn(request, response, portions, async (portion) => {
      const found = portion.map((checksum) => contentInReach(platform, userId, checksum))
      // The answers keep the order of the portion, so `at` leads from each back to its checksum.
      for (const [at, object] of (await Promise.all(found)).entries()) {
        if (object) resolved[portion[at]] = { bucket: object.bucket, path: object.path }
        else missing.push(portion[at])
      }
    })
    return { resolved, missing, gone: [...new Set(fileIds)].filter((id) => !isFile.get(id)) }
  })

  serve(router, rows.announce, async ({ body: { spaceId, checksum, ext, size } }, response) => {
    const space = accessSpace(platform, response, spaceId, 'editor')
    const { userId } = signedInPerson(response)
    // Content already within reach needs no room and no upload, so this comes before both.
    if (await contentInReach(platform, userId, checksum)) return { action: 'exists' as const }
    const place = arrivingObject(userId, checksum)
    await requireRoomToSend(platform, space, size, place)
    // A checksum starting with `ab` and the ending `.png` give `space-resources/ab/ab….png`. The
    // token carries this address for comparison with the requested one, while the bytes are stored
    // under `place`.
    const address = `space-resources/${checksum.slice(0, 2)}/${checksum}${ext}`
    return {
      action: 'upload' as const,
      ...permitUpload(platform, place, size, { address, spaceId: space.id }),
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
