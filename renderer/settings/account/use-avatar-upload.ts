import { useState } from 'react'
import { platformFetch } from '../../cloud/platform-fetch'
import { authAPI } from '../../system/auth'

export const ALLOWED_TYPES: readonly string[] = ['image/jpeg', 'image/png', 'image/webp']
/** bytes: 2 MiB */
export const MAX_SIZE = 2 * 1024 * 1024

interface UploadAddress {
  /** "upload" when the platform doesn't have the picture yet */
  readonly action: string
  readonly signedUrl: string
  readonly avatarUrl: string
}

const extensions: Readonly<Record<string, string>> = { 'image/png': '.png', 'image/webp': '.webp' }
export const mimeToExt = (type: string) => extensions[type] ?? '.jpg'

export async function sha256Hex(bytes: ArrayBuffer): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Gives the signed-in person a new picture. Two uploads may run at once; each tells how it ended. */
export function useAvatarUpload() {
  const [running, setRunning] = useState(0)
  // An object, so that the same failure twice in a row is news twice.
  const [error, setError] = useState<Error | null>(null)

  /** The picture's new address, or nothing when `error` says why. */
  async function upload(file: File): Promise<string | undefined> {
    setError(null)
    const objection = objectionTo(file)
    if (objection) {
      setError(new Error(objection))
      return undefined
    }
    setRunning((count) => count + 1)
    try {
      return await sendAvatar(file)
    } catch (failure) {
      const { message } = failure as Partial<Error>
      setError(new Error(message || '上传失败'))
      return undefined
    } finally {
      setRunning((count) => count - 1)
    }
  }

  return { upload, uploading: running > 0, error }
}

function objectionTo({ type, size }: File): string | null {
  if (!ALLOWED_TYPES.includes(type)) return '仅支持 JPG/PNG/WebP 格式'
  return size > MAX_SIZE ? '文件大小超过限制（最大 2MB）' : null
}

async function sendAvatar(file: File): Promise<string> {
  const bytes = await file.arrayBuffer()
  const checksum = await sha256Hex(bytes)
  const token = await authAPI.getToken()
  if (!token) throw new Error('未登录')

  const { action, signedUrl, avatarUrl } = await platformFetch<UploadAddress>('/api/user/avatar/upload-url', {
    method: 'POST',
    token,
    body: JSON.stringify({ checksum, ext: mimeToExt(file.type), size: file.size, mimeType: file.type }),
  })
  if (action === 'upload') {
    const reply = await fetch(signedUrl, {
      method: 'PUT',
      headers: { 'Content-Type': file.type },
      body: bytes,
    })
    if (!reply.ok) throw new Error('上传失败，请重试')
  }
  await platformFetch('/api/user/me', { method: 'PATCH', token, body: JSON.stringify({ avatarUrl }) })
  return avatarUrl
}
