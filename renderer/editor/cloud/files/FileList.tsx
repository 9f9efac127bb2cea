import { Empty, Table } from 'antd'
import { useTranslation } from 'react-i18next'
import type { CloudFileSession, ProgramDocument } from '../../../../bridge/records'
import { useNetworkStore } from '../../../system/network-store'
import { formatBytes } from '../../../ui/format-bytes'
import { type CloudFile, formatMoment, pickSingleProfile } from './records'
import { useSpaceFiles } from './use-space-files'

/** Takes a programme from a space into the editor. */
export type OpenInEditor = (program: ProgramDocument, cloudFile: CloudFileSession) => void

interface FileListProps {
  readonly spaceId: string
  /** of a team's space */
  readonly teamId?: string
  readonly onOpenInEditor: OpenInEditor
}

export function FileList({ spaceId }: FileListProps) {
  const { t } = useTranslation('common')
  const online = useNetworkStore((state) => state.online)
  const { files, isLoading } = useSpaceFiles(spaceId)
  if (!online) return <Empty description={t('fileList.offlineMessage')} />
  return (
    <Table<CloudFile>
      size="small"
      rowKey="id"
      loading={isLoading}
      dataSource={files as CloudFile[]}
      pagination={{ pageSize: 20, showSizeChanger: false, hideOnSinglePage: true }}
      columns={[
        { title: t('fileList.colFileName'), dataIndex: 'name' },
        {
          title: t('fileList.colSize'),
          width: 100,
          render: (_, { portable_size_bytes, size_bytes }) => formatBytes(portable_size_bytes || size_bytes),
        },
        {
          title: t('fileList.colUpdater'),
          width: 220,
          render: (_, { profiles }) => pickSingleProfile(profiles)?.display_name || t('unknownUser'),
        },
        {
          title: t('fileList.colUpdatedAt'),
          width: 160,
          render: (_, { updated_at }) => formatMoment(updated_at),
        },
      ]}
    />
  )
}
