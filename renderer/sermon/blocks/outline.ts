import type { Node } from '@tiptap/pm/model'

/** One heading of the document being written. */
export interface OutlineEntry {
  readonly level: number
  readonly text: string
  /** the document position just before the heading */
  readonly line: number
}

export function extractOutlineFromDoc(doc: Node): OutlineEntry[] {
  const outline: OutlineEntry[] = []
  doc.descendants((node, position) => {
    if (node.type.name === 'heading') {
      outline.push({ level: node.attrs.level, text: node.textContent.trim(), line: position })
    }
    return !node.isTextblock
  })
  return outline
}
