/*
 * Offers renaming, leaving and deleting a team in a dropdown behind one icon button. Renaming
 * opens a dialog that this component shows itself, while leaving and deleting go through a
 * question first and act only on its confirmation. The actions themselves come from a shared hook
 * and get the whole space, so this component holds no more state than whether the popup and the
 * rename dialog are open.
 */
import { DeleteOutlined, EditOutlined, LogoutOutlined, MoreOutlined } from '@ant-design/icons'
import { Dropdown, type MenuProps } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SpaceInfo } from '../../../bridge/records'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { useQuestion } from '../../ui/use-question'
import { TeamNameDialog } from './TeamNameDialog'
import { useTeamActions } from './use-team-actions'

/** Every member gets it; the platform says no to whom it has to. */
export function TeamMenu({ space }: { readonly space: SpaceInfo }) {
  const { t } = useTranslation('common')
  // Spread into the dropdown, and its open state is read again for aria-expanded on the button, so
  // both tell the same.
  const menu = usePopup()
  const ask = useQuestion()
  // The dialog is mounted only while this is true. Each opening therefore starts from the team's
  // present name and not from what was typed and cancelled before.
  const [isRenaming, setRenaming] = useState(false)
  const { renameTeam, leaveTeam, deleteTeam } = useTeamActions()

  const items: MenuProps['items'] = [
    {
      key: 'rename',
      icon: <EditOutlined aria-hidden />,
      label: t('team.rename'),
      onClick: () => setRenaming(true),
    },
    { type: 'divider' },
    {
      key: 'leave',
      icon: <LogoutOutlined aria-hidden />,
      label: t('team.leave'),
      danger: true,
      // The entry itself changes nothing: it only puts the question, which names the team so that
      // the user sees which one is meant.
      onClick: () =>
        ask({
          title: t('team.leaveTitle'),
          content: t('team.leaveContent', { name: space.name }),
          okText: t('team.leaveOk'),
          okButtonProps: { danger: true },
          cancelText: t('cancel'),
          // The action's result is returned and not dropped, so the question can see how it went.
          // The same holds for deleting.
          onOk: () => leaveTeam(space),
        }),
    },
    {
      key: 'delete',
      icon: <DeleteOutlined aria-hidden />,
      label: t('team.deleteTeam'),
      danger: true,
      onClick: () =>
        ask({
          title: t('team.deleteTitle'),
          content: t('team.deleteContent', { name: space.name }),
          okText: t('delete'),
          okButtonProps: { danger: true },
          cancelText: t('cancel'),
          onOk: () => deleteTeam(space),
        }),
    },
  ]
  return (
    <>
      <Dropdown {...menu} autoFocus trigger={['click']} placement="bottomRight" menu={{ items }}>
        <IconButton
          label={t('team.actions')}
          icon={<MoreOutlined aria-hidden />}
          aria-haspopup="menu"
          aria-expanded={menu.open}
        />
      </Dropdown>
      {isRenaming && (
        <TeamNameDialog
          title={t('team.rename')}
          okText={t('confirm')}
          name={space.name}
          onConfirm={(name) => renameTeam(space, name)}
          onClose={() => setRenaming(false)}
        />
      )}
    </>
  )
}
