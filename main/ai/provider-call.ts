import { AI_PROVIDERS } from '../../bridge/ai/providers'
import { joinAddress } from '../../bridge/join-address'
import { messageOf } from '../../bridge/message-of'

/**
 * The address under which a provider understands the common chat requests. Some give their service's root as their
 * address, and users type it as they find it.
 */
export function completeBaseUrl(providerId: string, baseUrl: string): string {
  const known = AI_PROVIDERS.find(({ id }) => id === providerId)?.defaultBaseUrl ?? ''
  const base = (baseUrl.trim() || known).replace(/\/+$/, '')
  const hasPath = /^\w+:\/\/[^/]+\/./.test(base)
  if ((providerId === 'anthropic' || providerId === 'sglang') && !hasPath) return `${base}/v1`
  return providerId === 'gemini' && base.endsWith('/v1beta') ? `${base}/openai` : base
}

/** Calls a provider and fails with the words it gives for its refusal. */
export async function callProvider(base: string, path: string, init: RequestInit): Promise<Response> {
  const response = await fetch(joinAddress(base, path), init)
  if (!response.ok) throw new Error(await explainRefusal(response))
  if (response.headers.get('content-type')?.includes('text/html')) {
    await response.body?.cancel()
    throw new Error('该地址返回的是网页，请检查 Base URL')
  }
  return response
}

async function explainRefusal(response: Response): Promise<string> {
  const body = await response.text().catch(() => '')
  try {
    return readError(JSON.parse(body)) || `HTTP ${response.status}`
  } catch {
    return `HTTP ${response.status}`
  }
}

/** The error text of an answer, in the forms that providers use; empty when it has none. */
export function readError(answer: unknown): string {
  if (Array.isArray(answer)) return readError(answer[0])
  const { error, message } = (answer ?? {}) as { error?: unknown; message?: unknown }
  const text = (error as { message?: unknown } | undefined)?.message ?? error ?? message
  return typeof text === 'string' ? text : ''
}

/**
 * What went wrong, for people. The address was typed by hand, and a service on this computer may not have been started.
 */
export function explainFailure(error: unknown, apiKey: string): string {
  const { name, message } = error as Error
  if (name === 'TimeoutError') return '连接超时，请检查网络后重试'
  if (/^(fetch failed|Failed to parse URL)/.test(message)) return '无法连接到该地址，请检查 Base URL 和网络'
  if (message === 'terminated') return '连接中断，请检查网络后重试'
  // Neither an answer nor a refusal in words.
  if (name === 'SyntaxError' || name === 'TypeError') return '服务返回了无效数据，请检查 Base URL'
  return describeFailure(error, apiKey)
}

/** Providers like to repeat the key that they refuse, which nobody else shall read. */
export function describeFailure(error: unknown, apiKey: string): string {
  const cause = error instanceof Error ? messageOf(error.cause) : ''
  const message = messageOf(error)
  const text = cause && !message.includes(cause) ? `${message} (${cause})` : message
  return apiKey ? text.replaceAll(apiKey, '***') : text
}
