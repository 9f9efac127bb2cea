import { useTranslation } from 'react-i18next'
import { backToHosts } from '../connection'
import { isDirectAccess, usePhone } from '../phone-store'
import styles from './LostLine.module.css'

/** Says that nothing new comes, beside the last words and not in their place. */
export function LostLine() {
  const { t } = useTranslation('sync')
  const mode = usePhone((state) => state.mode)
  const isReplaced = usePhone((state) => state.isReplaced)
  return (
    <div className={styles.lost} data-mode={mode} role="status">
      {t(isReplaced ? 'scanAgain' : 'disconnected')}
      {!isDirectAccess() && (
        <button type="button" className={styles.otherHost} onClick={backToHosts}>
          {t('selectOtherHost')}
        </button>
      )}
    </div>
  )
}
