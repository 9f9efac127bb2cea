import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { BodyOf, ReplyOf } from '../../bridge/platform/route'
import type { users } from '../../bridge/platform/users'
import { say } from '../../bridge/say'
import { hashSecret, newSecret } from '../accounts/tokens'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { syncFile, syncFolder } from '../storage/on-disk'

const UPLOAD_LIFETIME_MS = 10 * 60 * 1000
/** Of one person: some were sent and never chosen, and on another computer one may be about to be. */
const MOST_PICTURES = 5

/** Pictures are named after their content. */
const FILE_NAME = /^[0-9a-f]{64}\.(jpg|png|webp)$/

/** Where pictures lie in the services' folder, and the path under which they are served. */
export const AVATARS = '/avatars'

interface ExpectedUpload {
  readonly path: string
  readonly checksum: string
}

/** The address of a stored picture. Only its path is kept, since the services may move to another port. */
export const avatarAddress = (platform: Platform, path: string | null) => path && platform.url + path

type Announcing = typeof users.announceAvatar

/** Takes note of a picture that is about to come, and says where to send it unless it is here already. */
export function announceAvatar(
  platform: Platform,
  userId: string,
  { checksum, ext }: BodyOf<Announcing>,
): ReplyOf<Announcing> {
  const path = `${AVATARS}/${userId}/${checksum}${ext}`
  const avatarUrl = platform.url + path
  if (existsSync(join(platform.folder, path))) return { action: 'keep', avatarUrl }

  const { database } = platform
  const secret = newSecret()
  database.prepare('DELETE FROM avatar_uploads WHERE expires_at < ?').run(Date.now())
  database
    .prepare('INSERT INTO avatar_uploads (secret_hash, path, checksum, expires_at) VALUES (?, ?, ?, ?)')
    .run(hashSecret(secret), path, checksum, Date.now() + UPLOAD_LIFETIME_MS)
  return { action: 'upload', signedUrl: `${platform.url}/avatar-uploads/${secret}`, avatarUrl }
}

/** What may come with this secret; refused when nothing may. */
export function requireAnnounced({ database }: Platform, secret: string): ExpectedUpload {
  const expected = database
    .prepare('SELECT path, checksum FROM avatar_uploads WHERE secret_hash = ? AND expires_at > ?')
    .get(hashSecret(secret), Date.now()) as ExpectedUpload | undefined
  if (!expected) throw new Refusal(403, say('avatar-address-ended'))
  return expected
}

/** Stores the announced picture. Whoever has the secret may send it, once, and nothing else in its place. */
export async function receiveAvatar(platform: Platform, secret: string, bytes: unknown) {
  const { database, folder } = platform
  const expected = requireAnnounced(platform, secret)
  const isWhole =
    Buffer.isBuffer(bytes) && createHash('sha256').update(bytes).digest('hex') === expected.checksum
  if (!isWhole) throw new Refusal(400, say('avatar-incomplete'))

  const file = join(folder, expected.path)
  const unfinished = `${file}.${hashSecret(secret).slice(0, 8)}`
  await mkdir(dirname(file), { recursive: true })
  await writeFile(unfinished, bytes)
  await syncFile(unfinished)
  await rename(unfinished, file)
  await dropEarlier(platform, dirname(expected.path))
  await syncFolder(dirname(file))
  database.prepare('DELETE FROM avatar_uploads WHERE secret_hash = ?').run(hashSecret(secret))
}

async function dropEarlier({ database, folder }: Platform, ownFolder: string): Promise<void> {
  const pictures = await Promise.all(
    (await readdir(join(folder, ownFolder))).map(async (name) => {
      const path = `${ownFolder}/${name}`
      return { path, sentAt: (await stat(join(folder, path))).mtimeMs }
    }),
  )
  const chosen = database
    .prepare('SELECT avatar_url FROM users WHERE id = ?')
    .pluck()
    .get(basename(ownFolder))
  const earlier = pictures.sort((one, other) => other.sentAt - one.sentAt).slice(MOST_PICTURES)
  for (const { path } of earlier) if (path !== chosen) await rm(join(folder, path), { force: true })
}

/** Gives the person the picture at this address, which has to be one of their own, and drops the former one. */
export async function chooseAvatar(platform: Platform, userId: string, address: string): Promise<void> {
  const { database, folder } = platform
  const fileName = address.slice(address.lastIndexOf('/') + 1)
  const path = `${AVATARS}/${userId}/${fileName}`
  const isOwn = FILE_NAME.test(fileName) && address === avatarAddress(platform, path)
  if (!isOwn || !existsSync(join(folder, path))) throw new Refusal(400, say('avatar-missing'))

  const former = database.prepare('SELECT avatar_url FROM users WHERE id = ?').pluck().get(userId)
  database.prepare('UPDATE users SET avatar_url = ? WHERE id = ?').run(path, userId)
  if (typeof former === 'string' && former !== path) await rm(join(folder, former), { force: true })
}
