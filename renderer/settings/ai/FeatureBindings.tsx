/*
 * Lets the user bind each AI feature area to an enabled provider and, if wanted, to a model of its
 * own. One fieldset is drawn per area in AI_FEATURE_AREAS, and it keeps no draft: edits go
 * straight to the settings store and come back through the selectors. What is chosen here is read
 * later by getAIProviderForFeature.
 */
import { Input, Select } from 'antd'
import { useTranslation } from 'react-i18next'
import type { AIFeatureArea } from '../../../bridge/records/settings'
import { usePopup } from '../../ui/use-popup'
import { useSettingsStore } from '../store/settings'
import styles from './ai.module.css'
import { AI_FEATURE_AREAS, AI_PROVIDERS } from './providers'

/** Which service does which work. */
export function FeatureBindings() {
  const { t } = useTranslation('settings')
  // The selector gives a plain boolean, so the store causes a new render here only when the answer
  // flips, not on each edit of a provider's settings.
  const hasProvider = useSettingsStore(({ preferences }) =>
    AI_PROVIDERS.some(({ id }) => preferences.aiProviders[id].enabled),
  )
  return (
    <section className={styles.bindings} aria-label={t('ai.featureArea.title')}>
      <h3>{t('ai.featureArea.title')}</h3>
      <p className={styles.hint}>{t('ai.featureArea.description')}</p>
      {AI_FEATURE_AREAS.map((area) => (
        <FeatureBinding key={area} area={area} />
      ))}
      {!hasProvider && <p className={styles.missing}>{t('ai.featureArea.noEnabledProvider')}</p>}
    </section>
  )
}

function FeatureBinding({ area }: { readonly area: AIFeatureArea }) {
  const { t } = useTranslation('settings')
  const list = usePopup()
  // The model override counts only while the bound provider is enabled; otherwise
  // getAIProviderForFeature returns the default provider with its own model.
  const binding = useSettingsStore(({ preferences }) => preferences.aiFeatureBindings[area])
  const providers = useSettingsStore(({ preferences }) => preferences.aiProviders)
  const { updateAIFeatureBinding } = useSettingsStore.getState()
  const title = t(`ai.featureArea.${area}`)
  // Disabling a provider takes it out of the list, but nothing here clears a binding that names
  // it, so the binding applies again once the provider is enabled.
  const choices = AI_PROVIDERS.filter(({ id }) => providers[id].enabled)
  return (
    <fieldset aria-label={title}>
      <h4>{title}</h4>
      <p className={styles.hint}>{t(`ai.featureArea.${area}Desc`)}</p>
      <div>
        <Select
          {...list}
          aria-label={t('ai.provider')}
          value={binding.providerId}
          onChange={(providerId) => updateAIFeatureBinding(area, { providerId })}
          options={[
            { value: '', label: t('ai.featureArea.useDefault') },
            ...choices.map(({ id, label }) => ({ value: id, label })),
          ]}
        />
        <Input
          aria-label={t('ai.featureArea.modelOverride')}
          placeholder={t('ai.featureArea.modelOverridePlaceholder')}
          value={binding.modelOverride}
          onChange={(event) => updateAIFeatureBinding(area, { modelOverride: event.target.value })}
        />
      </div>
    </fieldset>
  )
}
