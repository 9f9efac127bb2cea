import { Alert, Button } from 'antd'
import { useTranslation } from 'react-i18next'
import styles from './BibleSelector.module.css'
import type { Bible } from './use-bible'

/** Says that a chosen version is on its way, or that it couldn't be fetched, and then offers another try. */
export function VersionNotice({ bible }: { readonly bible: Bible }) {
  const { t } = useTranslation(['editor', 'common'])
  const { selectedVersion, selectedVersionName: version, downloadingVersion, isVersionMissing } = bible
  if (downloadingVersion !== null && downloadingVersion === selectedVersion) {
    return (
      <Alert className={styles.notice} type="info" showIcon title={t('bible.fetchingVersion', { version })} />
    )
  }
  if (!isVersionMissing) return null
  return (
    <Alert
      className={styles.notice}
      type="warning"
      showIcon
      title={t('bible.versionNotFetched', { version })}
      action={
        <Button size="small" onClick={bible.fetchVersionAgain}>
          {t('common:retry')}
        </Button>
      }
    />
  )
}
