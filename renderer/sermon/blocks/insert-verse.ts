import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type Selection, TextSelection } from '@tiptap/pm/state'

/**
 * Puts Scripture below the block in which the cursor stands, its reference above it, and goes on writing behind it. In a
 * list or a table it would never become a page.
 */
export function insertVerseToEditor(editor: Editor | null, reference: string, verseText: string): void {
  if (!editor) return
  const { schema, selection, tr } = editor.state
  const paragraph = (text: string) => schema.node('paragraph', null, text ? schema.text(text) : [])
  const quotation = schema.node('blockquote', null, [paragraph(reference), paragraph(verseText)])

  const freeLine = findFreeLine(selection)
  const place = freeLine?.isBlock
    ? freeLine.from
    : selection.$to.depth > 0
      ? selection.$to.after(1)
      : selection.to
  if (freeLine) tr.delete(freeLine.from, freeLine.to)
  const start = tr.mapping.map(place)
  tr.insert(start, [quotation, paragraph('')])
  tr.setSelection(TextSelection.create(tr.doc, start + quotation.nodeSize + 1))
  editor.view.dispatch(tr.scrollIntoView())
  editor.view.focus()
}

/** The line of the cursor, with the point or quotation that has no other, if it is empty or selected as a whole. */
function findFreeLine({ $from, $to, from, to }: Selection) {
  const isWholeLine =
    $from.parent.isTextblock && from === $from.start() && $from.sameParent($to) && to === $from.end()
  const around: readonly Node[] = Array.from({ length: $from.depth }, (_, depth) => $from.node(depth + 1))
  if (!isWholeLine || around.some(({ type }) => type.name === 'table')) return null
  let { depth } = $from
  while (depth > 1 && $from.node(depth - 1).childCount === 1) depth--
  return { from: $from.before(depth), to: $from.after(depth), isBlock: depth === 1 }
}
