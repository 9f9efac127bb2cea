import { getModelReasoningCapability, normalizeReasoningLevel } from '../../bridge/ai/reasoning'
import type { ReasoningLevel } from '../../bridge/records'

const THINKING_TOKENS = { low: 2000, medium: 5000, high: 10_000 } as const

const SHORT_ANSWER = { temperature: 0.7, max_tokens: 1500 }
/** Reasoning counts as part of the answer. */
const REASONED_ANSWER = { max_tokens: 4000 }

/** How much a model may write, and how it is told to reason: each provider has its own way. */
export function getChatParameters(
  providerId: string,
  model: string,
  wantedLevel?: ReasoningLevel,
): Readonly<Record<string, unknown>> {
  const capability = getModelReasoningCapability(providerId, model)
  const level = normalizeReasoningLevel(capability, wantedLevel || 'off')

  if (capability.mode === 'fixed') return REASONED_ANSWER
  if (capability.mode === 'toggle')
    return { reasoning_effort: level === 'off' ? 'none' : 'medium', ...REASONED_ANSWER }
  if (level === 'off') return SHORT_ANSWER
  if (providerId === 'anthropic')
    return {
      temperature: 1,
      max_tokens: 12_000,
      thinking: { type: 'enabled', budget_tokens: THINKING_TOKENS[level] },
    }
  if (providerId === 'openai') return { reasoning_effort: level, max_completion_tokens: 8000 }
  return { reasoning_effort: level, ...REASONED_ANSWER }
}
