import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Node, Schema } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { holdPictures } from '../picture-files'
import { readMarkdown } from './markdown/read'
import { writeMarkdown } from './markdown/write'
import { getTurns, TEXT_NUMBER } from './text-number'

/** A text that comes in. Behind a quotation at its end there is a line to go on with, which is no part of the text. */
export function readIncoming(body: string, schema: Schema): Node {
  const text = readMarkdown(body, schema)
  holdPictures(text)
  if (text.lastChild?.type.name !== 'blockquote') return text
  return text.copy(text.content.addToEnd(schema.node('paragraph')))
}

/**
 * Puts another text in place of the document's. It isn't reported as typed, and it can be undone: `onTurn` is called
 * whenever the old text comes back, and whenever the new one does.
 */
export function replaceBody(editor: Editor, body: string, onTurn: () => void): void {
  const { doc, tr } = editor.state
  const number = getTurns(editor).push(onTurn)
  const next = readIncoming(body, editor.schema)
  if (writeMarkdown(next) !== writeMarkdown(doc)) {
    tr.replaceWith(0, doc.content.size, next.content)
    tr.setSelection(Selection.atStart(tr.doc))
  }
  tr.setDocAttribute(TEXT_NUMBER, number)
  editor.view.dispatch(closeHistory(tr).setMeta('preventUpdate', true))
}
