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
 * the place below the sermon's own heading; nothing for any other text, or once somebody has begun to write.
 */
export function findPlaceForSermon({ doc, selection }: EditorState, { content }: Slice): number | undefined {
  const start = findSermonInDoc(doc)
  const heading = start && start < doc.content.size ? doc.nodeAt(start) : null
  const hasLines = content.textBetween(0, content.size, '\n', '\n').trim().includes('\n')
  if (!start || !heading || !hasLines || hasOwnText() || !selection.eq(findFirstLine(doc))) return undefined
  // It brings its own notes.
  if (findSermonInDoc(doc.copy(content)) !== undefined) return undefined
  return start + heading.nodeSize
}
