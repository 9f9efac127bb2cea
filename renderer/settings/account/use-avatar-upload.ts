/*
 * Checks a chosen picture, sends it to the storage and makes it the person's avatar. Everything
 * that can be refused locally is refused before the first request. The platform first hears the
 * checksum and says whether it needs the bytes; only after that is the address chosen.
 */
import { useState } from 'react'
import { users } from '../../../bridge/platform/users'
import { askWithToken } from '../../cloud/ask-platform'
import { authAPI } from '../../system/auth'

export const ALLOWED_TYPES: readonly string[] = ['image/jpeg', 'image/png', 'image/webp']
/** bytes: 2 MiB */
export const MAX_SIZE = 2 * 1024 * 1024
const LONGEST_UPLOAD_MS = 60_000

const extensions: Readonly<Record<string, string>> = { 'image/png': '.png', 'image/webp': '.webp' }
/**
 * JPEG is the one allowed type without an entry, so it gets the fallback.
 */
export const mimeToExt = (type: string) => extensions[type] ?? '.jpg'

export async function sha256Hex(bytes: ArrayBuffer): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  // Padding keeps two digits per byte, 10 becoming "0a", so the text is always 64 characters long.
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Gives the signed-in person a new picture. Two uploads may run at once; each tells how it ended. */
export function useAvatarUpload() {
  // A count, not a flag: with two uploads it goes 0, 1, 2, and the first to end leaves 1, still
  // uploading.
  const [running, setRunning] = useState(0)
  // An object, so that the same failure twice in a row is news twice.
  const [error, setError] = useState<Error | null>(null)

  /** The picture's new address, or nothing when `error` says why. */
  async function upload(file: File): Promise<string | undefined> {
    setError(null)
    const objection = await objectionTo(file)
    if (objection) {
      setError(new Error(objection))
      return undefined
    }
    setRunning((count) => count + 1)
    try {
      return await sendAvatar(file)
    } catch (failure) {
      // A timeout or a network failure lands here too, with its own message; an empty one gets the
      // general text.
      const { message } = failure as Partial<Error>
      setError(new Error(message || '上传失败'))
      return undefined
    } finally {
      setRunning((count) => count - 1)
    }
  }

  return { upload, uploading: running > 0, error }
}

async function objectionTo(file: File): Promise<string | null> {
  const isAllowed = ALLOWED_TYPES.includes(file.type)
  // Size is judged before decoding, so a huge file is never decoded. A GIF of 3 MiB hears about
  // its format.
  if (isAllowed && file.size > MAX_SIZE) return '文件大小超过限制（最大 2MB）'
  return isAllowed && (await isPicture(file)) ? null : '仅支持 JPG/PNG/WebP 格式'
}

/** The type only repeats how the file's name ends. */
const isPicture = (file: File): Promise<boolean> =>
  createImageBitmap(file).then(
    (picture) => {
      picture.close()
      return true
    },
    () => false,
  )

async function sendAvatar(file: File): Promise<string> {
  const bytes = await file.arrayBuffer()
  const checksum = await sha256Hex(bytes)
  const token = await authAPI.getToken()
  if (!token) throw new Error('未登录')

  const place = await askWithToken(
    token,
    users.announceAvatar,
    {},
    { checksum, ext: mimeToExt(file.type), size: file.size, mimeType: file.type },
  )
  if (place.action === 'upload') {
    const reply = await fetch(place.signedUrl, {
      method: 'PUT',
      headers: { 'Content-Type': file.type },
      body: bytes,
      signal: AbortSignal.timeout(LONGEST_UPLOAD_MS),
    })
    // fetch doesn't reject on a status such as 403, so without this a refused picture would still
    // be chosen.
    if (!reply.ok) throw new Error('上传失败，请重试')
  }
  const { avatarUrl } = place
  await askWithToken(token, users.chooseAvatar, {}, { avatarUrl })
  return avatarUrl
}
