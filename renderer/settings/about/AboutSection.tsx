/*
 * Stacks the parts of the about page: name and version, updates, file association, links to the
 * website, and the switch for usage statistics. Updates and FileAssociation bring their own state
 * through hooks, the version is asked from the updater once after mounting, and the switch reads
 * and writes the settings store.
 */
import { FileTextOutlined, HomeOutlined, ReadOutlined, SafetyOutlined } from '@ant-design/icons'
import { Button, Switch } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import mark from '../../ui/mark.png'
import { useSettingsStore } from '../store/settings'
import styles from './about.module.css'
import { FileAssociation } from './FileAssociation'
import { openSite } from './site'
import { Updates } from './Updates'

/**
 * The path serves as React key as well as target, so it must be unique; text completes a
 * translation key, as 'changelog' becomes about.changelog.
 */
const links = [
  { path: '/changelog', text: 'changelog', icon: <FileTextOutlined aria-hidden /> },
  { path: '/policies/terms-of-use', text: 'termsOfService', icon: <ReadOutlined aria-hidden /> },
  { path: '/policies/privacy-policy', text: 'privacyPolicy', icon: <SafetyOutlined aria-hidden /> },
  { path: '/', text: 'website', icon: <HomeOutlined aria-hidden /> },
] as const

const RIGHTS_NOTICE = '© Selvane'

/** The program itself: its version, what belongs to it, and what it may tell its makers. */
export function AboutSection() {
  const { t } = useTranslation('settings')
  return (
    <div className={styles.about}>
      <Product />
      <hr />
      <Updates />
      <hr />
      <FileAssociation />
      <hr />
      <nav className={styles.links}>
        {links.map(({ path, text, icon }) => (
          <Button key={path} type="link" icon={icon} onClick={() => openSite(path)}>
            {t(`about.${text}`)}
          </Button>
        ))}
      </nav>
      <hr />
      <UsageStatistics />
      <hr />
      <small className={styles.dim}>{RIGHTS_NOTICE}</small>
    </div>
  )
}

function Product() {
  const { t } = useTranslation('settings')
  // Null is drawn as '...' until the answer is there.
  const version = useAppVersion()
  return (
    <header className={styles.product}>
      <img src={mark} alt="Selvane" />
      <div>
        <h3>
          <span>Sel</span>
          <span>vane</span>
        </h3>
        <p className={styles.version}>
          {t('about.version')} {version ?? '...'}
        </p>
        <p className={styles.dim}>
          {t('about.tagline')}
          <br />
          {t('about.bibleQuote')}
          <br />
          <em>{t('about.bibleRef')}</em>
        </p>
      </div>
    </header>
  )
}

/** Null until it is known. */
function useAppVersion(): string | null {
  const [version, setVersion] = useState<string | null>(null)
  useEffect(() => {
    // Three cases end in the same fallback text: no updater, where the optional call gives
    // undefined; an empty answer, which is why this is || and not ??; and a rejected call, caught
    // below. So setVersion gets a string in each case, and the '...' goes away once the call
    // settles.
    const read = async () => (await globalThis.updater?.getAppVersion()) || '未知版本'
    read()
      .catch(() => '未知版本')
      .then(setVersion)
  }, [])
  return version
}

function UsageStatistics() {
  const { t } = useTranslation('settings')
  // The switch is controlled: it moves only when the store has taken on the new value.
  const isEnabled = useSettingsStore((state) => state.preferences.analyticsEnabled)
  return (
    <section className={styles.statistics}>
      <div>
        <strong>{t('about.analytics')}</strong>
        <p className={styles.dim}>{t('about.analyticsDesc')}</p>
      </div>
      <Switch
        aria-label={t('about.analytics')}
        checked={isEnabled}
        onChange={useSettingsStore.getState().setAnalyticsEnabled}
      />
    </section>
  )
}
