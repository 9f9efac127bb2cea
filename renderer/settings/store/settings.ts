/*
 * Holds the preferences in a zustand store and keeps it in step with the stored record and with
 * other windows. Actions merge a partial change into the newest state through two small helpers; a
 * subscriber then saves the result and hands changed provider keys to their own storage. In the
 * other direction, storage events and revealed keys enter through follow, whose flag stops the
 * subscriber from writing them back. On load, keys found in the settings are stored before the
 * stored keys are revealed.
 */
import { create } from 'zustand'
import type {
  AIFeatureArea,
  AIFeatureBinding,
  AIProviderConfig,
  AppearancePreferences,
  OnboardingState,
  Preferences,
} from '../../../bridge/records/settings'
import { SETTINGS_KEY } from '../../system/page-storage'
import { changeLanguage } from '../../texts'
import { getSystemLanguageSnapshot, normalizeLanguageCode, resolveLanguage } from '../../texts/language'
import { normalizeAIProviderConfig } from '../ai/provider-config'
import { DEFAULT_ONBOARDING, DEFAULT_PREFERENCES } from './preferences'
import { PROVIDER_KEYS_KEY, revealProviderKeys, storeProviderKey } from './provider-keys'
import { readSettings, saveSettings } from './settings-record'

export * from './preferences'

export type SettingsTab = 'account' | 'appearance' | 'language' | 'ai' | 'sync' | 'backgrounds' | 'about'

interface SettingsState {
  readonly preferences: Preferences
  readonly settingsOpen: boolean
  readonly activeTab: SettingsTab
  /** whether the preview draws the area that the text keeps to */
  readonly showSafeZone: boolean
}

interface SettingsActions {
  updatePreferences(changes: Partial<Preferences>): void
  updateAppearance(changes: Partial<AppearancePreferences>): void
  updateAIProvider(providerId: string, changes: Partial<AIProviderConfig>): void
  updateAIFeatureBinding(area: AIFeatureArea, changes: Partial<AIFeatureBinding>): void
  setAnalyticsEnabled(enabled: boolean): void
  /** a language, or "auto" to follow the system; the texts switch at once */
  setLanguage(language: string): void

  setOnboardingStep(step: number): void
  completeOnboarding(): void
  /** starts the guidance anew; dismissed hints stay dismissed */
  resetOnboarding(): void
  setPrimaryUseCase(useCase: string): void

  setSettingsOpen(open: boolean): void
  setActiveTab(tab: SettingsTab): void
  setShowSafeZone(show: boolean): void
}

/** The preferences that all windows share, and what the settings dialog of this window shows. */
export const useSettingsStore = create<SettingsState & SettingsActions>()((set) => {
  // The merge is shallow: a nested record such as appearance must be spread by the caller, or its
  // other fields would be lost. The actions below call this helper, not the store's action of the
  // same name.
  const updatePreferences = (change: (preferences: Preferences) => Partial<Preferences>) =>
    set(({ preferences }) => ({ preferences: { ...preferences, ...change(preferences) } }))

  // Merges one level deeper, so that setting the step alone leaves the hints and the rest of the
  // guidance as they are.
  const updateOnboarding = (change: (onboarding: OnboardingState) => Partial<OnboardingState>) =>
    updatePreferences(({ onboarding }) => ({ onboarding: { ...onboarding, ...change(onboarding) } }))

  // When readSettings gives nothing, the defaults apply and the safe zone is hidden.
  return {
    settingsOpen: false,
    activeTab: 'account',
    ...(readSettings() ?? { preferences: DEFAULT_PREFERENCES, showSafeZone: false }),

    // An empty or missing language keeps the current one, and so does a missing mode; otherwise an
    // undefined among the changes would overwrite them.
    updatePreferences: (changes) =>
      updatePreferences(({ language, languageMode }) => ({
        ...changes,
        language: changes.language ? normalizeLanguageCode(changes.language) : language,
        languageMode: changes.languageMode ?? languageMode,
      })),
    updateAppearance: (changes) =>
      updatePreferences(({ appearance }) => ({ appearance: { ...appearance, ...changes } })),
    // The changes are laid over the provider's present config before the whole is normalised; an
    // id without a config starts from the changes alone.
    updateAIProvider: (providerId, changes) =>
      updatePreferences(({ aiProviders }) => ({
        aiProviders: {
          ...aiProviders,
          [providerId]: normalizeAIProviderConfig(providerId, { ...aiProviders[providerId], ...changes }),
        },
      })),
    updateAIFeatureBinding: (area, changes) =>
      updatePreferences(({ aiFeatureBindings }) => ({
        aiFeatureBindings: { ...aiFeatureBindings, [area]: { ...aiFeatureBindings[area], ...changes } },
      })),
    setAnalyticsEnabled: (analyticsEnabled) => updatePreferences(() => ({ analyticsEnabled })),
    // With "auto" only the mode changes, and the language chosen last stays in the preferences.
    // Neither branch waits for changeLanguage before it updates the store.
    setLanguage: (choice) => {
      if (choice === 'auto') {
        void changeLanguage(resolveLanguage('', 'auto', getSystemLanguageSnapshot()))
        updatePreferences(() => ({ languageMode: 'auto' }))
      } else {
        const language = normalizeLanguageCode(choice)
        void changeLanguage(language)
        updatePreferences(() => ({ language, languageMode: 'manual' }))
      }
    },

    setOnboardingStep: (step) => updateOnboarding(() => ({ step })),
    completeOnboarding: () => updateOnboarding(() => ({ completed: true, isWished: undefined })),
    // Replaces the whole record, so a primary use case chosen earlier is not carried over. The
    // wish stays set until completeOnboarding clears it.
    resetOnboarding: () =>
      updatePreferences(({ onboarding }) => ({
        onboarding: { ...DEFAULT_ONBOARDING, hints: onboarding.hints, isWished: true },
      })),
    setPrimaryUseCase: (primaryUseCase) => updateOnboarding(() => ({ primaryUseCase })),

    setSettingsOpen: (settingsOpen) => set({ settingsOpen }),
    setActiveTab: (activeTab) => set({ activeTab }),
    setShowSafeZone: (showSafeZone) => set({ showSafeZone }),
  }
})

