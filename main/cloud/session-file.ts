import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../bridge/message-of'
import { app, safeStorage } from '../../shell'

const AUTH_FILE = 'auth.enc'

/** The sign-in of this device. */
export interface DeviceSession {
  /** The device's own credential, given when the user approved it. */
  readonly deviceToken: string
  readonly refreshToken: string
  readonly accessToken: string
  readonly userId: string
  readonly email: string
  /** When the platform has to be asked again whether the device is still bound; not the access token's expiry. */
  readonly expiresAt: number
  readonly deviceName: string
  readonly boundAt: number
}

const getAuthFilePath = () => join(app.getPath('userData'), AUTH_FILE)

/** The stored session, or null. Without a secret store nothing is read, just as nothing is ever written. */
export async function loadAuth(): Promise<DeviceSession | null> {
  if (!(await safeStorage.isEncryptionAvailable())) return null
  const path = getAuthFilePath()
  const encrypted = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') console.error('[auth] the sign-in could not be read:', error.message)
    return null
  })
  if (!encrypted) return null
  try {
    const session: DeviceSession = JSON.parse(await safeStorage.decryptString(encrypted))
    if (!session?.deviceToken || !session.accessToken) throw new Error('The session is incomplete')
    return session
  } catch (error) {
    // The file stays: a secret store that has its old key back can read it again. The next sign-in replaces it.
    console.error('[auth] the sign-in could not be decrypted, a new one is needed:', messageOf(error))
    return null
  }
}

/** Replaces the file as a whole, so that a crash leaves either the old session or the new one. */
export async function saveAuth(session: DeviceSession): Promise<void> {
  if (!(await safeStorage.isEncryptionAvailable())) return
  const path = getAuthFilePath()
  const unfinished = `${path}.tmp`
  await writeFile(unfinished, await safeStorage.encryptString(JSON.stringify(session)), { mode: 0o600 })
  await rename(unfinished, path)
}

export async function clearAuth(): Promise<void> {
  await rm(getAuthFilePath(), { force: true })
}
