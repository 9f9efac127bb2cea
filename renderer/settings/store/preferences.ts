/*
 * Holds the default preferences and completes a stored record with them, so that the rest of the
 * program finds each known field filled. Nested groups are merged one by one, each by its own
 * rule: appearance and proxy by kind of value, providers by the table of those on offer.
 */
import { getDefaultModelName } from '../../../bridge/ai/providers'
import type {
  AIProviderConfig,
  AppearancePreferences,
  HintKey,
  OnboardingState,
  Preferences,
  ProxyPreferences,
} from '../../../bridge/records/settings'
import { migratePersistedLanguageState } from '../../texts/language'
import {
  DEFAULT_AI_FEATURE_BINDINGS,
  DEFAULT_AI_PROVIDERS,
  normalizeAIProviderConfig,
} from '../ai/provider-config'

export const DEFAULT_APPEARANCE: AppearancePreferences = {
  themeMode: 'dark',
  background: '#1e1e1e',
  primaryColor: '#1890ff',
  fontSize: 14,
}

export const DEFAULT_PROXY: ProxyPreferences = { enabled: false, type: 'http', host: '', port: 8080 }

export const DEFAULT_HINTS: Readonly<Record<HintKey, boolean>> = {
  stylePanel: false,
  bibleSelector: false,
  songSearch: false,
  projectorProfile: false,
  sermonAI: false,
  templateBrowser: false,
  syncClient: false,
  dragReorder: false,
}

export const DEFAULT_ONBOARDING: OnboardingState = { completed: false, step: 0, hints: DEFAULT_HINTS }

export const DEFAULT_PREFERENCES: Preferences = {
  appearance: DEFAULT_APPEARANCE,
  language: 'zh-CN',
  languageMode: 'auto',
  proxy: DEFAULT_PROXY,
  aiProviders: DEFAULT_AI_PROVIDERS,
  aiFeatureBindings: DEFAULT_AI_FEATURE_BINDINGS,
  onboarding: DEFAULT_ONBOARDING,
  analyticsEnabled: true,
}

/** Completes stored preferences of any age. Fields that this version doesn't know are kept. */
export function mergeStoredPreferences(stored: Partial<Preferences>): Preferences {
  // The order matters: the stored fields carry unknown ones along, and the groups named after them
  // replace the stored groups. Without that, a stored appearance of only themeMode would leave
  // fontSize undefined.
  return {
    ...DEFAULT_PREFERENCES,
    ...stored,
    ...migratePersistedLanguageState(stored.language, stored.languageMode),
    appearance: completeWith(DEFAULT_APPEARANCE, stored.appearance),
    proxy: completeWith(DEFAULT_PROXY, stored.proxy),
    aiProviders: mergeStoredProviders(stored.aiProviders),
    aiFeatureBindings: { ...DEFAULT_AI_FEATURE_BINDINGS, ...stored.aiFeatureBindings },
    onboarding: {
      ...DEFAULT_ONBOARDING,
      ...stored.onboarding,
      hints: { ...DEFAULT_HINTS, ...stored.onboarding?.hints },
    },
    analyticsEnabled: stored.analyticsEnabled ?? true,
  }
}

/** Leaves out values of another kind than the default's: a colour that is no text would leave every window empty. */
function completeWith<T extends object>(defaults: T, stored: Partial<T> | null = {}): T {
  // The kind is that of typeof, which for null is 'object': null never passes for a text or a
  // number.
  const kinds = new Map(Object.entries(defaults).map(([name, value]) => [name, typeof value]))
  // Of background null, primaryColor 5 and fontSize 18 only the last remains. A name without a
  // default is compared with itself and so is kept. The parameter's default covers undefined, the
  // fallback here null.
  const sound = Object.entries(stored ?? {}).filter(
    ([name, value]) => (kinds.get(name) ?? typeof value) === typeof value,
  )
  return { ...defaults, ...Object.fromEntries(sound) }
}

/** Providers that are no longer offered fall away; their order is always that of the table. */
function mergeStoredProviders(stored: Preferences['aiProviders'] = {}): Preferences['aiProviders'] {
  // Going through the defaults rather than the stored providers is what drops unknown ones and
  // settles the order.
  const configs = Object.entries(DEFAULT_AI_PROVIDERS).map(([id, defaults]): [string, AIProviderConfig] => {
    if (!stored?.[id]) return [id, defaults]
    // A stored null overrides the default here, which is why key, model and reasoning level are
    // filled in once more below.
    const config = { ...defaults, ...stored[id] }
    return [
      id,
      normalizeAIProviderConfig(id, {
        ...config,
        apiKey: config.apiKey ?? '',
        model: config.model ?? getDefaultModelName(id),
        reasoningLevel: config.reasoningLevel ?? 'off',
      }),
    ]
  })
  return Object.fromEntries(configs)
}
