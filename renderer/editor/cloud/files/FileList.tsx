/*
 * Shows a space's files in a table, together with the uploads from this device, and holds the
 * state of search, filter, page, ticks and the open dialog. Files and uploads are merged into
 * rows, filtered, and cut to one page before the table gets them. The toolbar, the columns and the
 * dialogs only report back: they set state here or call loadFiles, which is the common way to
 * bring the table up to date after a change. While files are ticked, the table's head turns into a
 * bar of actions for them.
 */
import { CloudOutlined, UploadOutlined } from '@ant-design/icons'
import { Button, Empty, Table } from 'antd'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { HintArea } from '../../../ui/HintArea'
import type { OpenInEditor } from '../open/use-open-in-editor'
import table from '../table.module.css'
import { useFileRoles } from '../team/use-file-roles'
import { isLocalUploadRecord } from '../uploads/local-upload'
import { useFileUploads } from '../uploads/use-file-uploads'
import { useLocalUploads } from '../uploads/use-local-uploads'
import { FileDialogs, type FileTask } from './FileDialogs'
import styles from './FileList.module.css'
import { FilePicker } from './FilePicker'
import { FileToolbar } from './FileToolbar'
import { type FileFilter, type FileRow, filterRows, mergeRows } from './file-rows'
import { useFileActions } from './use-file-actions'
import { useFileColumns } from './use-file-columns'
import { useSpaceFiles } from './use-space-files'

/**
 * Used both for cutting the rows and for the pager, which have to agree on it.
 */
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
  const { files, failure, isLoading, loadFiles } = useSpaceFiles(spaceId)
  // This hook and the one for uploads get loadFiles, so they can have the list read again after
  // their work.
  const { download, askToDelete, askToDeleteAll } = useFileActions(spaceId, loadFiles)
  const fileUploads = useFileUploads(spaceId, loadFiles)
  const uploads = useLocalUploads(fileUploads)
  const { fileRoles, loadFileRoles } = useFileRoles(spaceId, teamId)

  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<FileFilter>('all')
  // Ids and not records, so a tick outlives a reload, a search and a change of page. For a
  // transfer they are matched against the files loaded at that moment, and an id that is no longer
  // among them drops out.
  const [selectedIds, setSelectedIds] = useState<readonly string[]>([])
  // The dialog that is open and the files it is about, or null.
  const [task, setTask] = useState<FileTask | null>(null)
  const [page, setPage] = useState(1)
  // Search and filter work on all rows, before the paging. Kept until one of the four inputs
  // changes, so ticking a file or turning a page doesn't merge and filter again.
  const rows = useMemo(
    () => filterRows(mergeRows(files, fileUploads.rows), search, filter),
    [files, fileUploads.rows, search, filter],
  )

  // A search or a deletion may leave fewer pages than there were. The kit gets only what it shows: it looks at every row.
  const shownPage = Math.max(1, Math.min(page, Math.ceil(rows.length / ROWS_PER_PAGE)))
  // With 45 rows and page 3, the slice from 40 to 60 gives the last 5. If a search then leaves 12
  // rows, there is 1 page and page 3 is shown as 1. With no rows the count of pages is 0, and the
  // lower bound still gives page 1.
  const shownRows = rows.slice((shownPage - 1) * ROWS_PER_PAGE, shownPage * ROWS_PER_PAGE)

  const columns = useFileColumns({
    spaceId,
    teamId,
    uploads,
    fileRoles,
    onOpenInEditor,
    onTask: setTask,
    onDownload: download,
    onDelete: askToDelete,
  })
  // What can be done with the ticked files stands where the columns have their names: nothing moves under the pointer.
  if (selectedIds.length > 0) {
    // A span of 0 leaves a column's head out, and the first then spans them all: of 5 columns, 4
    // heads vanish and one is 5 wide. The order matters, since the loop sets the first to 0 as
    // well. The objects are changed in place, so they have to be new on each render, or the spans
    // would stay after the last tick is gone.
    for (const column of columns) column.colSpan = 0
    columns[0].colSpan = columns.length
    columns[0].title = (
      <div className={styles.selection}>
        <span>{t('fileList.selectedCount', { count: selectedIds.length })}</span>
        <Button
          size="small"
          onClick={() =>
            setTask({ kind: 'transfer', files: files.filter(({ id }) => selectedIds.includes(id)) })
          }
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

  // A table without rows says one of three things, in this order: the failure with a way to try
  // again, nothing while the files are loading, or the invitation to upload. After a failure the
  // table's own spinner stays off, because the failure notice is told about the loading itself.
  return (
    <HintArea className={styles.list}>
      <FileToolbar
        search={search}
        filter={filter}
        uploads={uploads}
        onSearch={setSearch}
        onFilter={setFilter}
        onUpload={fileUploads.upload}
      />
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
          // The table knows only the rows of the page shown, so ticks of other pages stay in these
          // keys only thanks to preserveSelectedRowKeys. The cast holds because the row key is the
          // id, a string.
          onChange: (keys) => setSelectedIds(keys as string[]),
          // An upload of this device isn't a file of the space yet, so there is nothing to move or
          // delete by its id. The name gives each checkbox a label for screen readers.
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
            <NoFiles onUpload={fileUploads.upload} />
          ),
        }}
      />
      <FileDialogs
        task={task}
        spaceId={spaceId}
        teamId={teamId}
        onOpenInEditor={onOpenInEditor}
        onClose={() => setTask(null)}
        onChanged={loadFiles}
        onRolesChanged={loadFileRoles}
        onTransferred={() => {
          // After a move the ticked ids may no longer be in this space, so the ticks go before the
          // list is read again.
          setSelectedIds([])
          loadFiles()
        }}
      />
    </HintArea>
  )
}

/**
 * Picks one file at a time, as it doesn't ask the picker for several, and sends it the same way as
 * the toolbar does.
 */
function NoFiles({ onUpload }: { readonly onUpload: (file: File) => void }) {
  const { t } = useTranslation('common')
  return (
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
        <FilePicker onPick={onUpload}>
          <Button type="primary" size="small" icon={<UploadOutlined aria-hidden />}>
            {t('fileList.uploadFirstFile')}
          </Button>
        </FilePicker>
      </Empty>
    </div>
  )
}

/**
 * Gives uploads their own look, with another for failed ones. Files that are already in the space
 * get no class.
 */
const rowClass = (row: FileRow) =>
  isLocalUploadRecord(row) ? (row.uploadState === 'failed' ? styles.failedUpload : styles.upload) : ''
