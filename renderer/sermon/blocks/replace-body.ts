import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { readMarkdown } from './markdown/read'
import { writeMarkdown } from './markdown/write'
import { schema } from './schema'

/** The text as the editor would write it, however it was written before. */
export const normaliseBody = (body: string) => writeMarkdown(readMarkdown(body, schema))

/** Puts another text in place of the document's. It can be undone, and isn't reported as typed. */
export function replaceBody(editor: Editor, body: string): void {
  const { doc, tr } = editor.state
  const next = readMarkdown(body, editor.schema)
  if (writeMarkdown(next) === writeMarkdown(doc)) return
  tr.replaceWith(0, doc.content.size, next.content).setMeta('preventUpdate', true)
  editor.view.dispatch(tr.setSelection(Selection.atStart(tr.doc)))
}
