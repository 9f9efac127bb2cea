/*
 * Collects the wishes for a whole service and turns them into one request. The parent owns the
 * form: every input sends back a complete new form through onChange, and only the template list
 * and the starting state live here. Starting needs a theme that isn't blank and an AI provider for
 * this feature. Optional wishes that are empty are left out of the request instead of being sent
 * as empty values.
 */
import { BulbOutlined } from '@ant-design/icons'
import { Button, Collapse, Input, Select } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ArrangementRequest, WorshipTemplate } from '../../../bridge/records'
import { getAIProviderForFeature } from '../../settings/ai/providers'
import { useSettingsStore } from '../../settings/store/settings'
import { aiAPI } from '../../system/ai'
import { putIntoWords } from '../../texts/from-main'
import { Field } from '../../ui/Field'
import { usePopup } from '../../ui/use-popup'
import styles from './SongArrangementTab.module.css'

/**
 * The form has the shape of the request, but may hold untrimmed text and empty fields, which
 * start() tidies up.
 */
type Form = ArrangementRequest

/**
 * The template is chosen by id before the list of templates has been loaded; its name and slots
 * appear once an entry with this id arrives.
 */
export const EMPTY_FORM: Form = { inputText: '', templateId: 'traditional_worship', occasion: '' }

/**
 * The value goes into the request, the text is a translation key below 'arrangement'. The const
 * assertion keeps the keys as literals, so that t() can check them.
 */
const STYLES = [
  { value: 'traditional', text: 'styleTraditional' },
  { value: 'contemporary', text: 'styleContemporary' },
  { value: 'blended', text: 'styleBlended' },
] as const

const LANGUAGES = [
  { value: 'zh', text: 'languageChinese' },
  { value: 'en', text: 'languageEnglish' },
  { value: 'mixed', text: 'languageMixed' },
] as const

interface SongArrangementTabProps {
  readonly form: Form
  onChange(form: Form): void
  onStart(request: ArrangementRequest): void
}

/** Asks for the songs of a whole service. */
export function SongArrangementTab({ form, onChange, onStart }: SongArrangementTabProps) {
  const { t, i18n } = useTranslation('editor', { keyPrefix: 'arrangement' })
  // Decides both the names on show and the language asked for in the answer. Only the exact code
  // 'en' counts.
  const isEnglish = i18n.language === 'en'
  const [templates, setTemplates] = useState<readonly WorshipTemplate[]>([])
  // onStart gives nothing back to wait for, so the button stays in its loading state, in which it
  // takes no clicks, until this component is mounted anew.
  const [isStarting, setStarting] = useState(false)
  // Each list needs a popup state of its own. It is spread ahead of the other props, so those
  // written after it win.
  const templateList = usePopup()
  const styleList = usePopup()
  const languageList = usePopup()
  // The selector ignores the state it is given and asks the provider lookup instead. It runs again
  // on changes of the settings store, and the boolean means a new render only when the answer
  // flips.
  const hasProvider = useSettingsStore(() => getAIProviderForFeature('arrangement') !== null)
  // Lays the changes over the form of this render, so fields that aren't named keep their values.
  const change = (changes: Partial<Form>) => onChange({ ...form, ...changes })

  // Loaded once on mounting. After a failure the list stays empty and the rest of the form can
  // still be filled in.
  useEffect(() => {
    aiAPI.getWorshipTemplates().then(setTemplates, () => {})
  }, [])

  // Each conditional spread adds its key only for a value that is set: a cleared list gives
  // undefined and no key, an occasion of two blanks is trimmed to nothing and left out, ' Easter '
  // goes in as 'Easter'. The theme needs no such check, because the button is disabled while it is
  // blank.
  const start = () => {
    setStarting(true)
    const { inputText, templateId, stylePreference, languagePreference, occasion } = form
    onStart({
      inputText: inputText.trim(),
      templateId,
      ...(stylePreference && { stylePreference }),
      ...(languagePreference && { languagePreference }),
      ...(occasion?.trim() && { occasion: occasion.trim() }),
      ...(isEnglish && { answerIn: 'en' }),
    })
  }

  // Serves templates and their slots alike. The English name is used as it stands, the other one
  // goes through putIntoWords as a message.
  const nameOf = ({ name, englishName }: Pick<WorshipTemplate, 'name' | 'englishName'>) =>
    isEnglish ? englishName : putIntoWords({ message: name })
  // Undefined until the list has arrived, or when it has no such id. The select then gets no
  // value, as it would otherwise show the bare id, and the list of slots is left out.
  const template = templates.find(({ id }) => id === form.templateId)
  return (
    <div className={styles.scroll}>
      <div className={styles.form}>
        <Field label={t('theme')}>
          {(id) => (
            <Input.TextArea
              id={id}
              autoFocus
              rows={4}
              placeholder={t('themePlaceholder')}
              value={form.inputText}
              onChange={(event) => change({ inputText: event.target.value })}
            />
          )}
        </Field>
        <Field label={t('template')}>
          {(id) => (
            <>
              <Select
                {...templateList}
                id={id}
                value={template && form.templateId}
                onChange={(templateId) => change({ templateId })}
                options={templates.map((template) => ({ value: template.id, label: nameOf(template) }))}
              />
              {template && (
                <ol className={styles.slots}>
                  {template.slots.map((slot, index) => (
                    <li key={slot.slotId}>
                      {t('slot', { number: index + 1, name: nameOf(slot), count: slot.songCount })}
                    </li>
                  ))}
                </ol>
              )}
            </>
          )}
        </Field>
        <Collapse
          ghost
          className={styles.more}
          items={[
            {
              key: 'more',
              label: t('more'),
              children: (
                <div className={styles.options}>
                  <Field label={t('style')}>
                    {(id) => (
                      <Select
                        {...styleList}
                        id={id}
                        allowClear
                        placeholder={t('any')}
                        value={form.stylePreference}
                        onChange={(stylePreference) => change({ stylePreference })}
                        options={STYLES.map(({ value, text }) => ({ value, label: t(text) }))}
                      />
                    )}
                  </Field>
                  <Field label={t('language')}>
                    {(id) => (
                      <Select
                        {...languageList}
                        id={id}
                        allowClear
                        placeholder={t('any')}
                        value={form.languagePreference}
                        onChange={(languagePreference) => change({ languagePreference })}
                        options={LANGUAGES.map(({ value, text }) => ({ value, label: t(text) }))}
                      />
                    )}
                  </Field>
                  <Field label={t('occasion')}>
                    {(id) => (
                      <Input
                        id={id}
                        placeholder={t('occasionPlaceholder')}
                        value={form.occasion}
                        onChange={(event) => change({ occasion: event.target.value })}
                      />
                    )}
                  </Field>
                </div>
              ),
            },
          ]}
        />
        <Button
          block
          type="primary"
          icon={<BulbOutlined aria-hidden />}
          loading={isStarting}
          disabled={!form.inputText.trim() || !hasProvider}
          onClick={start}
        >
          {t('start')}
        </Button>
        {!hasProvider && <p className={styles.missing}>{t('noProvider')}</p>}
      </div>
    </div>
  )
}
