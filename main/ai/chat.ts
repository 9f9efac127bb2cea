import { getDefaultModelName } from '../../bridge/ai/providers'
import type { SermonChatChunk, SermonChatRequest, SermonChatResult } from '../../bridge/records'
import { asAnswer, KnownFailure, type Said, say } from '../../bridge/say'
import { getChatParameters } from './chat-parameters'
import { readEventStream } from './event-stream'
import { callProvider, completeBaseUrl, explainFailure, readError } from './provider-call'

interface Delta {
  readonly content?: unknown
  readonly [field: string]: unknown
}

const REASONING_FIELDS = ['reasoning_content', 'reasoningContent', 'reasoning', 'thinking']

/**
 * Sends a conversation to a chat service and hands on each piece of the reply as it arrives. A refusal, a broken
 * connection or an empty reply is a result, never an exception.
 */
export async function sermonAIChat(
  { messages, providerId, apiKey, baseUrl, model, reasoningLevel }: SermonChatRequest,
  sendChunk: (chunk: SermonChatChunk) => void,
): Promise<SermonChatResult> {
  const fail = (reason: Said): SermonChatResult => {
    const refusal = asAnswer(reason)
    sendChunk({ type: 'error', ...refusal })
    return { success: false, ...refusal }
  }

  let content = ''
  let reasoning = ''
  try {
    const modelName = model || getDefaultModelName(providerId)
    const response = await callProvider(completeBaseUrl(providerId, baseUrl), 'chat/completions', {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        // Local services need no key, and some refuse an empty one.
        ...(apiKey && { Authorization: `Bearer ${apiKey}` }),
      },
      body: JSON.stringify({
        model: modelName,
        messages,
        stream: true,
        ...getChatParameters(providerId, modelName, reasoningLevel),
      }),
    })
    // Some say in a plain answer that they refuse.
    if (response.headers.get('content-type')?.includes('application/json')) {
      const refusal = readError(await response.json())
      throw refusal ? new Error(refusal) : new KnownFailure(say('ai-said-nothing'))
    }
    for await (const data of readEventStream(response.body!)) {
      if (data === '[DONE]') break
      const piece = readPiece(data)
      if (piece.content) {
        content += piece.content
        sendChunk({ type: 'delta', content: piece.content })
      }
      if (piece.reasoning) {
        reasoning += piece.reasoning
        sendChunk({ type: 'delta', reasoning: piece.reasoning })
      }
    }
  } catch (error) {
    return fail(say('request-failed', { reason: explainFailure(error, apiKey) }))
  }
  if (!content) return fail(say('ai-said-nothing'))

  const answer = { content, ...(reasoning && { reasoning }) }
  sendChunk({ type: 'done', ...answer })
  return { success: true, ...answer }
}

function readPiece(data: string): { content: string; reasoning: string } {
  const piece = JSON.parse(data)
  // A service that breaks down in the middle of its answer says so in the stream.
  const error = readError(piece)
  if (error) throw new Error(error)
  const delta: Delta = piece?.choices?.[0]?.delta ?? {}
  const reasoningField = REASONING_FIELDS.find((field) => delta[field] !== undefined && delta[field] !== null)
  return {
    content: typeof delta.content === 'string' ? delta.content : '',
    reasoning: reasoningField ? toText(delta[reasoningField]) : '',
  }
}

/** Reasoning comes as a text, or as parts that have one. */
function toText(value: unknown): string {
  if (typeof value === 'string') return value
  if (Array.isArray(value)) return value.map(toText).join('')
  const { text, content } = (value ?? {}) as { text?: unknown; content?: unknown }
  return text || content ? toText(text || content) : ''
}
