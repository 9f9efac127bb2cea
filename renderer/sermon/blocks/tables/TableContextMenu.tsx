/*
 * Builds its entries once, when the module loads, from the tool groups and the colour presets, and
 * wraps its children in a menu for the right click. The chosen entry hands on nothing but its key,
 * from which `handleTableContextMenu` finds what to do, so an entry needs a key which that
 * function knows. Without an editor the menu stays shut.
 */
import type { Editor } from '@tiptap/core'
import { Dropdown, type MenuProps } from 'antd'
import { type ReactNode, useState } from 'react'
import styles from './TableContextMenu.module.css'
import { CELL_BG_PRESETS, colorKey, handleTableContextMenu, TABLE_TOOLS, type TableTool } from './table-tools'

type Items = NonNullable<MenuProps['items']>
const divider = { type: 'divider' } as const

const colors: Items = [
  ...CELL_BG_PRESETS.map((color) => ({
    key: colorKey(color),
    label: color,
    icon: <span className={styles.swatch} style={{ background: color }} />,
  })),
  divider,
  { key: colorKey(null), label: '清除背景色', danger: true },
]

/**
 * A tool without `apply` has nothing to run itself: it turns into a submenu of colours, with its
 * own divider before it.
 */
const toItems = ({ key, label, icon, isDanger, apply }: TableTool): Items =>
  apply
    ? [{ key, label, icon, danger: isDanger }]
    : [divider, { key, label, icon, children: colors, popupClassName: styles.colors }]

const items: Items = TABLE_TOOLS.flatMap((group, index) => [
  ...(index > 0 ? [divider] : []),
  ...group.flatMap(toItems),
])

interface TableContextMenuProps {
  readonly editor: Editor | null
  readonly children: ReactNode
}

/** A right click in a table offers what can be done to it; elsewhere it stays the window's own. */
export function TableContextMenu({ editor, children }: TableContextMenuProps) {
  // Closing always passes, while opening also needs a selection inside a table.
  const [isOpen, setOpen] = useState(false)
  return (
    <Dropdown
      trigger={['contextMenu']}
      open={isOpen}
      onOpenChange={(open) => setOpen(open && editor?.isActive('table') === true)}
      menu={{ items, onClick: ({ key }) => editor && handleTableContextMenu(editor, key) }}
    >
      {children}
    </Dropdown>
  )
}
