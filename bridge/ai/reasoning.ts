import type { ReasoningIntensity, ReasoningLevel, ReasoningOverride } from '../records/settings'

/** Whether and how a model can reason. */
export interface ReasoningCapability {
  /** fixed: always reasons; toggle: on or off; levels: with low, medium or high effort */
  readonly mode: 'none' | 'fixed' | 'toggle' | 'levels'
  readonly allowDisable: boolean
  /** read from the model's name, or imposed by the user */
  readonly source: 'auto' | 'manual'
}

export const REASONING_INTENSITY_LEVELS: readonly ReasoningIntensity[] = ['low', 'medium', 'high']

export function createReasoningCapability(
  mode: ReasoningCapability['mode'],
  allowDisable: boolean,
  source: ReasoningCapability['source'],
): ReasoningCapability {
  return {
    mode,
    allowDisable,
    source,
  }
}

export function getReasoningCapabilityFromOverride(override: ReasoningOverride): ReasoningCapability {
  switch (override) {
    case 'fixed':
      return createReasoningCapability('fixed', false, 'manual')
    case 'toggle':
      return createReasoningCapability('toggle', true, 'manual')
    case 'levels-required':
      return createReasoningCapability('levels', false, 'manual')
    case 'levels-optional':
      return createReasoningCapability('levels', true, 'manual')
    default:
      return createReasoningCapability('none', false, 'manual')
  }
}

const localModels = {
  pattern: /^(qwen3|deepseek-v3\.1|deepseek-r1)(:|$)/,
  mode: 'toggle',
  allowDisable: true,
} as const

/** Which models of a provider reason. Names are compared in lower case. */
const reasoningModels: Readonly<
  Record<string, { readonly pattern: RegExp } & Pick<ReasoningCapability, 'mode' | 'allowDisable'>>
> = {
  openai: { pattern: /^(o1|o3|o4|gpt-5)/, mode: 'levels', allowDisable: true },
  anthropic: { pattern: /claude/, mode: 'levels', allowDisable: true },
  deepseek: { pattern: /reasoner/, mode: 'fixed', allowDisable: false },
  gemini: { pattern: /^gemini-(2\.5|3)/, mode: 'levels', allowDisable: true },
  ollama: localModels,
  sglang: localModels,
}

export function getModelReasoningCapability(
  providerId: string,
  modelName: string,
  override: ReasoningOverride = 'auto',
): ReasoningCapability {
  if (override !== 'auto') return getReasoningCapabilityFromOverride(override)

  const name = modelName.trim().toLowerCase()
  const isLocal = providerId === 'ollama' || providerId === 'sglang'
  if (isLocal && /^gpt-oss(:|$)/.test(name)) return createReasoningCapability('levels', false, 'auto')

  const models = Object.hasOwn(reasoningModels, providerId) ? reasoningModels[providerId] : undefined
  return models?.pattern.test(name)
    ? createReasoningCapability(models.mode, models.allowDisable, 'auto')
    : createReasoningCapability('none', false, 'auto')
}

/** The level that a model gets when this one is asked for. */
export function normalizeReasoningLevel(
  capability: ReasoningCapability,
  level: ReasoningLevel = 'off',
): ReasoningLevel {
  switch (capability.mode) {
    case 'none':
      return 'off'
    case 'fixed':
      return 'medium'
    case 'toggle':
      return level === 'off' ? 'off' : 'medium'
    case 'levels':
      if (level === 'off' && capability.allowDisable) return 'off'
      return REASONING_INTENSITY_LEVELS.find((supported) => supported === level) ?? 'medium'
  }
}

/** What the settings show beside a provider, in every interface language. */
export function getReasoningCapabilitySummary({ mode, allowDisable }: ReasoningCapability): string {
  switch (mode) {
    case 'none':
      return '不支持推理'
    case 'fixed':
      return '固定推理'
    case 'toggle':
      return '仅开关'
    case 'levels':
      return allowDisable ? '关闭 / 低 / 中 / 高' : '低 / 中 / 高'
  }
}

/** What the sermon assistant shows while reasoning is on, in every interface language. */
export function getReasoningStatusLabel(
  capability: ReasoningCapability,
  requestedLevel?: ReasoningLevel,
): string | null {
  const level = normalizeReasoningLevel(capability, requestedLevel)
  if (level === 'off') return null
  if (capability.mode === 'fixed') return '固定推理'
  return capability.mode === 'toggle' ? '推理已启用' : `推理: ${level}`
}