/** True while the store takes over what is stored already. */
let isFollowing = false

/**
 * zustand calls its subscribers within setState, so the flag is up just while the subscriber hears
 * of this change. The change has to be synchronous for that.
 */
function follow(change: (state: SettingsState) => Partial<SettingsState>): void {
  isFollowing = true
  useSettingsStore.setState(change)
  isFollowing = false
}

/**
 * A missing config and a missing key both count as an empty key, so going from missing to empty is
 * no difference to the subscriber.
 */
const keyOf = ({ preferences }: SettingsState, providerId: string) =>
  preferences.aiProviders[providerId]?.apiKey ?? ''

/**
 * Takes one revealed key into the state without storing it again. An id without a config gets one
 * that holds the key alone.
 */
function takeKey(providerId: string, apiKey: string): void {
  follow(({ preferences }) => {
    const config = { ...preferences.aiProviders[providerId], apiKey }
    return {
      preferences: { ...preferences, aiProviders: { ...preferences.aiProviders, [providerId]: config } },
    }
  })
}

/** Another window has stored settings. The keys aren't among them and stay. */
function takeStoredSettings(): void {
  const stored = readSettings()
  if (!stored) return
  // Each key is taken from the state at hand by its provider's id, since taking the record as it
  // is would lose it. A provider that the record lacks goes, together with its key.
  follow((state) => {
    const providers = Object.entries(stored.preferences.aiProviders)
    const aiProviders = Object.fromEntries(
      providers.map(([id, config]) => [id, { ...config, apiKey: keyOf(state, id) }]),
    )
    return { ...stored, preferences: { ...stored.preferences, aiProviders } }
  })
}

useSettingsStore.subscribe((state, previous) => {
  if (isFollowing) return
  // Updates of the preferences make a new object, so comparing references is enough. Opening the
  // dialog or changing its tab touches neither value and saves nothing.
  if (state.preferences === previous.preferences && state.showSafeZone === previous.showSafeZone) return
  saveSettings(previous, state)
  for (const providerId of Object.keys(state.preferences.aiProviders)) {
    // A key that was emptied differs from the previous one too, and is passed on as an empty
    // string.
    const key = keyOf(state, providerId)
    if (key !== keyOf(previous, providerId)) storeProviderKey(providerId, key)
  }
})

// Keys that an earlier version left in the settings in plain text are protected now.
for (const providerId of Object.keys(DEFAULT_PREFERENCES.aiProviders)) {
  const key = keyOf(useSettingsStore.getState(), providerId)
  if (key) storeProviderKey(providerId, key)
}
revealProviderKeys(takeKey)

// Browsers send storage events to the other windows of the same origin, not to the one that wrote.
// The optional call lets the module load where there is no global event target.
globalThis.addEventListener?.('storage', ({ key, oldValue }) => {
  if (key === SETTINGS_KEY) takeStoredSettings()
  if (key === PROVIDER_KEYS_KEY) revealProviderKeys(takeKey, oldValue)
})
