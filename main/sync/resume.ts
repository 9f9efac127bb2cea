import { safeStorage } from '../../shell'
import { getStatus, startSyncServer } from './server'

/** What the next start needs to let the same phones in again. */
export interface LeftPhoneService {
  readonly port: number
  /** protected by the system's secret store, and absent where there is none; empty when everybody may come in */
  readonly password?: string
}

/** The last password that was asked for. It has no text before the secret store has answered. */
let sealed: { readonly password: string; readonly text?: string } = { password: '', text: '' }

/** It may take as long as somebody needs to unlock the system's secret store. Answers whether there is a text to keep. */
async function seal(password: string): Promise<boolean> {
  sealed = { password }
  if (!(await safeStorage.isEncryptionAvailable())) return false
  const text = (await safeStorage.encryptString(password)).toString('base64')
  if (sealed.password !== password) return false
  sealed = { password, text }
  return true
}

export const isPhoneServiceRunning = () => getStatus().isRunning

/**
 * Nothing while phones can't come in. Unsaved words are kept together with it and never wait for the password: `onSealed`
 * tells when there is more to keep.
 */
export function readPhoneService(onSealed: () => void): LeftPhoneService | undefined {
  const { isRunning, port, password } = getStatus()
  if (!isRunning) return undefined
  if (password !== sealed.password) {
    seal(password)
      .then((isNew) => isNew && onSealed())
      .catch((error) => console.error('[Sync] the password could not be stored encrypted:', error))
  }
  return { port, password: sealed.text }
}

/** Phones come back by themselves once it runs. Fails when nobody could tell them from strangers. */
export async function resumePhoneService({ port, password }: LeftPhoneService): Promise<void> {
  // The operator may have been quicker.
  if (isPhoneServiceRunning()) return
  if (password === undefined) throw new Error('the password of the phones could not be kept')
  await startSyncServer(port, password && (await safeStorage.decryptString(Buffer.from(password, 'base64'))))
}
