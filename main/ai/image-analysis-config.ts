import type { ImageAnalysisConfig } from '../../bridge/records'
import { safeStorage } from '../../shell'
import { ensureUserResourceDb, readUserDb, writeUserDb } from '../resources/user-db'

interface ConfigRow {
  readonly provider: ImageAnalysisConfig['provider'] | null
  readonly api_key: string | null
  readonly azure_endpoint: string | null
  readonly azure_deployment: string | null
}

/** On a system without a secret store the key is forgotten when the program ends. */
let keyOfThisRun: string | undefined

/** Which service looks at pictures. The key is stored so that only this user on this computer can read it. */
export async function getAIConfig(): Promise<ImageAnalysisConfig> {
  ensureUserResourceDb()
  const row = readUserDb().prepare<[], ConfigRow>(`SELECT * FROM ai_config WHERE id = 'main'`).get()
  const apiKey = keyOfThisRun ?? (row?.api_key && (await reveal(row.api_key)))
  return {
    provider: row?.provider ?? 'builtin',
    ...(apiKey && { apiKey }),
    ...(row?.azure_endpoint && { azureEndpoint: row.azure_endpoint }),
    ...(row?.azure_deployment && { azureDeployment: row.azure_deployment }),
  }
}

/** Changes what is given and leaves the rest. */
export async function setAIConfig(config: Partial<ImageAnalysisConfig>): Promise<void> {
  const { provider, apiKey, azureEndpoint, azureDeployment } = config
  const changes: Partial<ConfigRow> = {
    ...(provider !== undefined && { provider }),
    ...(apiKey !== undefined && { api_key: await protect(apiKey) }),
    ...(azureEndpoint !== undefined && { azure_endpoint: azureEndpoint }),
    ...(azureDeployment !== undefined && { azure_deployment: azureDeployment }),
  }
  ensureUserResourceDb()
  const columns = [...Object.keys(changes), 'updated_at'].map((column) => `${column} = @${column}`)
  writeUserDb()
    .prepare(`UPDATE ai_config SET ${columns.join(', ')} WHERE id = 'main'`)
    .run({ ...changes, updated_at: Date.now() })
}

async function protect(key: string | null): Promise<string | null> {
  keyOfThisRun = undefined
  if (!key) return null
  if (await safeStorage.isEncryptionAvailable()) {
    return (await safeStorage.encryptString(key)).toString('base64')
  }
  keyOfThisRun = key
  return null
}

/** A key that was stored on another computer counts as missing. */
const reveal = (stored: string) =>
  safeStorage.decryptString(Buffer.from(stored, 'base64')).catch(() => undefined)
