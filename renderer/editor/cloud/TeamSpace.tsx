import { FolderOutlined } from '@ant-design/icons'
import { Tabs } from 'antd'
import type { SpaceInfo } from '../../../bridge/records'
import { FileList } from './files/FileList'
import type { OpenInEditor } from './open/use-open-in-editor'
import styles from './SpaceBrowser.module.css'
import { TeamMenu } from './TeamMenu'

interface TeamSpaceProps {
  readonly space: SpaceInfo
  readonly onOpenInEditor: OpenInEditor
}

/** What a team shares. Each tab is a room of its own beside the files. */
export function TeamSpace({ space, onOpenInEditor }: TeamSpaceProps) {
  const { id, teamId } = space
  const tabs = [
    {
      key: 'files',
      icon: <FolderOutlined aria-hidden />,
      label: '文件',
      children: <FileList spaceId={id} teamId={teamId} onOpenInEditor={onOpenInEditor} />,
    },
  ]
  return (
    <>
      <h1 className={styles.name}>{space.name}</h1>
      <Tabs
        className={styles.tabs}
        items={tabs}
        tabBarExtraContent={<TeamMenu space={space} />}
        destroyOnHidden
      />
    </>
  )
}
