import { CloudOutlined, SearchOutlined, UploadOutlined } from '@ant-design/icons'
import { Button, Empty, Input, Segmented, Table, type TableColumnsType, Upload } from 'antd'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { CloudFile } from '../../../../bridge/platform/files'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { useSettingsStore } from '../../../settings/store/settings'
import { formatBytes } from '../../../ui/format-bytes'
import { HintArea } from '../../../ui/HintArea'
import { type OpenInEditor, useOpenInEditor } from '../open/use-open-in-editor'
import table from '../table.module.css'
import { FileRoleAssignmentModal } from '../team/FileRoleAssignmentModal'
import { useFileRoles } from '../team/use-file-roles'
import { useWorshipRoles } from '../team/use-worship-roles'
import { FileRoleSummaryTags } from '../team/WorshipRoleTags'
import { UploadActionsCell, UploadNameCell } from '../uploads/LocalUploadCells'
import { isLocalUploadRecord, type LocalUploadRecord } from '../uploads/local-upload'
import { useFileUploads } from '../uploads/use-file-uploads'
import { useLocalUploads } from '../uploads/use-local-uploads'
import { ActionsCell } from './ActionsCell'
import styles from './FileList.module.css'
import { type FileFilter, type FileRow, filterRows, mergeRows } from './file-rows'
import { MoveToSpaceModal } from './MoveToSpaceModal'
import { NameCell } from './NameCell'
import { RenameDialog } from './RenameDialog'
import { formatMoment } from './records'
import { UpdaterCell } from './UpdaterCell'
import { useFileActions } from './use-file-actions'
import { useNarrowWindow } from './use-narrow-window'
import { useRecentEditors } from './use-recent-editors'
import { useSpaceFiles } from './use-space-files'
import { VersionHistory } from './VersionHistory'

const ROWS_PER_PAGE = 20

interface FileListProps {
  readonly spaceId: string
  /** of a team's space */
  readonly teamId?: string
  readonly onOpenInEditor: OpenInEditor
}

