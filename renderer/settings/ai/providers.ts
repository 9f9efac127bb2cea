import { AI_PROVIDERS } from '../../../bridge/ai/providers'
import type { AIFeatureArea, AIProviderConfig } from '../../../bridge/records/settings'
import { useSettingsStore } from '../store/settings'

export * from '../../../bridge/ai/providers'
export * from '../../../bridge/ai/reasoning'
export * from './provider-config'

/** A provider with the user's settings for it. */
export interface ConfiguredProvider {
  readonly id: string
  readonly config: AIProviderConfig
}

/** The providers that may be used now, in table order. */
export function getEnabledAIProviders(): ConfiguredProvider[] {
  const { aiProviders } = useSettingsStore.getState().preferences
  return AI_PROVIDERS.map(({ id }) => ({ id, config: aiProviders[id] })).filter(
    ({ config }) => config?.enabled,
  )
}

export function getDefaultAIProvider(): ConfiguredProvider | null {
  return getEnabledAIProviders()[0] ?? null
}

/** Who serves a feature: the provider bound to it while that is enabled, else the default one. */
export function getAIProviderForFeature(area: AIFeatureArea): ConfiguredProvider | null {
  const { aiFeatureBindings } = useSettingsStore.getState().preferences
  const { providerId, modelOverride } = aiFeatureBindings[area]
  const bound = getEnabledAIProviders().find(({ id }) => id === providerId)
  if (!bound) return getDefaultAIProvider()
  return modelOverride ? { id: bound.id, config: { ...bound.config, model: modelOverride } } : bound
}
