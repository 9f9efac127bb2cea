import { openAsBlob } from 'node:fs'
import { basename, extname } from 'node:path'
import { ask, PlatformFailure } from '../../bridge/platform/ask'
import type { PlaceOf, ReplyOf, Route, Sending } from '../../bridge/platform/route'
import { MOST_CHECKSUMS, sharedFiles } from '../../bridge/platform/shared-files'
import type { CloudResourceRef } from '../../bridge/records'
import { KnownFailure, type Said, say } from '../../bridge/say'
import { getAccessToken } from '../cloud/auth'
import { inNameOf } from '../cloud/platform-request'
import { uploadMedium } from '../cloud/uploads/media-upload'
import { calculateFileHash } from '../files/file-hash'
import type { EnsureResourceInSpace } from '../programs/asset-collection'
import { untilAppEnds } from '../until-app-ends'
import { getUserResourceMimeType } from './import'

const UPLOAD_TIMEOUT_MS = 120_000

/** Where a file is sent, and in whose name. */
interface Space {
  readonly token: string
  /** when it isn't this program's own */
  readonly platformUrl?: string
  readonly spaceId: string
}

/** What this run has placed, by space and content: each space knows the same file by an id of its own. */
const placed = new Map<string, CloudResourceRef>()

/** Long enough for one save, too short to bring a platform's backup back. */
const SURE_MS = 30_000
/** until when the spaces surely have what was placed there */
const sureUntil = new Map<string, number>()

/** Puts a local file into a space by its content. */
export const ensureResourceInSpace: EnsureResourceInSpace = async (
  absolutePath,
  spaceId,
  _resourceType,
  token,
  platformUrl,
) => {
  const checksum = await calculateFileHash(absolutePath)
  const key = `${spaceId}/${checksum}`
  if (placed.has(key)) await forgetLost({ spaceId, platformUrl, token })
  const known = placed.get(key)
  if (known) return known

  // The files before this one may have outlasted the token, and so may its own bytes.
  const findSpace = async () => ({ spaceId, platformUrl, token: (await getAccessToken()) ?? token })
  const { ext, size } = await sendContent(absolutePath, checksum, await findSpace(), {
    refused: 'not-announced',
    broken: (reason, debug) => {
      const whole =
        debug.length > 0 ? say('reason-and-details', { reason, details: debug.join('\n') }) : reason
      return say('not-sent', { reason: whole })
    },
  })
  const filename = basename(absolutePath)
  const { fileId } = await accepted(
    'not-placed',
    await findSpace(),
    sharedFiles.place,
    {},
    {
      checksum,
      spaceId,
      resourceName: filename,
    },
  )
  const ref = { bucket: 'space-resources', checksum, ext, fileId, spaceId, size, filename }
  placed.set(key, ref)
  // That this file is there says nothing of those before it.
  if (!sureUntil.has(spaceId)) sureUntil.set(spaceId, Date.now() + SURE_MS)
  return ref
}

/**
 * A platform that was restored lacks what has come since its backup, and a programme would refer to nothing. When any
 * of it is missing, all of it is placed anew.
 */
async function forgetLost({ spaceId, platformUrl, token }: Space): Promise<void> {
  if (Date.now() < (sureUntil.get(spaceId) ?? 0)) return
  const there = [...placed].filter(([, ref]) => ref.spaceId === spaceId)
  const asked = there.slice(-MOST_CHECKSUMS).map(([, ref]) => ref)
  // The content alone may still be there for another space.
  const wanted = {
    checksums: asked.map((ref) => ref.checksum),
    fileIds: asked.flatMap((ref) => ref.fileId ?? []),
  }
  // Where no answer comes, the save itself will say so.
  const asker = { ...inNameOf(token, platformUrl), patience: 10_000 }
  try {
    const { missing, gone = [] } = await ask(asker, sharedFiles.resolve, {}, wanted)
    if (missing.length + gone.length > 0) for (const [key] of there) placed.delete(key)
  } catch (error) {
    console.warn('[cloud] nobody knows whether the media are still there:', error)
  }
  sureUntil.set(spaceId, Date.now() + SURE_MS)
}

type Refusal = 'not-announced' | 'not-placed' | 'background-not-announced' | 'background-not-placed'

interface FailureTexts {
  readonly refused: Refusal
  broken(reason: Said, debug: readonly string[]): Said
}

/** Sees to it that the platform holds a file's bytes. Those that it has already are not sent again. */
export async function sendContent(
  path: string,
  checksum: string,
  space: Space,
  texts: FailureTexts,
): Promise<{ ext: string; size: number }> {
  const ext = plainExtension(path)
  const mimeType = getUserResourceMimeType(path)
  const file = await openAsBlob(path)
  const { size } = file
  const permission = await accepted(
    texts.refused,
    space,
    sharedFiles.announce,
    {},
    {
      checksum,
      ext,
      size,
      mimeType,
      spaceId: space.spaceId,
    },
  )
  if (permission.action === 'upload') {
    const {
      ok,
      error = '',
      said,
      code,
      debug,
    } = await uploadMedium(
      { path, checksum, resumableEndpoint: permission.resumableEndpoint },
      {
        signedUrl: permission.signedUrl,
        storagePath: `${checksum.slice(0, 2)}/${checksum}${ext}`,
        token: permission.token,
        fileBody: file,
        contentType: mimeType,
        cacheControl: '3600',
        upsert: true,
        timeoutMs: UPLOAD_TIMEOUT_MS,
        signal: untilAppEnds,
      },
    )
    if (!ok) {
      const reason = { message: error, said }
      const cause = code && new PlatformFailure(reason, code)
      throw new KnownFailure(texts.broken(reason, debug), { cause })
    }
  }
  return { ext, size }
}

/** Asks and fails with `refusal` and what the platform said when it says no. */
export async function accepted<R extends Route>(
  refusal: Refusal,
  { token, platformUrl }: Space,
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R>> {
  try {
    return await ask(inNameOf(token, platformUrl), route, place, ...body)
  } catch (error) {
    const { status } = error as PlatformFailure
    if (status === undefined) throw error
    const reason = say('status-and-reason', { status, reason: error as PlatformFailure })
    throw new KnownFailure(say(refusal, { reason }), { cause: error })
  }
}

/** Whoever opens the programme looks for the file by this ending, and takes none but plain ones. */
function plainExtension(path: string): string {
  const ext = extname(path)
  return /^\.[a-z0-9]+$/i.test(ext) ? ext : ''
}