/** The files of a space, and above them what this device is still sending there. */
export function FileList({ spaceId, teamId, onOpenInEditor }: FileListProps) {
  const { t } = useTranslation('common')
  const isNarrow = useNarrowWindow()
  const hasLargeLetters = useSettingsStore((state) => state.preferences.appearance.fontSize > 16)
  /** The names need the room more than whoever changed them. */
  const isTight = isNarrow || hasLargeLetters
  const { files, failure, isLoading, loadFiles } = useSpaceFiles(spaceId)
  const { openInEditor, openingId } = useOpenInEditor(spaceId, onOpenInEditor)
  const { download, askToDelete, askToDeleteAll } = useFileActions(spaceId, loadFiles)
  const { editors, loadRecentEditors } = useRecentEditors(spaceId)
  const fileUploads = useFileUploads(spaceId, loadFiles)
  const uploads = useLocalUploads(fileUploads)
  const { allRoles } = useWorshipRoles(teamId)
  const { fileRoles, loadFileRoles } = useFileRoles(spaceId, teamId)

  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<FileFilter>('all')
  const [selectedIds, setSelectedIds] = useState<readonly string[]>([])
  const [versionsOf, setVersionsOf] = useState<CloudFile | null>(null)
  const [assigning, setAssigning] = useState<CloudFile | null>(null)
  const [renaming, setRenaming] = useState<CloudFile | null>(null)
  const [transferring, setTransferring] = useState<readonly CloudFile[]>([])
  const [page, setPage] = useState(1)
  const rows = useMemo(
    () => filterRows(mergeRows(files, fileUploads.rows), search, filter),
    [files, fileUploads.rows, search, filter],
  )

  // A search or a deletion may leave fewer pages than there were. The kit gets only what it shows: it looks at every row.
  const shownPage = Math.max(1, Math.min(page, Math.ceil(rows.length / ROWS_PER_PAGE)))
  const shownRows = rows.slice((shownPage - 1) * ROWS_PER_PAGE, shownPage * ROWS_PER_PAGE)

  /** The kit only helps to choose; what is sent, and how, is ours. */
  const picker = {
    showUploadList: false,
    beforeUpload: (file: File) => {
      fileUploads.upload(file)
      return false
    },
  }

  const columns: TableColumnsType<FileRow> = [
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
      render: (_, row) =>
        formatBytes(isLocalUploadRecord(row) ? row.targetBytes : row.portable_size_bytes || row.size_bytes),
    },
    {
      title: t('fileList.colUpdater'),
      width: isTight ? 140 : 220,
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
      render: (_, { updated_at }) => <time className={styles.dim}>{formatMoment(updated_at)}</time>,
    },
    {
      title: t('action'),
      width: isTight ? 236 : 280,
      align: 'end',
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
            onAssignRoles={teamId === undefined ? undefined : () => setAssigning(row)}
            onRename={() => setRenaming(row)}
            onTransfer={() => setTransferring([row])}
            onDownload={() => download(row)}
            onShowVersions={() => setVersionsOf(row)}
            onDelete={() => askToDelete(row)}
          />
        ),
    },
  ]

  // What can be done with the ticked files stands where the columns have their names: nothing moves under the pointer.
  if (selectedIds.length > 0) {
    for (const column of columns) column.colSpan = 0
    columns[0].colSpan = columns.length
    columns[0].title = (
      <div className={styles.selection}>
        <span>{t('fileList.selectedCount', { count: selectedIds.length })}</span>
        <Button
          size="small"
          onClick={() => setTransferring(files.filter(({ id }) => selectedIds.includes(id)))}
        >
          {t('fileList.moveOrCopyTo')}
        </Button>
        <Button danger size="small" onClick={() => askToDeleteAll(selectedIds, setSelectedIds)}>
          {t('fileList.batchDelete')}
        </Button>
        <Button type="text" size="small" onClick={() => setSelectedIds([])}>
          {t('fileList.deselectAll')}
        </Button>
      </div>
    )
  }

  return (
    <HintArea className={styles.list}>
      <div className={styles.toolbar}>
        <Upload {...picker} multiple>
          <Button type="primary" icon={<UploadOutlined aria-hidden />}>
            {t('fileList.uploadFile')}
          </Button>
        </Upload>
        <Input
          allowClear
          className={styles.search}
          prefix={<SearchOutlined aria-hidden />}
          aria-label={t('fileList.searchFileName')}
          placeholder={t('fileList.searchFileName')}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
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
          onChange={setFilter}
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
      <Table<FileRow>
        size="small"
        tableLayout="fixed"
        className={`${table.plain} ${styles.table}`}
        rowKey="id"
        rowClassName={rowClass}
        loading={isLoading && !failure}
        dataSource={shownRows}
        columns={columns}
        pagination={{
          current: shownPage,
          total: rows.length,
          pageSize: ROWS_PER_PAGE,
          showSizeChanger: false,
          hideOnSinglePage: true,
          onChange: setPage,
        }}
        rowSelection={{
          columnWidth: 44,
          preserveSelectedRowKeys: true,
          selectedRowKeys: selectedIds as string[],
          onChange: (keys) => setSelectedIds(keys as string[]),
          getCheckboxProps: (row) => ({ disabled: isLocalUploadRecord(row), 'aria-label': row.name }),
        }}
        locale={{
          emptyText: failure ? (
            <div className={styles.empty}>
              <NotLoaded failure={failure} isLoading={isLoading} onRetry={loadFiles} />
            </div>
          ) : isLoading ? (
            <div className={styles.empty} />
          ) : (
            <div className={`${styles.empty} qz-lamplight`}>
              <Empty
                image={<CloudOutlined aria-hidden className={styles.picture} />}
                description={
                  <>
                    {t('fileList.noFiles')}
                    <div className={styles.dim}>{t('fileList.noFilesHint')}</div>
                  </>
                }
              >
                <Upload {...picker}>
                  <Button type="primary" size="small" icon={<UploadOutlined aria-hidden />}>
                    {t('fileList.uploadFirstFile')}
                  </Button>
                </Upload>
              </Empty>
            </div>
          ),
        }}
      />
      {assigning && teamId !== undefined && (
        <FileRoleAssignmentModal
          open
          spaceId={spaceId}
          teamId={teamId}
          fileId={assigning.id}
          fileName={assigning.name}
          onClose={() => setAssigning(null)}
          onSaved={loadFileRoles}
        />
      )}
      {versionsOf && (
        <VersionHistory
          key={versionsOf.id}
          spaceId={spaceId}
          file={versionsOf}
          onClose={() => setVersionsOf(null)}
          onRefresh={loadFiles}
        />
      )}
      {renaming && (
        <RenameDialog
          spaceId={spaceId}
          file={renaming}
          onRenamed={loadFiles}
          onClose={() => setRenaming(null)}
        />
      )}
      {transferring.length > 0 && (
        <MoveToSpaceModal
          spaceId={spaceId}
          files={transferring}
          onClose={() => setTransferring([])}
          onSuccess={() => {
            setSelectedIds([])
            loadFiles()
          }}
        />
      )}
    </HintArea>
  )
}

const rowClass = (row: CloudFile | LocalUploadRecord) =>
  isLocalUploadRecord(row) ? (row.uploadState === 'failed' ? styles.failedUpload : styles.upload) : ''
