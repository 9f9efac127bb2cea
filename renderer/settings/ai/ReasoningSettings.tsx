/*
 * Shows what the chosen model can do about reasoning and lets the user set the level. The
 * capability follows from provider, model and manual override; its mode then picks the control: a
 * switch for toggle, a list for levels, and only text for fixed and none. Every edit leaves
 * through onChange as a partial config, so the stored settings belong to the parent and only the
 * open state of the advanced part lives here. A stored level that doesn't fit the capability is
 * corrected by an effect.
 */
import { Button, Select, Switch } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { AIProviderConfig, ReasoningLevel, ReasoningOverride } from '../../../bridge/records/settings'
import { Field } from '../../ui/Field'
import { usePopup } from '../../ui/use-popup'
import styles from './ai.module.css'
import {
  getAIProviderReasoningCapability,
  getDefaultModelName,
  getReasoningCapabilitySummary,
  normalizeReasoningLevel,
} from './providers'
import { getReasoningHint } from './reasoning-hint'

/**
 * Pairs of stored value and text key under ai.reasoning, in the order of the list. The satisfies
 * clause rejects a value that ReasoningOverride doesn't have, but it doesn't report one that is
 * left out here.
 */
const OVERRIDES = [
  ['auto', 'overrideAuto'],
  ['none', 'overrideNone'],
  ['fixed', 'overrideFixed'],
  ['toggle', 'overrideToggle'],
  ['levels-optional', 'overrideLevelsOptional'],
  ['levels-required', 'overrideLevelsRequired'],
] as const satisfies readonly (readonly [ReasoningOverride, string])[]

/**
 * In display order. The entry for off is dropped when the capability has no allowDisable, so a
 * model that must reason offers low, medium and high.
 */
const LEVELS = [
  ['off', 'levelOff'],
  ['low', 'levelLow'],
  ['medium', 'levelMedium'],
  ['high', 'levelHigh'],
] as const satisfies readonly (readonly [ReasoningLevel, string])[]

interface ReasoningSettingsProps {
  readonly providerId: string
  readonly config: AIProviderConfig
  /**
   * The argument holds only the changed fields, so the receiver has to merge it into the config
   * instead of replacing it.
   */
  onChange(changes: Partial<AIProviderConfig>): void
}

/** How much the chosen model thinks before it answers, as far as it lets itself be told. */
export function ReasoningSettings({ providerId, config, onChange }: ReasoningSettingsProps) {
  const { t } = useTranslation('settings')
  const [isOpen, setOpen] = useState(false)
  const levelList = usePopup()
  const overrideList = usePopup()
  const capability = getAIProviderReasoningCapability(providerId, config)
  const { mode, allowDisable, source } = capability
  // Worked out during render, so the controls show a level that fits the model even before the
  // effect below has stored it.
  const level = normalizeReasoningLevel(capability, config.reasoningLevel)
  // The model falls back to the provider's default just as in getAIProviderReasoningCapability;
  // otherwise hint and capability could speak of different models.
  const hint = getReasoningHint(providerId, config.model || getDefaultModelName(providerId), capability)

  // What an earlier version has stored may be a level that this model doesn't have.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the function is a new one each time
  useEffect(() => {
    // The comparison ends the cycle: storing the level brings it back through config, the two are
    // equal and nothing more is written. A changed model or override gets here as well, as soon as
    // it yields another level.
    if (level !== config.reasoningLevel) onChange({ reasoningLevel: level })
  }, [providerId, level, config.reasoningLevel])

  // The switch knows only two states: any level but off shows as on, and switching on stores
  // medium. A low that is switched off and on again therefore comes back as medium.
  return (
    <Field label={t('ai.reasoning.title')}>
      <div className={styles.tags}>
        <span data-tone={source === 'manual' ? 'amber' : 'blue'}>
          {t(source === 'manual' ? 'ai.reasoning.manualOverride' : 'ai.reasoning.autoDetect')}
        </span>
        <span data-tone={mode === 'none' ? undefined : 'purple'}>
          {getReasoningCapabilitySummary(capability)}
        </span>
        {mode === 'levels' && !allowDisable && <span data-tone="red">{t('ai.reasoning.cannotDisable')}</span>}
      </div>
      {mode === 'toggle' && (
        <Switch
          className={styles.level}
          aria-label={t('ai.reasoning.title')}
          checked={level !== 'off'}
          checkedChildren={t('ai.reasoning.on')}
          unCheckedChildren={t('ai.reasoning.off')}
          onChange={(isOn) => onChange({ reasoningLevel: isOn ? 'medium' : 'off' })}
        />
      )}
      {mode === 'levels' && (
        <Select<ReasoningLevel>
          {...levelList}
          className={`${styles.full} ${styles.level}`}
          aria-label={t('ai.reasoning.title')}
          value={level}
          onChange={(reasoningLevel) => onChange({ reasoningLevel })}
          options={LEVELS.filter(([value]) => value !== 'off' || allowDisable).map(([value, text]) => ({
            value,
            label: t(`ai.reasoning.${text}`),
          }))}
        />
      )}
      {/* The hint for a model that can't reason begins with the same words. */}
      {(mode === 'fixed' || mode === 'none') && hint !== 'hintNone' && (
        <p className={styles.fact}>{t(`ai.reasoning.${mode}Hint`)}</p>
      )}
      <p className={styles.hint}>{t(`ai.reasoning.${hint}`)}</p>
      <Button type="link" className={styles.fold} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {t(isOpen ? 'ai.reasoning.collapseAdvanced' : 'ai.reasoning.expandAdvanced')}
      </Button>
      {isOpen && (
        <Select<ReasoningOverride>
          {...overrideList}
          className={styles.full}
          aria-label={t('ai.reasoning.manualOverride')}
          value={config.reasoningCapabilityOverride}
          onChange={(reasoningCapabilityOverride) => onChange({ reasoningCapabilityOverride })}
          options={OVERRIDES.map(([value, text]) => ({ value, label: t(`ai.reasoning.${text}`) }))}
        />
      )}
    </Field>
  )
}
