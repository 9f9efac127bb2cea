/*
 * Shows whether programme files open in this program and offers to ask again, to repair it, or to
 * open the system's settings. The state and the three actions come from useFileAssociation; what
 * is drawn here follows from that state and from the platform.
 */
import { Button, Tag } from 'antd'
import { useTranslation } from 'react-i18next'
import { systemAPI } from '../../system/system'
import styles from './about.module.css'
import { type AssociationState, useFileAssociation } from './use-file-association'

/** Whether a double click on a programme file opens it here. Only Windows lets a program arrange that itself. */
export function FileAssociation() {
  const { t } = useTranslation('settings')
  const { checking, fixing, status, check, fix, openSettings } = useFileAssociation()
  // Elsewhere repair and system settings are disabled and a note is added, while asking again
  // stays possible.
  const isWindows = systemAPI.platform === 'win32'
  const tag = getAssociationTag({ checking, status })

  return (
    <section aria-label={t('about.fileAssociation')}>
      <div className={styles.heading}>
        <strong>{t('about.fileAssociation')}</strong>
        <Tag color={tag.color}>{t(`about.${tag.text}`)}</Tag>
      </div>
      <p className={styles.dim}>{status?.message || t('about.fileAssociationDesc')}</p>
      {!isWindows && <p className={styles.dim}>{t('about.fileAssociationUnsupported')}</p>}
      <div className={styles.buttons}>
        <Button loading={checking} onClick={check}>
          {t('about.redetect')}
        </Button>
        <Button type="primary" loading={fixing} disabled={!isWindows} onClick={fix}>
          {t('about.associate')}
        </Button>
        <Button disabled={!isWindows} onClick={openSettings}>
          {t('about.openSystemSettings')}
        </Button>
      </div>
    </section>
  )
}

/**
 * The order of the tests matters. During a second check the old status is still there, so checking
 * comes first and the tag reads 'detecting' instead of the old result. A status with supported
 * false also carries associated false when a check has failed, so it must be caught before the
 * last line would call it 'notAssociated'.
 */
function getAssociationTag({ checking, status }: Pick<AssociationState, 'checking' | 'status'>) {
  if (checking) return { text: 'detecting', color: 'processing' } as const
  if (!status) return { text: 'notDetected' } as const
  if (!status.supported) return { text: 'unsupported' } as const
  if (status.associated) return { text: 'associated', color: 'success' } as const
  return { text: 'notAssociated', color: 'warning' } as const
}
