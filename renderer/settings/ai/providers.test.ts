// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { useSettingsStore } from '../store/settings'
import { getAIProviderForFeature, getEnabledAIProviders } from './providers'

/**
 * The actions are taken once and stay usable after each reset, because the restored state holds
 * the same functions.
 */
const { updateAIFeatureBinding, updateAIProvider } = useSettingsStore.getState()
const initial = useSettingsStore.getState()
// With true the state is replaced and not merged, so nothing that one test has enabled or bound
// reaches the next.
beforeEach(() => useSettingsStore.setState(initial, true))

test('no provider serves until one is enabled', () => {
  expect(getAIProviderForFeature('sermon')).toBeNull()
})

test('the table decides which enabled provider comes first', () => {
  // Enabled in the reverse of the expected order, which shows that the time of enabling doesn't
  // count.
  updateAIProvider('ollama', { enabled: true })
  updateAIProvider('openai', { enabled: true })
  expect(getEnabledAIProviders().map(({ id }) => id)).toEqual(['openai', 'ollama'])
  expect(getAIProviderForFeature('sermon')?.id).toBe('openai')
})

test('a feature keeps to its provider and model while that is enabled', () => {
  updateAIProvider('openai', { enabled: true })
  updateAIProvider('deepseek', { enabled: true })
  updateAIFeatureBinding('arrangement', { providerId: 'deepseek', modelOverride: 'deepseek-reasoner' })
  expect(getAIProviderForFeature('arrangement')).toMatchObject({
    id: 'deepseek',
    config: { model: 'deepseek-reasoner' },
  })
  // The binding itself stays. Since its provider is no longer among the enabled ones, the model
  // override lapses with it, and openai answers with its own model instead of deepseek-reasoner.
  updateAIProvider('deepseek', { enabled: false })
  expect(getAIProviderForFeature('arrangement')).toMatchObject({
    id: 'openai',
    config: { model: 'gpt-4o-mini' },
  })
})
