/*
 * Shows the name of the open document in the title bar, taken from the program store and the cloud
 * file store.
 */
import { useTranslation } from 'react-i18next'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { useProgramStore } from '../../program/store'
import { fileNameOf } from '../../system/file-name'
import styles from './TitleBar.module.css'

/** What is being edited, with a dot before it while there is something to save. */
export function DocumentName() {
  const { t } = useTranslation('common')
  const filePath = useProgramStore((state) => state.currentFilePath)
  const isDirty = useProgramStore((state) => state.isDirty)
  const cloudName = useCloudFileStore((state) => state.currentCloudFile?.fileName)
  // The local path wins over the cloud name, and a document with neither is called untitled. The
  // full path appears only as the title.
  const name = (filePath && fileNameOf(filePath)) || cloudName || t('titleBar.untitled')

  return (
    <span className={styles.document} title={filePath ?? undefined}>
      {isDirty && <span className={styles.dirty}>●</span>}
      <span className={styles.documentName}>{name}</span>
    </span>
  )
}
