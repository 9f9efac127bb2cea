import {
  BoldOutlined,
  HighlightOutlined,
  ItalicOutlined,
  OrderedListOutlined,
  UnderlineOutlined,
  UnorderedListOutlined,
} from '@ant-design/icons'
import type { ChainedCommands, Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import type { ReactNode } from 'react'
import styles from './FormatToolbar.module.css'

interface Tool {
  readonly hint: string
  readonly icon: ReactNode
  isActive(editor: Editor): boolean
  apply(chain: ChainedCommands): ChainedCommands
}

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

/** What the text at the cursor can become. */
export function FormatToolbar({ editor }: { readonly editor: Editor }) {
  const active = useEditorState({
    editor,
    selector: () => TOOLS.flat().map((tool) => tool.isActive(editor)),
  })
  return (
    <div className={styles.toolbar} role="toolbar" aria-label="格式">
      {TOOLS.map((group, index) => (
        <div key={index} className={styles.group}>
          {group.map(({ hint, icon, apply }) => (
            <button
              key={hint}
              type="button"
              title={hint}
              aria-label={hint}
              aria-pressed={active[TOOLS.flat().findIndex((tool) => tool.hint === hint)]}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => apply(editor.chain().focus()).run()}
            >
              {icon}
            </button>
          ))}
        </div>
      ))}
    </div>
  )
}
