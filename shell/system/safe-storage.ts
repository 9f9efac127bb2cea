import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { appName, settings } from '../settings'

const ALGORITHM = 'aes-256-gcm'
const KEY_LENGTH = 32
const NONCE_LENGTH = 12
const TAG_LENGTH = 16
/** Tells our texts from anything else, and this way of writing them from later ones. */
const FORMAT = 1

let key: Promise<Buffer | undefined> | undefined

/** Encrypts texts with a key that the system's secret store keeps for this user. */
export const safeStorage = {
  /** False where the system has no secret store: secrets then last only as long as the program runs. */
  async isEncryptionAvailable(): Promise<boolean> {
    return (await getKey()) !== undefined
  },

  async encryptString(text: string): Promise<Buffer> {
    return encrypt(await requireKey(), text)
  },

  /** Fails when the text was encrypted with another key, or damaged. */
  async decryptString(encrypted: Uint8Array): Promise<string> {
    return decrypt(await requireKey(), encrypted)
  },
}

export function encrypt(secretKey: Buffer, text: string): Buffer {
  const nonce = randomBytes(NONCE_LENGTH)
  const cipher = createCipheriv(ALGORITHM, secretKey, nonce)
  const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([Buffer.of(FORMAT), nonce, cipher.getAuthTag(), content])
}

export function decrypt(secretKey: Buffer, encrypted: Uint8Array): string {
  const bytes = Buffer.from(encrypted)
  const contentStart = 1 + NONCE_LENGTH + TAG_LENGTH
  if (bytes[0] !== FORMAT || bytes.length < contentStart) throw new Error('This is not an encrypted text')
  const decipher = createDecipheriv(ALGORITHM, secretKey, bytes.subarray(1, 1 + NONCE_LENGTH), {
    authTagLength: TAG_LENGTH,
  })
  decipher.setAuthTag(bytes.subarray(1 + NONCE_LENGTH, contentStart))
  return Buffer.concat([decipher.update(bytes.subarray(contentStart)), decipher.final()]).toString('utf8')
}

async function requireKey(): Promise<Buffer> {
  const secretKey = await getKey()
  if (!secretKey) throw new Error('The system has no secret store')
  return secretKey
}

/** Asked for once: the system may have to ask the user to unlock the store. */
function getKey(): Promise<Buffer | undefined> {
  key ??= findKey().catch((error: Error) => {
    console.warn(`No secret store (${error.message}): secrets are kept until the program ends.`)
    return undefined
  })
  return key
}

async function findKey(): Promise<Buffer> {
  const given = settings.secretKey
  if (given !== undefined) {
    if (!/^[0-9a-f]{64}$/i.test(given)) throw new Error('SELVANE_SECRET_KEY must be 64 hexadecimal digits')
    return Buffer.from(given, 'hex')
  }
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Without this, Linux would quietly use a store that forgets everything at the next start of the computer.
  const entry = new AsyncEntry(appName, 'master key', { linux: { store: 'secret-service' } })
  const stored = await entry.getPassword()
  if (stored) return Buffer.from(stored, 'hex')
  const fresh = randomBytes(KEY_LENGTH)
  await entry.setPassword(fresh.toString('hex'))
  return fresh
}
