/*
 * Draws the row of controls above the file list: upload, search, filter by type and, when uploads
 * have failed, the tools to retry or clear them. It has no state of its own. The values come from
 * the list, and each change goes back through a callback, so the list can filter its rows and the
 * controls show the result on the next render.
 */
import { SearchOutlined, UploadOutlined } from '@ant-design/icons'
import { Button, Input, Segmented } from 'antd'
import { useTranslation } from 'react-i18next'
import type { LocalUploads } from '../uploads/use-local-uploads'
import styles from './FileList.module.css'
import { FilePicker } from './FilePicker'
import type { FileFilter } from './file-rows'

interface FileToolbarProps {
  readonly search: string
  readonly filter: FileFilter
  /**
   * Only its failed uploads, its retry state and its two actions are used here.
   */
  readonly uploads: LocalUploads
  readonly onSearch: (text: string) => void
  readonly onFilter: (filter: FileFilter) => void
  /**
   * Called once for each file and not once for the choice: picking 3 files gives 3 calls.
   */
  readonly onUpload: (file: File) => void
}

/** What stands above the files: sending more of them, and finding one. */
export function FileToolbar({ search, filter, uploads, onSearch, onFilter, onUpload }: FileToolbarProps) {
  // The tools for failed uploads exist only while there is at least one. Both of their labels
  // carry the same count, and both act on all failed uploads, whatever the search or the filter
  // hides.
  const { t } = useTranslation('common')
  return (
    <div className={styles.toolbar}>
      <FilePicker multiple onPick={onUpload}>
        <Button type="primary" icon={<UploadOutlined aria-hidden />}>
          {t('fileList.uploadFile')}
        </Button>
      </FilePicker>
      <Input
        allowClear
        className={styles.search}
        prefix={<SearchOutlined aria-hidden />}
        aria-label={t('fileList.searchFileName')}
        placeholder={t('fileList.searchFileName')}
        value={search}
        onChange={(event) => onSearch(event.target.value)}
      />
      <Segmented<FileFilter>
        size="small"
        value={filter}
        options={[
          { value: 'all', label: t('fileList.typeAll') },
          { value: 'qz', label: t('fileList.typeQz') },
          { value: 'image', label: t('fileList.typeImage') },
          { value: 'video', label: t('fileList.typeVideo') },
        ]}
        onChange={onFilter}
      />
      {uploads.failed.length > 0 && (
        <div className={styles.failedTools}>
          <Button loading={uploads.isRetryingAll} onClick={uploads.retryAll}>
            {t('fileList.retryFailedTasks', { count: uploads.failed.length })}
          </Button>
          <Button danger type="text" onClick={uploads.clearFailed}>
            {t('fileList.clearFailedTasks', { count: uploads.failed.length })}
          </Button>
        </div>
      )}
    </div>
  )
}
