/*
 * Asks a provider for its models and reduces two forms of answer, `data` with ids or `models` with
 * names, to a plain list. Whatever is thrown on the way, a timeout included, becomes a failed
 * result with the key masked.
 */
import type { AIModelsRequest, AIModelsResult } from '../../bridge/records'
import { asAnswer } from '../../bridge/say'
import { callProvider, completeBaseUrl, explainFailure, readError } from './provider-call'

const LONGEST_WAIT_MS = 20_000

/** The models that a provider offers for this key, in its own order. */
export async function fetchAIModels({
  providerId,
  apiKey,
  baseUrl,
}: AIModelsRequest): Promise<AIModelsResult> {
  try {
    // completeBaseUrl turns a Gemini address ending in /v1beta into /v1beta/openai for chats; the
    // list is fetched from /v1beta itself.
    const base = completeBaseUrl(providerId, baseUrl).replace(/\/v1beta\/openai$/, '/v1beta')
    const response = await callProvider(base, 'models', {
      headers: apiKey ? accessHeaders(providerId, apiKey) : {},
      signal: AbortSignal.timeout(LONGEST_WAIT_MS),
    })
    const answer = await response.json()
    // A refusal can also arrive with status 200, which callProvider lets through.
    const refusal = readError(answer)
    if (refusal) throw new Error(refusal)
    const { data, models } = answer as {
      data?: readonly { id: string }[]
      models?: readonly { name: string }[]
    }
    return {
      success: true,
      models: data?.map(({ id }) => id) ?? models?.map(({ name }) => name.replace(/^models\//, '')) ?? [],
    }
  } catch (error) {
    return { success: false, ...asAnswer(explainFailure(error, apiKey)) }
  }
}

function accessHeaders(providerId: string, apiKey: string): Record<string, string> {
  if (providerId === 'anthropic') return { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' }
  return providerId === 'gemini' ? { 'x-goog-api-key': apiKey } : { Authorization: `Bearer ${apiKey}` }
}
