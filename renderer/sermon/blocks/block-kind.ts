import type { Editor } from '@tiptap/core'

const HEADINGS = ['H1 大标题', 'H2 子标题', 'H3 小标题', 'H4 细标题']

/** The first that holds gives the name. */
const OTHERS = [
  ['bulletList', '• 要点列表'],
  ['orderedList', '1. 编号列表'],
  ['blockquote', '❝ 引用/经文'],
  ['table', '⊞ 表格'],
  ['paragraph', '¶ 正文'],
] as const

/** What the cursor stands in, as the footer says it. */
export function getBlockTypeName(editor: Editor): string | null {
  const heading = HEADINGS.findIndex((_name, index) => editor.isActive('heading', { level: index + 1 }))
  if (heading >= 0) return HEADINGS[heading]
  return OTHERS.find(([kind]) => editor.isActive(kind))?.[1] ?? null
}
