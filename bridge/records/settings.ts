export type InterfaceLanguage = 'zh-CN' | 'en' | 'zh-TW'

/** auto follows the system's language. */
export type LanguageMode = 'auto' | 'manual'

/** The operator's preferences, the same in every window. */
export interface Preferences {
  readonly appearance: AppearancePreferences
  /** counts while `languageMode` is manual */
  readonly language: InterfaceLanguage
  readonly languageMode: LanguageMode
  readonly proxy: ProxyPreferences
  /** in the order in which the first enabled provider is looked for */
  readonly aiProviders: Readonly<Record<string, AIProviderConfig>>
  readonly aiFeatureBindings: Readonly<Record<AIFeatureArea, AIFeatureBinding>>
  readonly onboarding: OnboardingState
  readonly analyticsEnabled: boolean
  /** the role that the sermon assistant played last */
  readonly lastAIRoleId?: string
  /** the Bible version that was chosen last */
  readonly bibleVersion?: string
}

export interface AppearancePreferences {
  readonly themeMode: 'dark' | 'light' | 'system'
  readonly background: string
  readonly primaryColor: string
  /** px */
  readonly fontSize: number
}

export interface ProxyPreferences {
  readonly enabled: boolean
  readonly type: string
  readonly host: string
  readonly port: number
}

export interface AIProviderConfig {
  readonly enabled: boolean
  /** plain text in memory only, never in storage */
  readonly apiKey: string
  readonly baseUrl: string
  /** the provider's default model when empty */
  readonly model: string
  readonly reasoningLevel: ReasoningLevel
  readonly reasoningCapabilityOverride: ReasoningOverride
}

export type ReasoningIntensity = 'low' | 'medium' | 'high'
export type ReasoningLevel = 'off' | ReasoningIntensity

/** auto reads from the model's name whether and how it reasons; the others impose it. */
export type ReasoningOverride = 'auto' | 'none' | 'fixed' | 'toggle' | 'levels-required' | 'levels-optional'

export type AIFeatureArea = 'sermon' | 'arrangement' | 'backgroundAnalysis'

export interface AIFeatureBinding {
  /** empty: the first enabled provider */
  readonly providerId: string
  /** empty: the provider's own model */
  readonly modelOverride: string
}

export type HintKey =
  | 'stylePanel'
  | 'bibleSelector'
  | 'songSearch'
  | 'projectorProfile'
  | 'sermonAI'
  | 'templateBrowser'
  | 'syncClient'
  | 'dragReorder'

/** How far the operator has come with the first-run guidance. */
export interface OnboardingState {
  readonly completed: boolean
  /** 0 before the guided tour, else its step from 1 */
  readonly step: number
  /** true once dismissed */
  readonly hints: Readonly<Record<HintKey, boolean>>
  readonly primaryUseCase?: string
  /** the operator has asked to be led through it again */
  readonly isWished?: boolean
}
