/*
 * Lays out a team's space as a heading and tabs, with the team's menu at the end of the tab bar.
 * The file tab needs only the space's id, while the members and the schedule also need a team id.
 */
import { CalendarOutlined, FolderOutlined, TeamOutlined } from '@ant-design/icons'
import { Tabs } from 'antd'
import { useTranslation } from 'react-i18next'
import type { SpaceInfo } from '../../../bridge/records'
import { FileList } from './files/FileList'
import type { OpenInEditor } from './open/use-open-in-editor'
import styles from './SpaceBrowser.module.css'
import { WorshipSchedule } from './schedule/WorshipSchedule'
import { TeamMenu } from './TeamMenu'
import { TeamManager } from './team/TeamManager'

interface TeamSpaceProps {
  readonly space: SpaceInfo
  readonly onOpenInEditor: OpenInEditor
}

/** What a team shares. Each tab is a room of its own beside the files. */
export function TeamSpace({ space, onOpenInEditor }: TeamSpaceProps) {
  const { t } = useTranslation('common')
  // The team id is optional in a space's record. Without it the list below has one tab instead of
  // three, and the check also narrows the type for the two components that require the id.
  const { id, teamId } = space
  const tabs = [
    {
      key: 'files',
      icon: <FolderOutlined aria-hidden />,
      label: t('spaces.files'),
      children: <FileList spaceId={id} teamId={teamId} onOpenInEditor={onOpenInEditor} />,
    },
    ...(teamId === undefined
      ? []
      : [
          {
            key: 'members',
            icon: <TeamOutlined aria-hidden />,
            label: t('spaces.members'),
            children: <TeamManager teamId={teamId} />,
          },
          {
            key: 'schedule',
            icon: <CalendarOutlined aria-hidden />,
            label: t('spaces.schedule'),
            children: <WorshipSchedule spaceId={id} teamId={teamId} />,
          },
        ]),
  ]
  // Hidden tabs are destroyed, so a tab left and opened again mounts anew. What its component kept
  // in state, such as the search text, the page and the ticked files of the file list, starts from
  // the beginning.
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
