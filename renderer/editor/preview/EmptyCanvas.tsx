import { useTranslation } from 'react-i18next'
import { DesignCanvas } from './DesignCanvas'
import styles from './EmptyCanvas.module.css'
import { EmptyPage } from './EmptyPage'

/** An item that a template left to be filled: its background is there already. */
export function EmptyCanvas() {
  const { t } = useTranslation('editor')
  return (
    <div className={styles.place}>
      <DesignCanvas>{null}</DesignCanvas>
      <EmptyPage isOnPicture text={t('preview.noProjectionContent')} />
    </div>
  )
}
