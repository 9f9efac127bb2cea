import type { Editor } from '@tiptap/core'
import type { Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Selection, TextSelection } from '@tiptap/pm/state'
import { findSermonInDoc } from '../manuscript/document-pages'
import { isUnwritten } from './preaching/sermon-templates'
import { useSermon } from './sermon-document'

/** Whether the body is more than the template it began with. */
export function hasOwnText(): boolean {
  const { body, meta } = useSermon.getState()
  return !isUnwritten(body, meta.preachingType)
}

/** Lets somebody type at once: behind the text that is there, or where a template waits for the first words. */
export function beginWriting(editor: Editor): void {
  const { doc, tr } = editor.state
  editor.view.dispatch(tr.setSelection(hasOwnText() ? Selection.atEnd(doc) : findFirstLine(doc)))
  editor.view.focus()
}

/** The end of the first line to fill in; else the first paragraph, which only says that one may begin. */
function findFirstLine(doc: Node): Selection {
  let place: Selection | undefined
  let isToFillIn = false
  doc.descendants((node, position, parent) => {
    if (isToFillIn || node.type.name !== 'paragraph') return !isToFillIn
    isToFillIn = parent?.type.name === 'blockquote'
    const [start, end] = [position + 1, position + 1 + node.content.size]
    if (isToFillIn) place = TextSelection.create(doc, end)
    else place ??= TextSelection.create(doc, start, end)
    return false
  })
  return place ?? Selection.atEnd(doc)
}

/**
 * Whoever chooses a template and puts the whole sermon in has the cursor in the notes, where nobody would see it. Answers
 * what it takes the place of: the gap below the sermon's own heading, and the whole template when it brings notes of its
 * own. Nothing for any other text, or once somebody has begun to write.
 */
export function findPlaceForSermon(
  { doc, selection }: EditorState,
  { content }: Slice,
): Pick<Selection, 'from' | 'to'> | undefined {
  const hasLines = content.textBetween(0, content.size, '\n', '\n').trim().includes('\n')
  if (!hasLines || hasOwnText()) return undefined
  const ownStart = findSermonInDoc(doc.copy(content))
  // Notes alone are wanted where the cursor is.
  if (ownStart !== undefined) return ownStart < content.size ? { from: 0, to: doc.content.size } : undefined
  const start = findSermonInDoc(doc)
  const heading = start && start < doc.content.size ? doc.nodeAt(start) : null
  if (!start || !heading || !selection.eq(findFirstLine(doc))) return undefined
  return { from: start + heading.nodeSize, to: start + heading.nodeSize }
}
