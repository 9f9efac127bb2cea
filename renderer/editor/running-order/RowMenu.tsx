/*
 * Lists the actions for one item as a dropdown that is open for as long as it is mounted. It keeps
 * no state and changes nothing itself: choices go to the callbacks of the row, which also decides
 * when the menu is removed.
 */
import { CopyOutlined, DeleteOutlined, EditOutlined, PlusOutlined } from '@ant-design/icons'
import { Dropdown, type MenuProps } from 'antd'
import { useTranslation } from 'react-i18next'
import type { SlideType } from '../../../bridge/records/program'
import { getTypeIcon, insertTypes } from '../../program/item-kinds'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { kindLabel } from './kind-label'
import styles from './ProgramRow.module.css'

interface RowMenuProps {
  readonly isPlaceholder: boolean
  readonly onEdit: () => void
  readonly onDuplicate: () => void
  readonly onInsert: (type: SlideType) => void
  readonly onDelete: () => void
  readonly onClose: () => void
}

/** What can be done to an item. It lies over the button that opened it, so a second click closes it. */
export function RowMenu({ isPlaceholder, onEdit, onDuplicate, onInsert, onDelete, onClose }: RowMenuProps) {
  const { t } = useTranslation(['program', 'common'])
  // The constant true is right because the row mounts this component only while its menu is open.
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.DROPDOWN)

  const items: MenuProps['items'] = [
    {
      key: 'edit',
      icon: <EditOutlined aria-hidden />,
      label: t(isPlaceholder ? 'list.fillContent' : 'common:edit'),
      onClick: onEdit,
    },
    { key: 'duplicate', icon: <CopyOutlined aria-hidden />, label: t('common:copy'), onClick: onDuplicate },
    { type: 'divider' },
    {
      key: 'insert',
      icon: <PlusOutlined aria-hidden />,
      label: t('list.insertAfter'),
      children: insertTypes.map((type) => ({
        key: `insert-${type}`,
        icon: getTypeIcon(type),
        label: kindLabel(t, type),
        // Only the kind is reported. The row then shows a field for the title, and the item is
        // inserted once that is confirmed.
        onClick: () => onInsert(type),
      })),
    },
    { type: 'divider' },
    {
      key: 'delete',
      icon: <DeleteOutlined aria-hidden />,
      label: t('common:delete'),
      danger: true,
      onClick: onDelete,
    },
  ]

  return (
    <Dropdown
      open
      autoFocus
      trigger={['click']}
      placement="bottomRight"
      menu={{ items }}
      onOpenChange={(isOpen) => {
        // The dropdown's open state is fixed, so it can't close by itself. It asks here, and
        // onClose makes the row unmount it.
        if (!isOpen) onClose()
      }}
    >
      <span className={`${styles.anchor} ${styles.menuAnchor}`} />
    </Dropdown>
  )
}
