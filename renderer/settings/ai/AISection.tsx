/*
 * Edits the settings of one AI provider at a time, picked from a fixed list. The fields hold no
 * draft: they show the settings store's values and write each change straight back to the chosen
 * provider's entry. Only the choice of provider and a fetched list of models live in component
 * state, and both are gone when the section closes. The model part is mounted anew for each
 * provider, so one provider's models never show under another.
 */
import { ReloadOutlined } from '@ant-design/icons'
import { App, Button, Input, Select, Space, Switch } from 'antd'
import { type ChangeEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import type { AIProviderConfig } from '../../../bridge/records/settings'
import { aiAPI } from '../../system/ai'
import { Field } from '../../ui/Field'
import { usePopup } from '../../ui/use-popup'
import { useHasSecretStore } from '../../ui/use-secret-store'
import { useSettingsStore } from '../store/settings'
import styles from './ai.module.css'
import { FeatureBindings } from './FeatureBindings'
import { AI_PROVIDERS, type AIProviderInfo } from './providers'
import { ReasoningSettings } from './ReasoningSettings'

/** The chat services that the program may use. Every change counts at once. */
export function AISection() {
  const { t } = useTranslation('settings')
  // Says only whose settings are on show. Choosing a provider here doesn't enable it.
  const [providerId, setProviderId] = useState(AI_PROVIDERS[0].id)
  const configs = useSettingsStore((state) => state.preferences.aiProviders)
  const list = usePopup()
  // Always found: the id starts as the first entry's, and the choices are built from the same
  // list.
  const provider = AI_PROVIDERS.find(({ id }) => id === providerId)!
  const config = configs[providerId]
  // Takes only the fields that change, such as { enabled: true }, and addresses them to the
  // provider on show.
  const change = (changes: Partial<AIProviderConfig>) =>
    useSettingsStore.getState().updateAIProvider(providerId, changes)
  /** What is copied out of a web page often brings blanks along, and with them no service knows it. */
  const enter = (field: 'apiKey' | 'baseUrl') => (event: ChangeEvent<HTMLInputElement>) =>
    change({ [field]: event.target.value.trim() })

  // Where there is no secret store, a hint under the key field says that the key isn't kept.
  const areKeysStored = useHasSecretStore()
  return (
    <>
      <Field label={t('ai.provider')}>
        {(id) => (
          <Select
            {...list}
            id={id}
            className={styles.full}
            value={providerId}
            onChange={setProviderId}
            options={AI_PROVIDERS.map((info) => ({
              value: info.id,
              label: <ProviderName info={info} config={configs[info.id]} />,
            }))}
          />
        )}
      </Field>
      <div className={styles.enable}>
        <label htmlFor="ai-provider-enabled">{t('ai.enable')}</label>
        <Switch
          id="ai-provider-enabled"
          checked={config.enabled}
          onChange={(enabled) => change({ enabled })}
        />
      </div>
      {provider.requiresApiKey && (
        <Field label={t('ai.apiKey')}>
          {(id) => (
            <>
              <Input.Password
                id={id}
                autoComplete="off"
                placeholder={t('ai.apiKeyPlaceholder')}
                value={config.apiKey}
                onChange={enter('apiKey')}
              />
              {!areKeysStored && <p className={styles.hint}>{t('ai.keyNotStored')}</p>}
            </>
          )}
        </Field>
      )}
      <Field label={t('ai.baseUrl')}>
        {(id) => (
          <>
            <Input
              id={id}
              placeholder={provider.defaultBaseUrl}
              value={config.baseUrl}
              onChange={enter('baseUrl')}
            />
            <p className={styles.hint}>
              {t('ai.defaultPrefix')} {provider.defaultBaseUrl}
            </p>
          </>
        )}
      </Field>
      <ModelChoice key={providerId} provider={provider} config={config} onChange={change} />
      <ReasoningSettings providerId={providerId} config={config} onChange={change} />
      <FeatureBindings />
    </>
  )
}

interface ProviderNameProps {
  readonly info: AIProviderInfo
  readonly config: AIProviderConfig
}

function ProviderName({ info, config }: ProviderNameProps) {
  const { t } = useTranslation('settings')
  // Enabled alone isn't enough: a provider that requires a key gets the green tag only once one is
  // entered. A provider that needs none is ready as soon as it is switched on.
  const isReady = config.enabled && (config.apiKey !== '' || !info.requiresApiKey)
  return (
    <span className={styles.tags}>
      {info.label}
      {isReady && <span data-tone="green">{t('ai.enabled')}</span>}
      {!info.requiresApiKey && <span data-tone="blue">{t('ai.local')}</span>}
    </span>
  )
}

interface ModelChoiceProps {
  readonly provider: AIProviderInfo
  readonly config: AIProviderConfig
  onChange(changes: Partial<AIProviderConfig>): void
}

/** The provider names its models itself. A list that arrives after another provider was chosen is dropped. */
function ModelChoice({ provider, config, onChange }: ModelChoiceProps) {
  const { t } = useTranslation('settings')
  const { message } = App.useApp()
  const list = usePopup()
  // Empty until the button is pressed; nothing is fetched on opening.
  const [models, setModels] = useState<readonly string[]>([])
  const [isFetching, setFetching] = useState(false)
  const { id: providerId, defaultModel } = provider

  // Asks with the key and address as they stand in the fields, so they can be tried before the
  // provider is enabled. A failure can come back as an answer without success or as a thrown
  // error; both end in a message and leave the earlier list alone.
  const fetchModels = async () => {
    setFetching(true)
    try {
      const { apiKey, baseUrl } = config
      const answer = await aiAPI.fetchModels({ providerId, apiKey, baseUrl })
      if (answer.success) {
        setModels(answer.models)
        message.success(t('ai.modelsFetched', { count: answer.models.length }))
        // Read from the store again, because config dates from the click and a model may have been
        // chosen during the wait. The id also dates from the click, so a late answer still fills
        // in the provider that was asked.
        const { preferences, updateAIProvider } = useSettingsStore.getState()
        const [first] = answer.models
        // The first model is taken only where none is set, so a person's own choice is never
        // overwritten. An empty list has no first and changes nothing.
        if (first && !preferences.aiProviders[providerId].model)
          updateAIProvider(providerId, { model: first })
      } else message.error(answer.error || t('ai.fetchModelsFailed'))
    } catch (error) {
      message.error(t('ai.fetchModelsFailedDetail', { message: messageOf(error) }))
    }
    // Reached after success and failure, since the catch above lets nothing through.
    setFetching(false)
  }

  // Before a fetch the saved model is the only option. Afterwards the fetched list replaces it,
  // even if the saved model isn't in it. With neither, the list is empty and the notice for "not
  // found" shows.
  const known = models.length > 0 ? models : config.model ? [config.model] : []
  return (
    <Field label={t('ai.model')}>
      {(id) => (
        <>
          <Space.Compact block>
            <Select
              {...list}
              id={id}
              className={styles.full}
              showSearch
              allowClear
              placeholder={defaultModel || t('ai.modelPlaceholder')}
              notFoundContent={t(models.length > 0 ? 'ai.modelNoMatch' : 'ai.modelNotFound')}
              value={config.model || undefined}
              onChange={(model) => onChange({ model: model ?? '' })}
              options={known.map((model) => ({ value: model, label: model }))}
            />
            <Button icon={<ReloadOutlined aria-hidden />} loading={isFetching} onClick={fetchModels}>
              {t('ai.fetchModels')}
            </Button>
          </Space.Compact>
          <p className={styles.hint}>
            {defaultModel ? `${t('ai.defaultPrefix')} ${defaultModel}` : t('ai.modelManualHint')}
          </p>
        </>
      )}
    </Field>
  )
}
