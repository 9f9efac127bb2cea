/*
 * Draws the formatting buttons over the text from one table of tools, and adds a second row while
 * the cursor is in a table. Each tool can tell whether it applies at the cursor and can add its
 * command to a chain; the toolbar gathers all the answers in one selector and runs the chain on a
 * click. The table button changes no text itself but hands its own place to the caller. When the
 * second row comes or goes, the scroll position is corrected by the change in height.
 */
import {
  BoldOutlined,
  HighlightOutlined,
  ItalicOutlined,
  OrderedListOutlined,
  TableOutlined,
  UnderlineOutlined,
  UnorderedListOutlined,
} from '@ant-design/icons'
import type { ChainedCommands, Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { type MouseEvent, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import styles from './FormatToolbar.module.css'
import { type Place, placeBelow } from './slash-command'
import { TableToolbar } from './tables/TableToolbar'

/**
 * `isActive` only reads the editor, and `apply` only adds a step to the chain it is given. The
 * button that calls it has already put `focus()` in the chain and runs it afterwards.
 */
interface Tool {
  readonly hint: string
  readonly icon: ReactNode
  isActive(editor: Editor): boolean
  apply(chain: ChainedCommands): ChainedCommands
}

/**
 * The same level goes into the question and the command, so H2 is lit in a level 2 heading only,
 * and pressing it there turns the heading back into a paragraph.
 */
const heading = (level: 1 | 2 | 3 | 4): Tool => ({
  hint: `标题${level}`,
  icon: `H${level}`,
  isActive: (editor) => editor.isActive('heading', { level }),
  apply: (chain) => chain.toggleHeading({ level }),
})

/** In groups, as they stand. */
const TOOLS: readonly (readonly Tool[])[] = [
  [
    {
      hint: '加粗 (Ctrl+B)',
      icon: <BoldOutlined aria-hidden />,
      isActive: (editor) => editor.isActive('bold'),
      apply: (chain) => chain.toggleBold(),
    },
    {
      hint: '斜体 (Ctrl+I)',
      icon: <ItalicOutlined aria-hidden />,
      isActive: (editor) => editor.isActive('italic'),
      apply: (chain) => chain.toggleItalic(),
    },
    {
      hint: '下划线 (Ctrl+U)',
      icon: <UnderlineOutlined aria-hidden />,
      isActive: (editor) => editor.isActive('underline'),
      apply: (chain) => chain.toggleUnderline(),
    },
    {
      hint: '高亮',
      icon: <HighlightOutlined aria-hidden />,
      isActive: (editor) => editor.isActive('highlight'),
      apply: (chain) => chain.toggleHighlight(),
    },
  ],
  [heading(1), heading(2), heading(3), heading(4)],
  [
    {
      hint: '无序列表',
      icon: <UnorderedListOutlined aria-hidden />,
      isActive: (editor) => editor.isActive('bulletList'),
      apply: (chain) => chain.toggleBulletList(),
    },
    {
      hint: '有序列表',
      icon: <OrderedListOutlined aria-hidden />,
      isActive: (editor) => editor.isActive('orderedList'),
      apply: (chain) => chain.toggleOrderedList(),
    },
  ],
]

interface FormatToolbarProps {
  readonly editor: Editor
  /** A table is wanted; its size is asked for there. */
  onInsertTable(place: Place): void
}

/** What the text at the cursor can become. In a table a second row comes up. */
export function FormatToolbar({ editor, onInsertTable }: FormatToolbarProps) {
  const { active, isInTable } = useEditorState({
    editor,
    // The flags lie in one flat list in the order of `TOOLS`, and each button finds its own by the
    // position of its tool there. H3 is the third of the second group, behind four marks, so it
    // reads `active[6]`. The tools are made once for the module; `indexOf` compares by identity
    // and would not find fresh copies.
    selector: () => ({
      active: TOOLS.flat().map((tool) => tool.isActive(editor)),
      isInTable: editor.isActive('table'),
    }),
  })
  const bar = useRef<HTMLDivElement>(null)
  useStillText(bar, isInTable)

  return (
    <div ref={bar} className={`${styles.toolbar} format-toolbar`}>
      <div className={styles.row} role="toolbar" aria-label="格式">
        {TOOLS.map((group, index) => (
          <div key={index} className={styles.group}>
            {group.map((tool) => (
              <FormatButton
                key={tool.hint}
                hint={tool.hint}
                isActive={active[TOOLS.flat().indexOf(tool)]}
                onClick={() => tool.apply(editor.chain().focus()).run()}
              >
                {tool.icon}
              </FormatButton>
            ))}
          </div>
        ))}
        <div className={styles.group}>
          <FormatButton
            hint="插入表格"
            isActive={isInTable}
            onClick={({ currentTarget }) => onInsertTable(placeBelow(currentTarget))}
          >
            <TableOutlined aria-hidden />
          </FormatButton>
        </div>
      </div>
      {isInTable && <TableToolbar editor={editor} />}
    </div>
  )
}

/** A row that comes or goes above the text must not push it away under the cursor. */
function useStillText(bar: RefObject<HTMLElement | null>, hasSecondRow: boolean): void {
  const lastHeight = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height changes with the row
  useLayoutEffect(() => {
    const height = bar.current?.offsetHeight ?? 0
    const scroller = bar.current?.closest('[data-scroller]')
    // If the bar grows from 40 to 76 pixels, the text moves down by 36 and the scroller goes 36
    // further, so the line stays where it was. Being a layout effect, this happens before the
    // browser paints. On the first run `lastHeight` is still 0, and the height is only noted.
    if (scroller && lastHeight.current > 0) scroller.scrollTop += height - lastHeight.current
    lastHeight.current = height
  }, [bar, hasSecondRow])
}

interface FormatButtonProps {
  readonly hint: string
  readonly isActive: boolean
  onClick(event: MouseEvent<HTMLButtonElement>): void
  readonly children: ReactNode
}

/**
 * Pressing the mouse would take the focus from the text, so that default is prevented; the click
 * still comes. `onClick` gets the event because the table button needs the element it was pressed
 * on.
 */
const FormatButton = ({ hint, isActive, onClick, children }: FormatButtonProps) => (
  <button
    type="button"
    title={hint}
    aria-label={hint}
    aria-pressed={isActive}
    onMouseDown={(event) => event.preventDefault()}
    onClick={onClick}
  >
    {children}
  </button>
)
