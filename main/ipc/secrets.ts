import type { secrets } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { safeStorage } from '../../shell'

/** Pages keep what they protect in their own storage, as text. */
export const secretHandlers: Handlers<typeof secrets> = {
  available: () => safeStorage.isEncryptionAvailable(),
  protect: async (_page, text) => (await safeStorage.encryptString(text)).toString('base64'),
  reveal: (_page, protectedText) => safeStorage.decryptString(Buffer.from(protectedText, 'base64')),
}
