/*
 * Shows a notice that offers to switch the interface to the detected language. An effect decides
 * whether it appears: the two languages must differ, and this pair must not have been dismissed
 * before. Both buttons dismiss the pair, and the primary one then also changes the setting.
 */
import { Button } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { InterfaceLanguage } from '../../../bridge/records/settings'
import { useSettingsStore } from '../../shared/stores/settings'
import styles from './LanguageNotice.module.css'
import { dismissLanguageMismatch, hasDismissedLanguageMismatch } from './language-notice-memory'

/**
 * The translation keys have no hyphens, so "zh-CN" is looked up as "zhCN".
 */
const languageNames = { 'zh-CN': 'zhCN', 'zh-TW': 'zhTW', en: 'en' } as const

interface LanguageNoticeProps {
  effective: InterfaceLanguage
  detected: InterfaceLanguage
}

/** Offers the system's language once, when the interface speaks another one. */
export function LanguageNotice({ effective, detected }: LanguageNoticeProps) {
  const { t } = useTranslation(['program', 'settings'])
  const setLanguage = useSettingsStore((state) => state.setLanguage)
  // The direction counts: "en->zh-CN" that was dismissed does not silence "zh-CN->en".
  const signature = `${effective}->${detected}`
  const [isShown, setShown] = useState(false)

  useEffect(() => {
    setShown(effective !== detected && !hasDismissedLanguageMismatch(signature))
  }, [effective, detected, signature])

  // The hooks all stand above this return, since React needs the same ones in each render.
  if (!isShown) return null

  const language = t(`settings:language.languageName.${languageNames[detected]}`)
  const dismiss = () => {
    dismissLanguageMismatch(signature)
    setShown(false)
  }
  const switchLanguage = () => {
    dismiss()
    setLanguage(detected)
  }

  return (
    <output className={styles.notice}>
      <div className={styles.text}>
        <strong>{t('program:languageNotice.title')}</strong>
        <span>{t('program:languageNotice.description', { language })}</span>
      </div>
      <div className={styles.actions}>
        <Button type="primary" size="small" onClick={switchLanguage}>
          {t('program:languageNotice.switchAction', { language })}
        </Button>
        <Button type="text" size="small" onClick={dismiss}>
          {t('program:languageNotice.keepAction')}
        </Button>
      </div>
    </output>
  )
}
