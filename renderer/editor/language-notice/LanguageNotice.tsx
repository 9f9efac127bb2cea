/*
 * Compares the language of the interface with the detected one and shows a notice with two
 * answers, to switch or to stay. Either answer stores the pair of languages through
 * language-notice-memory, and the effect asks that memory again whenever one of the two changes.
 * The choice is kept per pair, so a different pair brings up the notice again.
 */
import { Button } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { InterfaceLanguage } from '../../../bridge/records/settings'
import { getLanguageLabel } from '../../settings/LanguageSection'
import { useSettingsStore } from '../../settings/store/settings'
import styles from './LanguageNotice.module.css'
import { dismissLanguageMismatch, hasDismissedLanguageMismatch } from './language-notice-memory'

interface LanguageNoticeProps {
  effective: InterfaceLanguage
  detected: InterfaceLanguage
}

/** Offers the system's language once, when the interface speaks another one. */
export function LanguageNotice({ effective, detected }: LanguageNoticeProps) {
  const { t } = useTranslation('program')
  const { t: tSettings } = useTranslation('settings')
  const setLanguage = useSettingsStore((state) => state.setLanguage)
  // The order counts: "en->zh-CN" and "zh-CN->en" are two pairs, dismissed separately.
  const signature = `${effective}->${detected}`
  // Hidden at first; the effect decides after the first render.
  const [isShown, setShown] = useState(false)

  useEffect(() => {
    setShown(effective !== detected && !hasDismissedLanguageMismatch(signature))
  }, [effective, detected, signature])

  if (!isShown) return null

  const language = getLanguageLabel(tSettings, detected)
  const dismiss = () => {
    dismissLanguageMismatch(signature)
    setShown(false)
  }
  const switchLanguage = () => {
    // A switch is remembered like a refusal, so whoever later returns to the old language isn't
    // asked about this pair again.
    dismiss()
    setLanguage(detected)
  }

  return (
    <output className={styles.notice}>
      <div className={styles.text}>
        <strong>{t('languageNotice.title')}</strong>
        <span>{t('languageNotice.description', { language })}</span>
      </div>
      <div className={styles.actions}>
        <Button type="primary" size="small" onClick={switchLanguage}>
          {t('languageNotice.switchAction', { language })}
        </Button>
        <Button type="text" size="small" onClick={dismiss}>
          {t('languageNotice.keepAction')}
        </Button>
      </div>
    </output>
  )
}
