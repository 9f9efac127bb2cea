/*
 * Draws the tools at the end of a file's row and passes their clicks on to the row's owner. What
 * is shown depends on the file's type, and what can be used depends on its lock and on whether
 * some file is being opened. The tools are plain buttons that carry their explanation in a data
 * attribute, so none of them mounts a tooltip of its own.
 */
import {
  DeleteOutlined,
  DownloadOutlined,
  EditOutlined,
  FolderOpenOutlined,
  HistoryOutlined,
  LoadingOutlined,
  SwapOutlined,
  TeamOutlined,
} from '@ant-design/icons'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { CloudFile } from '../../../../bridge/platform/files'
import { describeLock, isLockedByOther } from './describe-lock'
import styles from './FileList.module.css'

interface ActionsCellProps {
  readonly file: CloudFile
  /** the file that is being opened just now */
  readonly openingId: string | null
  /**
   * The callbacks take no file: the owner binds them to the row's file before passing them in.
   */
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
  // Only a lock of somebody else counts. A file the user has locked can still be opened and
  // renamed from here.
  const isTaken = isLockedByOther(file)
  // Undefined unless somebody else holds the file, so the tools fall back to their labels. The
  // second check is there for the type, since isTaken alone doesn't tell the compiler that there
  // is a lock.
  const hint = isTaken && file.lock ? describeLock(file.lock, t) : undefined
  // Opening is blocked in every row while one file is opening, but only that file's row shows the
  // spinner. With openingId "a", row "a" spins and row "b" keeps its folder icon, both disabled.
  // Assigning roles needs a file of type "qz" and a callback from the owner.
  return (
    <div className={styles.actions}>
      {file.type === 'qz' && (
        <Tool
          kind="open"
          label={t('fileList.openInEditor')}
          hint={hint && t('fileList.lockedDownload', { lock: hint })}
          icon={openingId === file.id ? <LoadingOutlined aria-hidden /> : <FolderOpenOutlined aria-hidden />}
          disabled={isTaken || openingId !== null}
          onClick={actions.onOpen}
        />
      )}
      {file.type === 'qz' && actions.onAssignRoles && (
        <Tool
          label={t('fileList.assignRoles')}
          icon={<TeamOutlined aria-hidden />}
          onClick={actions.onAssignRoles}
        />
      )}
      <Tool
        label={t('fileList.renameFile')}
        hint={hint}
        icon={<EditOutlined aria-hidden />}
        disabled={isTaken}
        onClick={actions.onRename}
      />
      <Tool
        label={t('fileList.moveOrCopy')}
        icon={<SwapOutlined aria-hidden />}
        onClick={actions.onTransfer}
      />
      <Tool
        label={t('fileList.downloadFile')}
        icon={<DownloadOutlined aria-hidden />}
        onClick={actions.onDownload}
      />
      <Tool
        label={t('fileList.viewVersionHistory')}
        icon={<HistoryOutlined aria-hidden />}
        onClick={actions.onShowVersions}
      />
      <Tool
        kind="delete"
        label={t('fileList.deleteFile')}
        icon={<DeleteOutlined aria-hidden />}
        onClick={actions.onDelete}
      />
    </div>
  )
}

interface ToolProps {
  /**
   * Goes into data-kind for the two tools that can be told apart from the rest; the others leave
   * the attribute out.
   */
  readonly kind?: 'open' | 'delete'
  readonly label: string
  /** says more than the label, for example why the tool can't be used */
  readonly hint?: string
  readonly icon: ReactNode
  /**
   * Sets only aria-disabled, so the button still gets focus and clicks. For this reason the click
   * handler has to be taken away as well.
   */
  readonly disabled?: boolean
  readonly onClick: () => void
}

/** Simple, since a page of files has more than a hundred. */
const Tool = ({ kind, label, hint, icon, disabled = false, onClick }: ToolProps) => (
  <button
    type="button"
    className={styles.tool}
    data-kind={kind}
    data-hint={hint ?? label}
    aria-label={label}
    // A disabled button wouldn't tell why it is.
    aria-disabled={disabled}
    onClick={disabled ? undefined : onClick}
  >
    {icon}
  </button>
)
