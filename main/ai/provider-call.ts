import { AI_PROVIDERS } from '../../bridge/ai/providers'
import { joinAddress } from '../../bridge/join-address'
import { messageOf } from '../../bridge/message-of'

/** Access to an AI provider as the user has set it up. */
export interface ProviderAccess {
  readonly providerId: string
  readonly apiKey: string
  readonly baseUrl: string
}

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
  const { error, message } = (answer ?? {}) as { error?: unknown; message?: unknown }
  const text = (error as { message?: unknown } | undefined)?.message ?? error ?? message
  return typeof text === 'string' ? text : ''
}

/** What went wrong, for people. Providers like to repeat the key that they refuse, which nobody else shall read. */
export function describeFailure(error: unknown, apiKey: string): string {
  const cause = error instanceof Error ? messageOf(error.cause) : ''
  const message = messageOf(error)
  const text = cause && !message.includes(cause) ? `${message} (${cause})` : message
  return apiKey ? text.replaceAll(apiKey, '***') : text
}
