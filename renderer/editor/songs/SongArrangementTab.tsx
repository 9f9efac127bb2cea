import { BulbOutlined } from '@ant-design/icons'
import { Button, Collapse, Input, Select } from 'antd'
import { useEffect, useState } from 'react'
import type { ArrangementRequest, WorshipTemplate } from '../../../bridge/records'
import { getAIProviderForFeature } from '../../settings/ai/providers'
import { useSettingsStore } from '../../settings/store/settings'
import { aiAPI } from '../../system/ai'
import { Field } from '../../ui/Field'
import { usePopup } from '../../ui/use-popup'
import styles from './SongArrangementTab.module.css'

type Form = ArrangementRequest

export const EMPTY_FORM: Form = { inputText: '', templateId: 'traditional_worship', occasion: '' }

const STYLES = [
  { value: 'traditional', label: '传统' },
  { value: 'contemporary', label: '现代' },
  { value: 'blended', label: '混合' },
] as const

const LANGUAGES = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: '英文' },
  { value: 'mixed', label: '中英混合' },
] as const

interface SongArrangementTabProps {
  readonly form: Form
  onChange(form: Form): void
  onStart(request: ArrangementRequest): void
}

/** Asks for the songs of a whole service. Speaks Chinese whatever the interface does, as the model is asked in it. */
export function SongArrangementTab({ form, onChange, onStart }: SongArrangementTabProps) {
  const [templates, setTemplates] = useState<readonly WorshipTemplate[]>([])
  const [isStarting, setStarting] = useState(false)
  const templateList = usePopup()
  const styleList = usePopup()
  const languageList = usePopup()
  const hasProvider = useSettingsStore(() => getAIProviderForFeature('arrangement') !== null)
  const change = (changes: Partial<Form>) => onChange({ ...form, ...changes })

  useEffect(() => {
    aiAPI.getWorshipTemplates().then(setTemplates, () => {})
  }, [])

  const start = () => {
    setStarting(true)
    const { inputText, templateId, stylePreference, languagePreference, occasion } = form
    onStart({
      inputText: inputText.trim(),
      templateId,
      ...(stylePreference && { stylePreference }),
      ...(languagePreference && { languagePreference }),
      ...(occasion?.trim() && { occasion: occasion.trim() }),
    })
  }

  const template = templates.find(({ id }) => id === form.templateId)
  return (
    <div className={styles.scroll}>
      <div className={styles.form}>
        <Field label="经文或主题">
          {(id) => (
            <Input.TextArea
              id={id}
              autoFocus
              rows={4}
              placeholder={'输入本周讲道的经文、主题或描述...\n例如：约翰福音3:16，讲的是神的爱与救赎'}
              value={form.inputText}
              onChange={(event) => change({ inputText: event.target.value })}
            />
          )}
        </Field>
        <Field label="崇拜模板">
          {(id) => (
            <>
              <Select
                {...templateList}
                id={id}
                value={template && form.templateId}
                onChange={(templateId) => change({ templateId })}
                options={templates.map(({ id: value, name }) => ({ value, label: name }))}
              />
              {template && (
                <ol className={styles.slots}>
                  {template.slots.map(({ slotId, name, songCount }, index) => (
                    <li key={slotId}>
                      {index + 1}. {name}（{songCount}首）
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
              label: '高级选项',
              children: (
                <div className={styles.options}>
                  <Field label="风格偏好">
                    {(id) => (
                      <Select
                        {...styleList}
                        id={id}
                        allowClear
                        placeholder="不限"
                        value={form.stylePreference}
                        onChange={(stylePreference) => change({ stylePreference })}
                        options={[...STYLES]}
                      />
                    )}
                  </Field>
                  <Field label="语言偏好">
                    {(id) => (
                      <Select
                        {...languageList}
                        id={id}
                        allowClear
                        placeholder="不限"
                        value={form.languagePreference}
                        onChange={(languagePreference) => change({ languagePreference })}
                        options={[...LANGUAGES]}
                      />
                    )}
                  </Field>
                  <Field label="节期">
                    {(id) => (
                      <Input
                        id={id}
                        placeholder="如：圣诞节、受难周、感恩节…"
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
          开始 AI 编排
        </Button>
        {!hasProvider && <p className={styles.missing}>请先在设置中配置 AI 提供商</p>}
      </div>
    </div>
  )
}
