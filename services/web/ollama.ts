/** Where an Ollama server listens on the same computer unless told otherwise. */
export const getOllamaBaseUrl = () => process.env.OLLAMA_BASE_URL || 'http://127.0.0.1:11434'

export const EMBEDDING_MODEL = 'qwen3-embedding:0.6B'

const PROBE_TIMEOUT_MS = 3000
/** The first question also loads the model. */
const EMBEDDING_TIMEOUT_MS = 30_000

export async function checkOllamaAvailability(baseUrl: string): Promise<boolean> {
  try {
    const response = await fetch(baseUrl.replace(/\/+$/, ''), {
      signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    })
    await response.body?.cancel()
    return response.ok
  } catch {
    return false
  }
}

/** A vector for each text, made by a language model on this computer. */
export async function generateEmbeddings(texts: readonly string[]): Promise<number[][]> {
  const response = await fetch(`${getOllamaBaseUrl().replace(/\/+$/, '')}/api/embed`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ model: EMBEDDING_MODEL, input: texts }),
    signal: AbortSignal.timeout(EMBEDDING_TIMEOUT_MS),
  })
  if (!response.ok) {
    const body = await response.text().catch(() => '')
    throw new Error(`Ollama embedding 请求失败 (${response.status}): ${body}`)
  }
  const { embeddings } = (await response.json()) as { embeddings: number[][] }
  return embeddings
}
