/*
 * Draws a button for each table tool, in the same groups as the context menu. Tools with `apply`
 * go by their key through `handleTableContextMenu`; the one without it opens a popover whose
 * colours go straight to `colorCells`. Pressing the mouse on these buttons must not take the focus
 * from the editor, because the commands work on its selection.
 */
import type { Editor } from '@tiptap/core'
import { Button, ColorPicker, Popover } from 'antd'
import { Fragment, useState } from 'react'
import toolbar from '../FormatToolbar.module.css'
import styles from './TableToolbar.module.css'
import {
  CELL_BG_PRESETS,
  colorCells,
  handleTableContextMenu,
  TABLE_TOOLS,
  type TableTool,
} from './table-tools'

/** What can be done to the table in which the cursor stands. */
export function TableToolbar({ editor }: { readonly editor: Editor }) {
  return (
    <div className={toolbar.row} role="toolbar" aria-label="表格">
      {TABLE_TOOLS.map((group, index) => (
        <div key={index} className={toolbar.group}>
          {group.map((tool) => (
            <Fragment key={tool.key}>
              {tool.apply ? (
                <ToolButton tool={tool} onClick={() => handleTableContextMenu(editor, tool.key)} />
              ) : (
                <ColorButton tool={tool} editor={editor} />
              )}
            </Fragment>
          ))}
        </div>
      ))}
    </div>
  )
}

/**
 * `onClick` is missing where a surrounding popover supplies it.
 */
interface ToolButtonProps {
  readonly tool: TableTool
  onClick?(): void
}

/**
 * The popover puts its handlers on its child as props. They arrive in `button` and must be spread
 * onto the real element, or a click on the colour button would open nothing. The spread comes
 * last, so a handler passed in replaces the one written here.
 */
function ToolButton({ tool, ...button }: ToolButtonProps) {
  const { key, label, icon } = tool
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      className={key === 'deleteTable' ? toolbar.danger : undefined}
      onMouseDown={(event) => event.preventDefault()}
      {...button}
    >
      {icon}
    </button>
  )
}

/**
 * Picking a colour doesn't touch `isOpen`, so several can be tried in a row; the popover asks to
 * be closed through `onOpenChange`.
 */
function ColorButton({ tool, editor }: { readonly tool: TableTool; readonly editor: Editor }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover
      trigger="click"
      placement="bottomLeft"
      arrow={false}
      open={isOpen}
      onOpenChange={setOpen}
      title={tool.label}
      content={<CellColors editor={editor} />}
    >
      <ToolButton tool={tool} />
    </Popover>
  )
}

/**
 * Each choice changes the cells at once, with no button to confirm it. The picker reports while
 * its handle is still being dragged, so one drag can colour the cells many times. Without alpha
 * the colour is a plain hex string like the presets.
 */
function CellColors({ editor }: { readonly editor: Editor }) {
  return (
    // The selected cells stay selected.
    <div onMouseDown={(event) => event.preventDefault()}>
      <div className={styles.presets}>
        {CELL_BG_PRESETS.map((color) => (
          <button
            key={color}
            type="button"
            title={color}
            aria-label={color}
            style={{ background: color }}
            onClick={() => colorCells(editor, color)}
          />
        ))}
      </div>
      <div className={styles.others}>
        <ColorPicker disabledAlpha onChange={(color) => colorCells(editor, color.toHexString())}>
          <Button size="small">自定义颜色...</Button>
        </ColorPicker>
        <Button size="small" type="text" onClick={() => colorCells(editor, null)}>
          清除
        </Button>
      </div>
    </div>
  )
}
