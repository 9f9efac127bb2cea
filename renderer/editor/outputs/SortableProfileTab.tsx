/*
 * Draws one output's tab for the sortable strip, with its badge and, on the chosen tab only, its
 * menu. The sorting kit is attached in two places: the outer element is what gets measured and
 * moved, the handle is what starts a drag. A click on the tab bubbles up to the outer element,
 * which chooses the output, so the inner tab button needs no handler of its own. The menu stops
 * its clicks before they get that far.
 */
import {
  CopyOutlined,
  DeleteOutlined,
  DesktopOutlined,
  EditOutlined,
  HolderOutlined,
} from '@ant-design/icons'
import { useSortable } from '@dnd-kit/sortable'
import { Dropdown } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProjectionProfile } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { MoreButton } from '../../ui/MoreButton'
import { usePopup } from '../../ui/use-popup'
import { zoomOf } from '../../ui/zoom-of'
import { getFrameBadge } from './frame-badge'
import styles from './ProfileManager.module.css'

/**
 * The selector works out the badge itself, so a change in the program renders this again only if
 * the resulting badge differs.
 */
export function FrameBadge({ outputId }: { readonly outputId: string }) {
  const badge = useProgramStore((state) => getFrameBadge(state, outputId))
  return badge && <span className={styles.badge}>{badge}</span>
}

/**
 * The tab does not use these itself. It collects them as the rest of its props and hands them to
 * the menu.
 */
interface ProfileActions {
  onEdit(): void
  onDuplicate(): void
  onDelete(): void
}

interface SortableProfileTabProps extends ProfileActions {
  readonly profile: ProjectionProfile
  readonly isActive: boolean
  onSelect(): void
}

/** An output's tab. It is moved by its handle; everything else of it chooses the output. */
export function SortableProfileTab({ profile, isActive, onSelect, ...actions }: SortableProfileTabProps) {
  const { t } = useTranslation('common')
  const { id, name, canvasWidth, canvasHeight } = profile
  // The id has to be the one listed in the SortableContext around the tabs. Only the sideways part
  // of the transform is used, so a tab cannot leave the strip upwards or downwards. In a window
  // zoomed to 1.5, a shift of 30 screen pixels becomes translateX(20px), which covers those 30
  // again.
  const { setNodeRef, setActivatorNodeRef, node, attributes, listeners, transform, transition, isDragging } =
    useSortable({ id })
  // The strip may stand in a zoomed window; the sorting kit measures in pixels of the screen.
  const shift = transform ? transform.x / zoomOf(node.current) : 0

  // Also runs when the tab is first mounted, so an output that is chosen from the start is brought
  // into view. With nearest, a tab that is fully visible does not move.
  useEffect(() => {
    if (isActive) node.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive, node])

  return (
    <div
      ref={setNodeRef}
      className={styles.tab}
      data-active={isActive}
      data-dragging={isDragging}
      style={{ transform: transform ? `translateX(${shift}px)` : undefined, transition }}
      onClick={onSelect}
    >
      <button
        {...attributes}
        {...listeners}
        ref={setActivatorNodeRef}
        type="button"
        className={styles.handle}
        aria-label={`${t('moveToSpace.move')}: ${name}`}
      >
        <HolderOutlined aria-hidden />
      </button>
      <button type="button" role="tab" aria-selected={isActive} className={styles.choose} title={name}>
        <DesktopOutlined aria-hidden />
        <span className={styles.name}>{name}</span>
        <span className={styles.size}>{`${canvasWidth}×${canvasHeight}`}</span>
        <FrameBadge outputId={id} />
      </button>
      {isActive && <ProfileMenu {...actions} />}
    </div>
  )
}

/**
 * React passes events up the component tree, even from a popup that is drawn elsewhere in the
 * document. Without the stop on the span, each choice in the menu would also count as a click on
 * the tab and call onSelect.
 */
function ProfileMenu({ onEdit, onDuplicate, onDelete }: ProfileActions) {
  const { t } = useTranslation('common')
  // One popup state for both: it drives the dropdown and tells the button whether it is open.
  const menu = usePopup()
  return (
    <span onClick={(event) => event.stopPropagation()}>
      <Dropdown
        {...menu}
        autoFocus
        trigger={['click']}
        placement="bottomRight"
        menu={{
          items: [
            { key: 'edit', icon: <EditOutlined aria-hidden />, label: t('edit'), onClick: onEdit },
            { key: 'copy', icon: <CopyOutlined aria-hidden />, label: t('copy'), onClick: onDuplicate },
            { type: 'divider' },
            {
              key: 'delete',
              icon: <DeleteOutlined aria-hidden />,
              label: t('delete'),
              danger: true,
              onClick: onDelete,
            },
          ],
        }}
      >
        <MoreButton className={styles.more} isOpen={menu.open} />
      </Dropdown>
    </span>
  )
}
