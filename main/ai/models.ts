import type { AIModelsRequest, AIModelsResult } from '../../bridge/records'
import { callProvider, completeBaseUrl, describeFailure } from './provider-call'

const LONGEST_WAIT_MS = 20_000

/** The models that a provider offers for this key, in its own order. */
export async function fetchAIModels({
  providerId,
  apiKey,
  baseUrl,
}: AIModelsRequest): Promise<AIModelsResult> {
  try {
    const base = completeBaseUrl(providerId, baseUrl).replace(/\/v1beta\/openai$/, '/v1beta')
    const response = await callProvider(base, 'models', {
      headers: apiKey ? accessHeaders(providerId, apiKey) : {},
      signal: AbortSignal.timeout(LONGEST_WAIT_MS),
    })
    const { data, models } = (await response.json()) as {
      data?: readonly { id: string }[]
      models?: readonly { name: string }[]
    }
    return {
      success: true,
      models: data?.map(({ id }) => id) ?? models?.map(({ name }) => name.replace(/^models\//, '')) ?? [],
    }
  } catch (error) {
    return { success: false, error: explainFailure(error, apiKey) }
  }
}

/** The address was typed by hand, and a service on this computer may not have been started. */
function explainFailure(error: unknown, apiKey: string): string {
  const { name, message } = error as Error
  if (name === 'TimeoutError') return '连接超时，请检查网络后重试'
  if (/^(fetch failed|Failed to parse URL)/.test(message)) return '无法连接到该地址，请检查 Base URL 和网络'
  // Neither a list nor a refusal in words.
  if (name === 'SyntaxError' || name === 'TypeError') return '服务返回了无效数据，请检查 Base URL'
  return describeFailure(error, apiKey)
}

function accessHeaders(providerId: string, apiKey: string): Record<string, string> {
  if (providerId === 'anthropic') return { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' }
  return providerId === 'gemini' ? { 'x-goog-api-key': apiKey } : { Authorization: `Bearer ${apiKey}` }
}
