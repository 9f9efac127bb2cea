import type { Refused } from '../say'
import type { ReasoningLevel } from './settings'

/** Which service describes background pictures, and its access. */
export interface ImageAnalysisConfig {
  readonly provider: 'builtin' | 'openai' | 'azure' | 'gemini'
  readonly apiKey?: string
  readonly azureEndpoint?: string
  readonly azureDeployment?: string
}

export interface AIModelsRequest {
  readonly providerId: string
  readonly apiKey: string
  readonly baseUrl: string
}

export type AIModelsResult =
  { readonly success: true; readonly models: readonly string[] } | ({ readonly success: false } & Refused)

interface ChatMessage {
  readonly role: 'system' | 'user' | 'assistant'
  readonly content: string
}

export interface SermonChatRequest {
  readonly messages: readonly ChatMessage[]
  readonly providerId: string
  readonly apiKey: string
  readonly baseUrl: string
  /** the provider's default model when absent or empty */
  readonly model?: string
  readonly reasoningLevel?: ReasoningLevel
  /** Comes back with each piece of the reply, so that a page knows it from those of a request it has given up. */
  readonly requestId?: string
}

/** One piece of a streamed reply. A delta carries answer text or reasoning text, never both. */
export type SermonChatChunk = Pick<SermonChatRequest, 'requestId'> &
  (
    | { readonly type: 'delta'; readonly content?: string; readonly reasoning?: string }
    | { readonly type: 'done'; readonly content: string; readonly reasoning?: string }
    | ({ readonly type: 'error' } & Refused)
  )

export type SermonChatResult =
  | { readonly success: true; readonly content: string; readonly reasoning?: string }
  | ({ readonly success: false } & Refused)
