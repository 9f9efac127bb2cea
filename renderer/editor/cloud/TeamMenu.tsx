import { DeleteOutlined, EditOutlined, LogoutOutlined, MoreOutlined } from '@ant-design/icons'
import { Dropdown, type MenuProps } from 'antd'
import { useState } from 'react'
import type { SpaceInfo } from '../../../bridge/records'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { useQuestion } from '../../ui/use-question'
import { TeamNameDialog } from './TeamNameDialog'
import { useTeamActions } from './use-team-actions'

/** Every member gets it; the platform says no to whom it has to. */
export function TeamMenu({ space }: { readonly space: SpaceInfo }) {
  const menu = usePopup()
  const ask = useQuestion()
  const [isRenaming, setRenaming] = useState(false)
  const { renameTeam, leaveTeam, deleteTeam } = useTeamActions()

  const items: MenuProps['items'] = [
    {
      key: 'rename',
      icon: <EditOutlined aria-hidden />,
      label: '重命名团队',
      onClick: () => setRenaming(true),
    },
    { type: 'divider' },
    {
      key: 'leave',
      icon: <LogoutOutlined aria-hidden />,
      label: '退出团队',
      danger: true,
      onClick: () =>
        ask({
          title: '确认退出团队',
          content: `确定要退出「${space.name}」吗？`,
          okText: '退出',
          okButtonProps: { danger: true },
          cancelText: '取消',
          onOk: () => leaveTeam(space),
        }),
    },
    {
      key: 'delete',
      icon: <DeleteOutlined aria-hidden />,
      label: '删除团队',
      danger: true,
      onClick: () =>
        ask({
          title: '确认删除团队',
          content: `确定要删除「${space.name}」及其所有数据吗？此操作不可恢复。`,
          okText: '删除',
          okButtonProps: { danger: true },
          cancelText: '取消',
          onOk: () => deleteTeam(space),
        }),
    },
  ]
  return (
    <>
      <Dropdown {...menu} autoFocus trigger={['click']} placement="bottomRight" menu={{ items }}>
        <IconButton
          label="团队操作"
          icon={<MoreOutlined aria-hidden />}
          aria-haspopup="menu"
          aria-expanded={menu.open}
        />
      </Dropdown>
      {isRenaming && (
        <TeamNameDialog
          title="重命名团队"
          okText="确定"
          name={space.name}
          onConfirm={(name) => renameTeam(space, name)}
          onClose={() => setRenaming(false)}
        />
      )}
    </>
  )
}
