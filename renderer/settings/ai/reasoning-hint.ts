/*
 * Picks the text key that explains a model's reasoning, first by the capability's mode and then,
 * for some modes, by provider and model name.
 */
import type { ReasoningCapability } from '../../../bridge/ai/reasoning'

/** Which text explains what the model can do, under `ai.reasoning`. */
export function getReasoningHint(providerId: string, modelName: string, capability: ReasoningCapability) {
  const model = modelName.trim().toLowerCase()
  // Comes before the mode, because a capability says nothing useful without a model.
  if (!model) return 'hintNoModel'
  switch (capability.mode) {
    case 'none':
      return 'hintNone'
    case 'fixed':
      return providerId === 'deepseek' && model.includes('reasoner') ? 'hintDeepseekReasoner' : 'hintFixed'
    case 'toggle':
      return 'hintToggle'
    case 'levels':
      // Providers without an entry in LEVEL_HINTS get the general text.
      if (capability.allowDisable) return LEVEL_HINTS[providerId] ?? 'hintDefault'
      // The name has to end after gpt-oss or go on with a colon: gpt-oss:20b matches, gpt-oss-20b
      // doesn't.
      return ['ollama', 'sglang'].includes(providerId) && /^gpt-oss(:|$)/.test(model)
        ? 'hintGptOss'
        : 'hintLevelsRequired'
  }
}

const LEVEL_HINTS: Readonly<Record<string, 'hintGemini' | 'hintAnthropic' | 'hintOpenai' | undefined>> = {
  gemini: 'hintGemini',
  anthropic: 'hintAnthropic',
  openai: 'hintOpenai',
}
