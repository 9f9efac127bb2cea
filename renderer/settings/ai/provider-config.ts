/*
 * Supplies the starting values of the AI settings and ties a provider's stored config to the
 * reasoning capability of its model. The provider defaults are derived from the AI_PROVIDERS
 * table, and normalizeAIProviderConfig builds on getAIProviderReasoningCapability to bring a
 * stored level in line.
 */
import { AI_PROVIDERS, getDefaultModelName } from '../../../bridge/ai/providers'
import {
  getModelReasoningCapability,
  normalizeReasoningLevel,
  type ReasoningCapability,
} from '../../../bridge/ai/reasoning'
import type { AIFeatureArea, AIFeatureBinding, AIProviderConfig } from '../../../bridge/records/settings'

/**
 * This order is also the order of the fieldsets in FeatureBindings.
 */
export const AI_FEATURE_AREAS: readonly AIFeatureArea[] = ['sermon', 'arrangement', 'backgroundAnalysis']

/**
 * All areas share this one object, so a change has to replace an area's binding; writing into it
 * would change the others too.
 */
const unbound: AIFeatureBinding = { providerId: '', modelOverride: '' }

export const DEFAULT_AI_FEATURE_BINDINGS: Readonly<Record<AIFeatureArea, AIFeatureBinding>> = {
  sermon: unbound,
  arrangement: unbound,
  backgroundAnalysis: unbound,
}

/**
 * Every provider in the table gets an entry, which FeatureBindings relies on when it reads enabled
 * by id without a check.
 */
export const DEFAULT_AI_PROVIDERS: Readonly<Record<string, AIProviderConfig>> = Object.fromEntries(
  AI_PROVIDERS.map(({ id, defaultBaseUrl, defaultModel }) => [
    id,
    {
      enabled: false,
      apiKey: '',
      baseUrl: defaultBaseUrl,
      model: defaultModel,
      reasoningLevel: 'off',
      reasoningCapabilityOverride: 'auto',
    },
  ]),
)

export function getAIProviderReasoningCapability(
  providerId: string,
  config: Pick<AIProviderConfig, 'model' | 'reasoningCapabilityOverride'>,
): ReasoningCapability {
  const model = config.model || getDefaultModelName(providerId)
  return getModelReasoningCapability(providerId, model, config.reasoningCapabilityOverride)
}

/** The same settings with a reasoning level that the chosen model has. */
export function normalizeAIProviderConfig(providerId: string, config: AIProviderConfig): AIProviderConfig {
  // A config stored without an override counts as auto. It is filled in first because the
  // capability, and through it the level, depends on it.
  const reasoningCapabilityOverride = config.reasoningCapabilityOverride ?? 'auto'
  const capability = getAIProviderReasoningCapability(providerId, { ...config, reasoningCapabilityOverride })
  return {
    ...config,
    reasoningCapabilityOverride,
    reasoningLevel: normalizeReasoningLevel(capability, config.reasoningLevel),
  }
}
