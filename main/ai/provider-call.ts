import { AI_PROVIDERS } from '../../bridge/ai/providers'
import { joinAddress } from '../../bridge/join-address'
import { messageOf } from '../../bridge/message-of'
import { describe, KnownFailure, type Said, say } from '../../bridge/say'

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
    throw new KnownFailure(say('base-url-of-page'))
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
export function explainFailure(error: unknown, apiKey: string): Said {
  const { name, message } = error as Error
  // Such a key can't even be sent.
  if (/[^\x20-\x7e]/.test(apiKey)) return say('ai-key-unsendable')
  if (name === 'TimeoutError') return say('answer-too-late')
  if (/^(fetch failed|Failed to parse URL)/.test(message)) return say('base-url-unreachable')
  if (message === 'terminated') return say('connection-broke-off')
  // Neither an answer nor a refusal in words.
  if (name === 'SyntaxError' || name === 'TypeError') return say('base-url-nonsense')
  return error instanceof KnownFailure ? describe(error) : { message: describeFailure(error, apiKey) }
}

/** Providers like to repeat the key that they refuse, which nobody else shall read. */
export function describeFailure(error: unknown, apiKey: string): string {
  const cause = error instanceof Error ? messageOf(error.cause) : ''
  const message = messageOf(error)
  const text = cause && !message.includes(cause) ? `${message} (${cause})` : message
  return apiKey ? text.replaceAll(apiKey, '***') : text
}
