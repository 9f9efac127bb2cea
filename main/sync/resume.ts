import { safeStorage } from '../../shell'
import { getStatus, startSyncServer } from './server'

/** What the next start needs to let the same phones in again. */
export interface LeftPhoneService {
  readonly port: number
  /** protected by the system's secret store, and absent where there is none; empty when everybody may come in */
  readonly password?: string
}

let sealed: { readonly password: string; readonly text: string | undefined } = { password: '', text: '' }

async function seal(password: string): Promise<string | undefined> {
  if (password === sealed.password) return sealed.text
  const isPossible = await safeStorage.isEncryptionAvailable()
  const text = isPossible ? (await safeStorage.encryptString(password)).toString('base64') : undefined
  sealed = { password, text }
  return text
}

export const isPhoneServiceRunning = () => getStatus().isRunning

/** Nothing while phones can't come in. */
export async function readPhoneService(): Promise<LeftPhoneService | undefined> {
  const { isRunning, port, password } = getStatus()
  return isRunning ? { port, password: await seal(password) } : undefined
}

/** Phones come back by themselves once it runs. Fails when nobody could tell them from strangers. */
export async function resumePhoneService({ port, password }: LeftPhoneService): Promise<void> {
  // The operator may have been quicker.
  if (isPhoneServiceRunning()) return
  if (password === undefined) throw new Error('the password of the phones could not be kept')
  await startSyncServer(port, password && (await safeStorage.decryptString(Buffer.from(password, 'base64'))))
}
