import {
  DeleteOutlined,
  DownloadOutlined,
  EditOutlined,
  FolderOpenOutlined,
  HistoryOutlined,
  SwapOutlined,
  TeamOutlined,
} from '@ant-design/icons'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../../ui/IconButton'
import { describeLock, isLockedByOther } from './describe-lock'
import styles from './FileList.module.css'
import type { CloudFile } from './records'

interface ActionsCellProps {
  readonly file: CloudFile
  /** the file that is being opened just now */
  readonly openingId: string | null
  readonly onOpen: () => void
  /** of a team's programmes */
  readonly onAssignRoles?: () => void
  readonly onRename: () => void
  readonly onTransfer: () => void
  readonly onDownload: () => void
  readonly onShowVersions: () => void
  readonly onDelete: () => void
}

/** Each tool has its own place in every row. */
export function ActionsCell({ file, openingId, ...actions }: ActionsCellProps) {
  const { t } = useTranslation('common')
  const isTaken = isLockedByOther(file)
  const hint = isTaken && file.lock ? describeLock(file.lock, t) : undefined
  return (
    <div className={styles.actions}>
      {file.type === 'qz' && (
        <IconButton
          label={hint ?? t('fileList.openInEditor')}
          aria-label={t('fileList.openInEditor')}
          className={styles.open}
          icon={<FolderOpenOutlined aria-hidden />}
          loading={openingId === file.id}
          disabled={isTaken || (openingId !== null && openingId !== file.id)}
          onClick={actions.onOpen}
        />
      )}
      {file.type === 'qz' && actions.onAssignRoles && (
        <IconButton
          label={t('fileList.assignRoles')}
          icon={<TeamOutlined aria-hidden />}
          onClick={actions.onAssignRoles}
        />
      )}
      <IconButton
        label={hint ?? t('fileList.renameFile')}
        aria-label={t('fileList.renameFile')}
        icon={<EditOutlined aria-hidden />}
        disabled={isTaken}
        onClick={actions.onRename}
      />
      <IconButton
        label={t('fileList.moveOrCopy')}
        icon={<SwapOutlined aria-hidden />}
        onClick={actions.onTransfer}
      />
      <IconButton
        label={t('fileList.downloadFile')}
        icon={<DownloadOutlined aria-hidden />}
        onClick={actions.onDownload}
      />
      <IconButton
        label={t('fileList.viewVersionHistory')}
        icon={<HistoryOutlined aria-hidden />}
        onClick={actions.onShowVersions}
      />
      <IconButton
        danger
        label={t('fileList.deleteFile')}
        icon={<DeleteOutlined aria-hidden />}
        onClick={actions.onDelete}
      />
    </div>
  )
}
