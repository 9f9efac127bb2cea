import { App, Button, Spin } from 'antd'
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { LIBRE_OFFICE_URL, mediaAPI } from '../../system/media'
import { systemAPI } from '../../system/system'
import { Notice } from '../../ui/Notice'
import styles from './DocumentEditor.module.css'

type OfficeSuite = 'unknown' | 'missing' | 'found'

const lookForSuite = async (): Promise<OfficeSuite> =>
  (await mediaAPI.checkLibreOffice().catch(() => false)) ? 'found' : 'missing'

/** Slide decks become pictures through the office suite, which the church installs itself. */
export function useOfficeSuite() {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const [suite, setSuite] = useState<OfficeSuite>('unknown')

  useEffect(() => {
    lookForSuite().then(setSuite)
  }, [])

  useEffect(() => {
    if (suite !== 'found') return
    // Starting the suite takes seconds: it may do that while the operator still looks for the file.
    mediaAPI.warmupPPT().catch(() => {})
  }, [suite])

  const lookAgain = useCallback(async () => {
    setSuite('unknown')
    const answer = await lookForSuite()
    setSuite(answer)
    if (answer === 'found') message.success(t('ppt.libreOfficeDetected'))
  }, [message, t])

  return { suite, lookAgain }
}

/** Stands in for the whole form until there is an office suite. */
export function OfficeSuiteNeeded({ suite, onLookAgain }: { suite: OfficeSuite; onLookAgain(): void }) {
  const { t } = useTranslation('editor')
  if (suite === 'unknown') {
    return (
      <output className={styles.checking}>
        <Spin size="small" />
        {t('ppt.checkingLibreOffice')}
      </output>
    )
  }
  return (
    <Notice tone="warning" title={t('ppt.libreOfficeRequired')}>
      <p>{t('ppt.libreOfficeRequiredLine1')}</p>
      <p>{t('ppt.libreOfficeRequiredLine2')}</p>
      <div className={styles.suiteButtons}>
        <Button type="primary" onClick={() => systemAPI.openExternal(LIBRE_OFFICE_URL)}>
          {t('ppt.downloadLibreOffice')}
        </Button>
        <Button onClick={onLookAgain}>{t('ppt.recheckLibreOffice')}</Button>
      </div>
    </Notice>
  )
}
