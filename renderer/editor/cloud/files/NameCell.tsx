/*
 * Draws the first cell of a file's row: an icon for its type, the name and the version, then a tag
 * while somebody is editing it. A second line with the version's summary and the people follows
 * only if there is something to put in it. The title part is exported by itself and needs just
 * three fields of a file, so it can also be used where there is no full record.
 */
import { FileOutlined, PictureOutlined, PlaySquareOutlined, ProfileOutlined } from '@ant-design/icons'
import { Tag } from 'antd'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { CloudFile } from '../../../../bridge/platform/files'
import type { UploadFileType } from '../../../../bridge/records'
import { describeLock, isLockedByOther } from './describe-lock'
import styles from './FileList.module.css'
import { getFileSummary } from './records'

/**
 * Made once for the module and shared by all rows. The type demands an entry for each file type,
 * so a new one can't be forgotten here.
 */
const fileTypeIcons: Readonly<Record<UploadFileType, ReactNode>> = {
  qz: <ProfileOutlined aria-hidden style={{ color: '#1890ff' }} />,
  image: <PictureOutlined aria-hidden style={{ color: '#52c41a' }} />,
  video: <PlaySquareOutlined aria-hidden style={{ color: '#fa8c16' }} />,
  other: <FileOutlined aria-hidden />,
}

interface FileTitleProps {
  readonly file: Pick<CloudFile, 'name' | 'type' | 'current_version'>
  /** tags beside the name */
  readonly children?: ReactNode
}

/**
 * A type that isn't in the table at run time gets the icon of "other". The name may be cut off by
 * the layout, so the whole of it is in the title attribute. A current_version of 3 reads "v3".
 */
export function FileTitle({ file: { name, type, current_version }, children }: FileTitleProps) {
  return (
    <div className={styles.title}>
      {fileTypeIcons[type] ?? fileTypeIcons.other}
      <span className={styles.name} title={name}>
        {name}
      </span>
      <span className={styles.version}>v{current_version}</span>
      {children}
    </div>
  )
}

interface NameCellProps {
  readonly file: CloudFile
  /** tags of the people who served with it */
  readonly people?: ReactNode
}

/** The file, who is editing it, what its newest version is about, and who served with it. */
export function NameCell({ file, people }: NameCellProps) {
  const { t } = useTranslation('common')
  const { lock } = file
  // Has a short form for the line and a full one for the hint. Without it and without people the
  // second line is left out, so the row stays low.
  const summary = getFileSummary(file)
  // The lock's tag is gold with the other person's name, or blue when the user is the one editing.
  // In both cases the hint describes the lock.
  return (
    <>
      <FileTitle file={file}>
        {lock && (
          <Tag color={isLockedByOther(file) ? 'gold' : 'blue'} data-hint={describeLock(lock, t)}>
            {isLockedByOther(file)
              ? t('fileList.editingBy', { name: lock.lockedBy.displayName })
              : t('fileList.meEditing')}
          </Tag>
        )}
      </FileTitle>
      {(summary || people) && (
        <div className={styles.more}>
          {summary && (
            <span className={styles.summary} data-hint={summary.full}>
              {summary.inline}
            </span>
          )}
          {people}
        </div>
      )}
    </>
  )
}
