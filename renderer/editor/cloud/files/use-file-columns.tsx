/*
 * Builds the columns of the cloud file list, in which a row is either a file on the platform or an
 * upload from this device. Most cells tell the two apart with isLocalUploadRecord and draw a
 * different variant for each. Opening a file is handled here, dialogs are requested through
 * onTask, and downloading and deleting are left to the caller. Window width and letter size decide
 * how much room the columns beside the names get.
 */
import type { TableColumnsType } from 'antd'
import { useTranslation } from 'react-i18next'
import type { CloudFile } from '../../../../bridge/platform/files'
import { useSettingsStore } from '../../../settings/store/settings'
import { formatBytes } from '../../../ui/format-bytes'
import { type OpenInEditor, useOpenInEditor } from '../open/use-open-in-editor'
import type { FileRoles } from '../team/use-file-roles'
import { useWorshipRoles } from '../team/use-worship-roles'
import { FileRoleSummaryTags } from '../team/WorshipRoleTags'
import { UploadActionsCell, UploadNameCell } from '../uploads/LocalUploadCells'
import { isLocalUploadRecord } from '../uploads/local-upload'
import type { LocalUploads } from '../uploads/use-local-uploads'
import { ActionsCell } from './ActionsCell'
import type { FileTask } from './FileDialogs'
import styles from './FileList.module.css'
import type { FileRow } from './file-rows'
import { NameCell } from './NameCell'
import { formatMoment } from './records'
import { UpdaterCell } from './UpdaterCell'
import { useNarrowWindow } from './use-narrow-window'
import { useRecentEditors } from './use-recent-editors'

interface Listed {
  readonly spaceId: string
  /** of a team's space */
  readonly teamId?: string
  readonly uploads: LocalUploads
  /**
   * Looked up by file id; a file without an entry shows no role tags.
   */
  readonly fileRoles: FileRoles
  readonly onOpenInEditor: OpenInEditor
  /**
   * One way in for all the dialogs: the kind says which, and the file or files go along.
   */
  readonly onTask: (task: FileTask) => void
  readonly onDownload: (file: CloudFile) => void
  readonly onDelete: (file: CloudFile) => void
}

/** What a row tells of a file, or of one that this device is still sending, and what can be done with it. */
export function useFileColumns(listed: Listed): TableColumnsType<FileRow> {
  const { spaceId, teamId, uploads, fileRoles, onOpenInEditor, onTask, onDownload, onDelete } = listed
  const { t } = useTranslation('common')
  const isNarrow = useNarrowWindow()
  // 16 itself still counts as normal; 17 makes the columns tight even in a wide window.
  const hasLargeLetters = useSettingsStore((state) => state.preferences.appearance.fontSize > 16)
  /** The names need the room more than whoever changed them. */
  const isTight = isNarrow || hasLargeLetters
  const { openInEditor, openingId } = useOpenInEditor(spaceId, onOpenInEditor)
  // Holds the editors by file id, with nothing under an id until they are loaded. The cells call
  // the loader at each pointing, and it skips files it has already asked for.
  const { editors, loadRecentEditors } = useRecentEditors(spaceId)
  const { allRoles } = useWorshipRoles(teamId)

  // Made anew at each render, so the cells see the current editors, roles and opening file.
  return [
    {
      title: t('fileList.colFileName'),
      render: (_, row) =>
        isLocalUploadRecord(row) ? (
          <UploadNameCell upload={row} onCopyDetails={() => uploads.copyDetails(row)} />
        ) : (
          <NameCell
            file={row}
            people={
              fileRoles[row.id] && <FileRoleSummaryTags summary={fileRoles[row.id]} allRoles={allRoles} />
            }
          />
        ),
    },
    {
      title: t('fileList.colSize'),
      width: 'max(100px, 7.6rem)',
      // A portable size that is missing or 0 falls back to the plain size: 0 and 2048 show 2048
      // bytes. An upload has its own field for this.
      render: (_, row) =>
        formatBytes(isLocalUploadRecord(row) ? row.targetBytes : row.portable_size_bytes || row.size_bytes),
    },
    {
      title: t('fileList.colUpdater'),
      width: isTight ? 140 : 220,
      // An upload has no updater to show yet, so the cell names this device and loads no editors.
      render: (_, row) =>
        isLocalUploadRecord(row) ? (
          <span className={styles.dim}>{t('fileList.currentDeviceLabel')}</span>
        ) : (
          <UpdaterCell file={row} recentEditors={editors[row.id]} onOpen={() => loadRecentEditors(row.id)} />
        ),
    },
    {
      title: t('fileList.colUpdatedAt'),
      // It grows with the letters; in a narrow window the time goes below the date instead.
      width: isNarrow ? 160 : 'max(160px, 15rem)',
      // Needs no distinction, since both kinds of row carry updated_at.
      render: (_, { updated_at }) => <time className={styles.dim}>{formatMoment(updated_at)}</time>,
    },
    {
      title: t('action'),
      width: isTight ? 236 : 280,
      align: 'end',
      // An upload can only be retried or removed here. For a file, assigning roles is passed on
      // only in a team's space, and a transfer takes a list, so the single row is wrapped in one.
      render: (_, row) =>
        isLocalUploadRecord(row) ? (
          <UploadActionsCell
            upload={row}
            onRetry={() => uploads.retry(row)}
            onRemove={() => uploads.remove(row)}
          />
        ) : (
          <ActionsCell
            file={row}
            openingId={openingId}
            onOpen={() => openInEditor(row)}
            onAssignRoles={teamId === undefined ? undefined : () => onTask({ kind: 'roles', file: row })}
            onRename={() => onTask({ kind: 'rename', file: row })}
            onTransfer={() => onTask({ kind: 'transfer', files: [row] })}
            onDownload={() => onDownload(row)}
            onShowVersions={() => onTask({ kind: 'versions', file: row })}
            onDelete={() => onDelete(row)}
          />
        ),
    },
  ]
}
