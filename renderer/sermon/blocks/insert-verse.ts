import type { Editor } from '@tiptap/core'

/** Puts Scripture at the cursor, its reference above it, and goes on writing below. */
export function insertVerseToEditor(editor: Editor | null, reference: string, verseText: string): void {
  if (!editor) return
  const paragraph = (text: string) => ({
    type: 'paragraph',
    ...(text && { content: [{ type: 'text', text }] }),
  })
  editor
    .chain()
    .focus()
    .insertContent([
      { type: 'blockquote', content: [paragraph(reference), paragraph(verseText)] },
      { type: 'paragraph' },
    ])
    .run()
}
