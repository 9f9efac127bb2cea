/*
 * Runs pairs of provider and model through the capability detection and then the hint, so a row
 * fails if either of the two changes its answer.
 */
import { expect, test } from 'vitest'
import { getAIProviderReasoningCapability } from './provider-config'
import { getReasoningHint } from './reasoning-hint'

// The capital letter in deepseek-Reasoner is deliberate: the name has to be matched regardless of
// case.
test.each([
  ['ollama', '', 'hintNoModel'],
  ['openai', 'gpt-4o-mini', 'hintNone'],
  ['openai', 'o3-mini', 'hintOpenai'],
  ['deepseek', 'deepseek-Reasoner', 'hintDeepseekReasoner'],
  ['ollama', 'gpt-oss:20b', 'hintGptOss'],
  ['sglang', 'qwen3:8b', 'hintToggle'],
])('%s with the model "%s" is explained by %s', (provider, model, hint) => {
  const capability = getAIProviderReasoningCapability(provider, {
    model,
    reasoningCapabilityOverride: 'auto',
  })
  expect(getReasoningHint(provider, model, capability)).toBe(hint)
})
