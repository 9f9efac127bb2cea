import type { Editor } from '@tiptap/core'

let editor: Editor | null = null

/** The editor in which the sermon at hand is written; null while none is open. */
export const getEditor = () => editor

export function holdEditor(next: Editor | null): void {
  editor = next
}
