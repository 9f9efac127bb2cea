/*
 * Holds the one list of table tools from which both the toolbar and the context menu are drawn,
 * and carries out what is chosen in either. A tool is found again by its key, and its `apply` adds
 * a command to a chain that is already focused and that the caller runs. Colours take a way of
 * their own: the context menu packs them into keys, the toolbar calls `colorCells` directly.
 */
import {
  BgColorsOutlined,
  DeleteColumnOutlined,
  DeleteOutlined,
  DeleteRowOutlined,
  InsertRowAboveOutlined,
  InsertRowBelowOutlined,
  InsertRowLeftOutlined,
  InsertRowRightOutlined,
  MergeCellsOutlined,
  SplitCellsOutlined,
} from '@ant-design/icons'
import type { ChainedCommands, Editor } from '@tiptap/core'
import type { ReactNode } from 'react'

/** Two rows of twelve. */
export const CELL_BG_PRESETS = [
  ...['#ff4d4f', '#ff7a45', '#ffa940', '#ffc53d', '#ffec3d', '#bae637'],
  ...['#73d13d', '#36cfc9', '#40a9ff', '#597ef7', '#9254de', '#f759ab'],
  ...['#ff7875', '#ffa39e', '#ffd591', '#ffe58f', '#fffb8f', '#d9f7be'],
  ...['#b7eb8f', '#87e8de', '#91d5ff', '#adc6ff', '#d3adf7', '#ffadd2'],
] as const

/**
 * Keys must be unique across all groups, as the first match wins, and must not begin with
 * `cellBg_`, which is kept for colours.
 */
export interface TableTool {
  readonly key: string
  readonly label: string
  readonly icon: ReactNode
  readonly isDanger?: boolean
  /** absent on the tool that opens the colours */
  readonly apply?: (chain: ChainedCommands) => ChainedCommands
}

/** In groups: rows, columns, cells, the table. */
export const TABLE_TOOLS: readonly (readonly TableTool[])[] = [
  [
    {
      key: 'addRowBefore',
      label: '在上方插入行',
      icon: <InsertRowAboveOutlined aria-hidden />,
      apply: (chain) => chain.addRowBefore(),
    },
    {
      key: 'addRowAfter',
      label: '在下方插入行',
      icon: <InsertRowBelowOutlined aria-hidden />,
      apply: (chain) => chain.addRowAfter(),
    },
    {
      key: 'deleteRow',
      label: '删除当前行',
      icon: <DeleteRowOutlined aria-hidden />,
      isDanger: true,
      // The command refuses when the selection covers all rows, so a table keeps at least one; the
      // same holds for columns. `deleteTable` removes the whole.
      apply: (chain) => chain.deleteRow(),
    },
  ],
  [
    {
      key: 'addColBefore',
      label: '在左侧插入列',
      icon: <InsertRowLeftOutlined aria-hidden />,
      apply: (chain) => chain.addColumnBefore(),
    },
    {
      key: 'addColAfter',
      label: '在右侧插入列',
      icon: <InsertRowRightOutlined aria-hidden />,
      apply: (chain) => chain.addColumnAfter(),
    },
    {
      key: 'deleteCol',
      label: '删除当前列',
      icon: <DeleteColumnOutlined aria-hidden />,
      isDanger: true,
      apply: (chain) => chain.deleteColumn(),
    },
  ],
  [
    {
      key: 'mergeCells',
      label: '合并单元格',
      icon: <MergeCellsOutlined aria-hidden />,
      // Needs a selection of several cells; with the cursor in a single one nothing is merged.
      apply: (chain) => chain.mergeCells(),
    },
    {
      key: 'splitCell',
      label: '拆分单元格',
      icon: <SplitCellsOutlined aria-hidden />,
      // Works on a cell that spans several rows or columns; others stay as they are.
      apply: (chain) => chain.splitCell(),
    },
    { key: 'cellBgColor', label: '单元格背景色', icon: <BgColorsOutlined aria-hidden /> },
  ],
  [
    {
      key: 'deleteTable',
      label: '删除表格',
      icon: <DeleteOutlined aria-hidden />,
      isDanger: true,
      apply: (chain) => chain.deleteTable(),
    },
  ],
]

/** null takes the colour away. */
export const colorCells = (editor: Editor, color: string | null) =>
  editor.chain().focus().setCellAttribute('backgroundColor', color).run()

/**
 * `#ff4d4f` becomes `cellBg_#ff4d4f`, and null becomes `cellBg_clear`. `handleTableContextMenu`
 * undoes this, so both must change together.
 */
const COLOR_KEY = 'cellBg_'
export const colorKey = (color: string | null) => COLOR_KEY + (color ?? 'clear')

/** What an entry of the context menu does; keys of none do nothing. */
export function handleTableContextMenu(editor: Editor, key: string): void {
  // `cellBgColor`, the key of the tool that opens the colours, lacks the underscore and goes on to
  // the search below.
  if (key.startsWith(COLOR_KEY)) {
    const color = key.slice(COLOR_KEY.length)
    colorCells(editor, color === 'clear' ? null : color)
    return
  }
  const tool = TABLE_TOOLS.flat().find((candidate) => candidate.key === key)
  // With an unknown key or a tool without `apply` the whole expression stops early: no chain is
  // begun, and the editor isn't even focused.
  tool?.apply?.(editor.chain().focus()).run()
}
