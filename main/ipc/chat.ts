/*
 * Passes AI questions on and streams the answer back, chunk by chunk, to the page that asked.
 */
import type { chat } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { push } from '../../bridge/push'
import { sermonAIChat } from '../ai/chat'
import { fetchAIModels } from '../ai/models'

export const chatHandlers: Handlers<typeof chat> = {
  fetchAIModels: (_page, provider) => fetchAIModels(provider),
  // The requestId is kept out of the conversation and added to each chunk instead; without one,
  // chunks go out as they came.
  sermonAIChat: ({ sender }, { requestId, ...conversation }) =>
    sermonAIChat(conversation, (chunk) =>
      push(sender, 'onSermonAIChatStream', requestId ? { ...chunk, requestId } : chunk),
    ),
}
