import { pageStorage } from '../../system/page-storage'
import { dropPlainKey } from './settings-record'

/**
 * The keys of the AI providers at rest: provider id to a text that only the operating system's secret store
 * can read. They lie beside the settings, so that storing a setting never touches them.
 */
type ProtectedKeys = Readonly<Record<string, string>>

export const PROVIDER_KEYS_KEY = 'selvane-ai-keys'

/** Keys that this window has taken in but not yet stored. Nothing read from storage replaces them. */
const unstored = new Map<string, string>()

/** Stores a provider's key protected, or forgets it when it is empty. */
export async function storeProviderKey(providerId: string, key: string): Promise<void> {
  if (!key) {
    unstored.delete(providerId)
    const { [providerId]: _forgotten, ...rest } = readProtectedKeys()
    writeProtectedKeys(rest)
    dropPlainKey(providerId)
    return
  }

  unstored.set(providerId, key)
  try {
    const protectedKey = await secrets.protect(key)
    // Typing sends a key for each letter: only the newest counts.
    if (unstored.get(providerId) !== key) return
    writeProtectedKeys({ ...readProtectedKeys(), [providerId]: protectedKey })
    unstored.delete(providerId)
    dropPlainKey(providerId)
  } catch (error) {
    // Without a secret store the key works until the window closes; it is never written in plain text.
    console.warn(`The key for ${providerId} could not be stored`, error)
  }
}

/** Hands over each stored key as soon as it is readable, or those of the given record that changed. */
export function revealProviderKeys(
  onKey: (providerId: string, key: string) => void,
  since: string | null = null,
) {
  const known = parseKeys(since)
  const stored = readProtectedKeys()
  for (const providerId of Object.keys(known)) {
    if (!stored[providerId] && !unstored.has(providerId)) onKey(providerId, '')
  }
  for (const [providerId, protectedKey] of Object.entries(stored)) {
    if (protectedKey !== known[providerId]) revealKey(providerId, protectedKey, onKey)
  }
}

async function revealKey(
  providerId: string,
  protectedKey: string,
  onKey: (providerId: string, key: string) => void,
): Promise<void> {
  try {
    const key = await secrets.reveal(protectedKey)
    const isCurrent = readProtectedKeys()[providerId] === protectedKey && !unstored.has(providerId)
    if (isCurrent) onKey(providerId, key)
  } catch (error) {
    // Kept as it is: the secret store may only be locked.
    console.warn(`The key for ${providerId} could not be read`, error)
  }
}

const readProtectedKeys = () => parseKeys(pageStorage()?.getItem(PROVIDER_KEYS_KEY))

function parseKeys(text: string | null | undefined): ProtectedKeys {
  try {
    return JSON.parse(text || '{}') ?? {}
  } catch {
    return {}
  }
}

function writeProtectedKeys(keys: ProtectedKeys): void {
  pageStorage()?.setItem(PROVIDER_KEYS_KEY, JSON.stringify(keys))
}
